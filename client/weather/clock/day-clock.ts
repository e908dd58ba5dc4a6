// Day and hour of a forecast: arrows through its days, a digital clock, and the hours as a slider. It shows the
// page's one instant and holds none of its own.
import { fmtDate } from '../../core/days/dates.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { SharedInstant } from '../../neighbours/shared-instant.ts';
import { clockText } from './clock-text.ts';
import { type CoveredDay, dayBeside, dayOf, within } from './covered-days.ts';
import './day-clock.css';
import { createStartMark } from './start-mark.ts';

type Instant = Pick<SharedInstant, 'when' | 'setDate' | 'setMinutes'>;

export interface DayClockOptions {
  /** Asked at each use: who holds the instant may change. */
  ctl(): Instant | null;
  /** In ascending order. */
  days(): readonly CoveredDay[];
  /** One row. */
  readonly compact?: boolean;
}

export interface DayClock {
  /** Both of the next two; a host may place them apart. */
  readonly el: HTMLElement;
  readonly head: HTMLElement;
  readonly track: HTMLElement;
  /** After each change of the instant or of the days. */
  sync(): void;
  /** The best start by the sun; null takes its mark away. */
  best(minutes: number | null, label: string, words: string): void;
  /** By the full moon, in the night that begins on `date`. */
  moon(minutes: number | null, date: string | null, label: string, words: string): void;
}

const DAY_MIN = 1440;
/** The last minute that belongs to a day. */
const LAST_MIN = DAY_MIN - 1;
const STEP_MIN = 5;
/** A mark on the first or last minute stands half beside the track. */
const MARK_PX = 6;
const TICKS = [0, 6, 12, 18, 24];

const toStep = (minutes: number): number => STEP_MIN * Math.round(minutes / STEP_MIN);

function arrow(sign: string, name: string): HTMLButtonElement {
  const button = h('button', 'dc-arrow', sign);
  button.setAttribute('aria-label', name);
  return button;
}

function hourSlider(): HTMLInputElement {
  const slider = h('input');
  slider.type = 'range';
  slider.min = '0';
  slider.max = String(DAY_MIN);
  slider.step = String(STEP_MIN);
  slider.setAttribute('aria-label', t('Hour of the day'));
  return slider;
}

export function createDayClock({ ctl, days, compact = false }: DayClockOptions): DayClock {
  const back = arrow('‹', t('Previous day'));
  const on = arrow('›', t('Next day'));
  const day = h('span', 'dc-day');
  const clock = h('output', 'dc-clock');
  clock.setAttribute('aria-live', 'off');
  const head = h('div', 'dc-head', back, day, clock, on);

  const slider = hourSlider();
  const ticks = h(
    'div',
    'dc-ticks',
    ...TICKS.map((hour) => h('i', '', clockText(60 * hour).slice(0, 2))),
  );
  ticks.setAttribute('aria-hidden', 'true');
  const sun = createStartMark();
  const moon = createStartMark('dc-moon');
  const track = h('div', 'dc-track', slider, ticks, sun.el, moon.el, sun.tip, moon.tip);
  const el = h('div', compact ? 'dc dc-compact' : 'dc', head, track);
  // The card or strip below would take them for its own.
  for (const part of [el, head, track]) {
    for (const type of ['pointerdown', 'pointerup', 'click']) {
      part.addEventListener(type, (event) => event.stopPropagation());
    }
  }

  function step(by: 1 | -1): void {
    const instant = ctl();
    const date = instant?.when().date;
    const target = date && dayBeside(days(), date, by);
    if (!instant || !target) return;
    instant.setDate(target.date);
    // Without a set hour, each day has its own.
    const { minutes } = instant.when();
    const kept = within(minutes, target);
    if (kept !== minutes) instant.setMinutes(kept);
  }
  back.addEventListener('click', () => step(-1));
  on.addEventListener('click', () => step(1));

  slider.addEventListener('input', () => {
    sun.closeTip();
    moon.closeTip();
    const instant = ctl();
    if (!instant) return;
    const covered = dayOf(days(), instant.when().date);
    const wanted = Number(slider.value);
    const minutes = covered ? within(wanted, covered) : wanted;
    if (minutes !== wanted) slider.value = String(minutes);
    instant.setMinutes(Math.min(LAST_MIN, minutes));
  });

  /**
   * Labels in one place, or beyond the track, can't be read: each stands on the side of its mark that has room, then the
   * moon's goes, then the sun's says no more than the hour.
   */
  function makeRoom(): void {
    for (const given of [0, 1, 2]) {
      moon.el.classList.toggle('dc-bare', given > 0);
      sun.el.classList.toggle('dc-short', given > 1);
      const all = track.getBoundingClientRect();
      const [a, b] = [sun.el, moon.el].map((mark) => {
        mark.classList.remove('dc-left');
        const isBeyond = mark.getBoundingClientRect().right > all.right + MARK_PX;
        mark.classList.toggle('dc-left', isBeyond);
        return mark.getBoundingClientRect();
      });
      const isInside = [a, b].every(
        ({ left, right, width }) =>
          width === 0 || (left >= all.left - MARK_PX && right <= all.right + MARK_PX),
      );
      if (isInside && (a.right <= b.left || b.right <= a.left)) return;
    }
  }
  new ResizeObserver(makeRoom).observe(track);

  return {
    el,
    head,
    track,

    sync() {
      const { date = null, minutes = Number.NaN } = ctl()?.when() ?? {};
      if (!date || !Number.isFinite(minutes)) return;
      const all = days();
      const covered = dayOf(all, date);
      day.textContent = fmtDate(date);
      clock.value = clockText(minutes);
      back.disabled = !dayBeside(all, date, -1);
      on.disabled = !dayBeside(all, date, 1);
      const percent = (value = 0) => `${(100 * value) / DAY_MIN}%`;
      track.style.setProperty('--dcLo', percent(covered?.lo));
      track.style.setProperty('--dcHi', percent(covered?.hi));
      const isHeld = document.activeElement === slider && Number(slider.value) === toStep(minutes);
      if (!isHeld) slider.value = String(Math.round(minutes));
      slider.setAttribute('aria-valuetext', clockText(minutes));
    },

    best(minutes, label, words) {
      const press = () => ctl()?.setMinutes(minutes!);
      if (sun.place(minutes, label, words, press)) makeRoom();
    },

    moon(minutes, date, label, words) {
      const press = () => {
        const instant = ctl();
        if (date) instant?.setDate(date);
        // The calendar may end before that night.
        if (instant?.when().date === date) instant?.setMinutes(minutes!);
      };
      if (moon.place(minutes, label, words, press)) makeRoom();
    },
  };
}
