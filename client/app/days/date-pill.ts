import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { ShellContext } from '../shell-context.ts';
import { pillWords } from './pill-words.ts';

export function createDatePill(
  ctx: ShellContext,
): Pick<ShellContext, 'renderDatePill' | 'nameDatePill'> {
  const pill = ctx.$('datePill');
  const [big, small] = [...pill.querySelectorAll<HTMLElement>('.big, .small')];

  function nameDatePill(): void {
    const row = ctx.env.row();
    if (!row) return;
    const { day, date, status } = pillWords(row);
    pill.ariaLabel = t('{date}. {status}. Choose another day', {
      date: `${day} · ${date}`,
      status: small.textContent ?? status,
    });
  }

  return {
    nameDatePill,

    renderDatePill() {
      const row = ctx.env.row();
      if (!row) return;
      const { day, date, status, isWarning } = pillWords(row);
      big.replaceChildren(`${day} `, h('span', 'dim', `· ${date}`));
      ctx.neighbours.sunControls.runLine(small, status, isWarning);
      small.classList.toggle('warn', isWarning);
      nameDatePill();
    },
  };
}
