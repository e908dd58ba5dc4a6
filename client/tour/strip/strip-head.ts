// The row over the profile: which variant it shows, and the clock of the forecast along it.

import { hhmm } from '../../core/days/vienna-clock.ts';
import { h } from '../../core/dom.ts';
import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';
import type { SharedInstant } from '../../neighbours/shared-instant.ts';
import type { BestStart } from '../../snowtemp/sun/best-start.ts';
import { type MoonStart, moonChipText, moonStartTarget } from '../../snowtemp/sun/moon-start.ts';
import type { PisteTempSnapshot } from '../../snowtemp/view/tracked-line.ts';
import { createDayClock, type DayClock } from '../../weather/clock/day-clock.ts';
import type { StripOptions } from './strip-options.ts';

const percent = (share: number) => Math.round(100 * share);

export interface StripHead {
  readonly el: HTMLElement;
  readonly isShown: boolean;
  /** Another holder is on top, or its variants are others. */
  showVariants(options: StripOptions): void;
  showClock(
    options: StripOptions,
    snapshot: PisteTempSnapshot | null,
    best: BestStart | null,
    moon: MoonStart | null,
  ): void;
}

/** `changed`: the row came or went. */
export function createStripHead(changed: () => void): StripHead {
  const picker = h('div', 'ts-vars');
  picker.setAttribute('role', 'radiogroup');
  picker.setAttribute('aria-label', t('which variant the profile shows'));
  const slot = h('div', 'ts-clock');
  const el = h('div', 'ts-head', picker, slot);
  for (const part of [picker, slot, el]) part.hidden = true;

  let shown = '';
  let clock: DayClock | null = null;
  let held: SharedInstant | null = null;
  let days: PisteTempSnapshot['days'] = [];

  function sync(): void {
    el.classList.toggle('ts-varied', !picker.hidden);
    el.classList.toggle('ts-timed', !slot.hidden);
    const isHidden = picker.hidden && slot.hidden;
    if (el.hidden === isHidden) return;
    el.hidden = isHidden;
    changed();
  }

  return {
    el,
    get isShown() {
      return !el.hidden;
    },

    showVariants({ variants, onVariant }) {
      const all = variants?.() ?? [];
      const list = all.length > 1 ? all : [];
      const now = JSON.stringify(list);
      if (now !== shown) {
        shown = now;
        const buttons = list.map(({ id, letter, text, condition, colour, on }) => {
          const button = h('button', '', h('b', '', letter), ` · ${text}`);
          button.setAttribute('role', 'radio');
          button.setAttribute('aria-checked', String(on));
          button.title = joined(t('Show {variant}', { variant: `${letter}: ${text}` }), condition);
          button.style.setProperty('--variant', colour);
          button.addEventListener('click', () => {
            if (!on) onVariant?.(id);
          });
          return button;
        });
        picker.replaceChildren(...buttons);
      }
      picker.hidden = !list.length;
      sync();
    },

    showClock({ time = null }, snapshot, best, moon) {
      days = snapshot?.days ?? [];
      const wanted = days.length ? time : null;
      if (wanted !== held) {
        held?.release();
        held = wanted;
        held?.hold();
      }
      slot.hidden = !held;
      if (held) {
        clock ??= createDayClock({ ctl: () => held, days: () => days, compact: true });
        if (!clock.el.isConnected) slot.append(clock.el);
        clock.sync();
        const start = best && hhmm(best.minutes);
        const isCloudRead = snapshot?.sun.status === 'ok' && snapshot.sun.cloud === 'ok';
        clock.best(
          best?.minutes ?? null,
          t('start {time}: most sun on the descent', { time: start }),
          best
            ? `${t(
                'Start at {time} to have the most sun on the way down ({n} % of the descent in sun).',
                { time: start, n: percent(best.frac) },
              )}${isCloudRead ? '' : ` ${t('(terrain only, no cloud)')}`}`
            : '',
        );
        const night = moonStartTarget(moon);
        clock.moon(
          night?.minutes ?? null,
          night?.date ?? null,
          night ? moonChipText(moon!) : '',
          night
            ? `${moonChipText(moon!)} — ${t(
                'to have the most moonlight on the way down ({n} % of the descent moonlit).',
                { n: percent(moon!.frac) },
              )}`
            : '',
        );
      }
      sync();
    },
  };
}
