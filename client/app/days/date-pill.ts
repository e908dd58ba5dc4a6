/*
 * Writes the shown day into the pill's two lines and keeps its spoken label in step. The words
 * come from the current row and from whether its files are missing or the day is unheard of. Both
 * a new day and a passing status go through writeStatus, which ends by naming the pill again.
 */
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { DayRow } from '../../forecast/records.ts';
import type { ShellContext } from '../shell-context.ts';
import { type DayGap, type PillWords, pillWords } from './pill-words.ts';
import { isUnheardOf } from './unheard-of.ts';

export interface DatePill extends Pick<ShellContext, 'renderDatePill'> {
  /** Tells a screen reader what the pill shows. */
  nameDatePill(): void;
  /** In place of the day's own second line, until the next day. */
  writeStatus(status: string, isWarning: boolean): void;
}

export function createDatePill(ctx: ShellContext): DatePill {
  const pill = ctx.$('datePill');
  const [big, small] = [...pill.querySelectorAll<HTMLElement>('.big, .small')];

  // Unheard of goes before missing, so a day that is both is told as unheard of.
  function gapOf(row: DayRow): DayGap {
    if (isUnheardOf(row, ctx.S)) return 'unheard';
    return ctx.S.badDays.has(row.date) ? 'missing' : null;
  }

  function wordsNow(): PillWords | null {
    const row = ctx.env.row();
    return row && pillWords(row, gapOf(row));
  }

  function nameDatePill(): void {
    const words = wordsNow();
    if (!words) return;
    const { day, date, status } = words;
    // Prefers the second line as it stands to the day's own status, so a status written in its
    // place is spoken too.
    pill.ariaLabel = t('{date}. {status}. Choose another day', {
      date: date ? `${day} · ${date}` : day,
      status: small.textContent ?? status,
    });
  }

  function writeStatus(status: string, isWarning: boolean): void {
    ctx.neighbours.sunControls.runLine(small, status, isWarning);
    small.classList.toggle('warn', isWarning);
    nameDatePill();
  }

  return {
    nameDatePill,
    writeStatus,

    renderDatePill() {
      const words = wordsNow();
      if (!words) return;
      const { day, date, status, isWarning } = words;
      big.replaceChildren(day, date && h('span', 'dim', ` · ${date}`));
      writeStatus(status, isWarning);
    },
  };
}
