// Runs in the page: the profile strip over a plain mountain colour, with all that a planned tour hands it.
import '../../client/styles/look.css';
import '../../client/styles/page.css';
import { language, speak } from '../../client/core/language/i18n.ts';
import { textsIn } from '../../client/core/language/messages.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type { SharedInstant } from '../../client/neighbours/shared-instant.ts';
import { sunOfDay } from '../../client/snowtemp/sun/sun-grid.ts';
import type { PisteTempSnapshot } from '../../client/snowtemp/view/tracked-line.ts';
import { profileStrip } from '../../client/tour/strip/profile-strip.ts';
import { createStripHead } from '../../client/tour/strip/strip-head.ts';
import { createDayClock } from '../../client/weather/clock/day-clock.ts';
import { madeUpTour } from './made-up-tour.ts';

speak(textsIn(language));

const DAY = '2027-01-20';
const NEXT_DAY = '2027-01-21';
const MIDNIGHT_MS = Date.UTC(2027, 0, 19, 23);

function snapshotOf(sections: ReturnType<typeof madeUpTour>, minutes: number): PisteTempSnapshot {
  const samples = sections.flatMap(({ lon, lat, h, slope, aspect, mode }, seg) =>
    mode === 'lift'
      ? []
      : Array.from({ length: 8 }, (_, k) => {
          const i = Math.floor((k / 7) * (h.length - 1));
          const facing = ((aspect![i]! % 360) * Math.PI) / 180;
          return {
            lon: lon[i]!,
            lat: lat[i]!,
            ele: h[i]!,
            aspect: facing,
            svf: 0.9,
            slope: (slope[i]! * Math.PI) / 180,
            horizon: new Float32Array(24).fill(0.16),
            x: 0,
            s: 0,
            seg,
            breakBefore: k === 0 && seg > 0,
            cluster: 0,
          };
        }),
  );
  const { grid } = sunOfDay({
    samples,
    msOf: (minute) => MIDNIGHT_MS + 60_000 * minute,
    cloudAt: (_, ms) => (ms > MIDNIGHT_MS + 14 * 3_600_000 ? 0.8 : 0.1),
  });
  return {
    samples,
    when: { date: DAY, minutes },
    days: [{ date: DAY, lo: 0, hi: 1435 }],
    sun: {
      status: 'ok',
      text: '',
      grid,
      cloud: 'ok',
      cloudText: '',
      stale: false,
      fetchedAt: 1,
    },
  };
}

let marked: LonLat | null = null;
/** What the profile marks on the map. */
export const markedPlace = () => marked;

export function show(size: { widthPx: number; heightPx: number }): void {
  document.body.style.cssText =
    'margin:0;min-height:100vh;background:linear-gradient(#9fc3e8,#7d97b4 35%,#e8eef5)';
  const strip = profileStrip();
  const sections = madeUpTour().slice(0, 5); // up to the lift, which runs by no moonlight
  let minutes = 620;
  const listeners = new Set<() => void>();
  const time: SharedInstant = {
    when: () => ({ date: DAY, minutes }),
    onWhen(changed) {
      listeners.add(changed);
      return () => void listeners.delete(changed);
    },
    setMinutes(to) {
      minutes = to;
      strip.setTemp('tour', snapshotOf(sections, minutes));
    },
    hasDate: (iso) => iso === DAY,
    setDate: () => {},
    hold: () => {},
    release: () => {},
  };
  let variant = 'main';
  const colours = { main: '#fb923c', north: '#22d3ee' };
  strip.claim('tour', {
    solo: true,
    modes: true,
    time,
    temp: (isOn) => isOn && strip.setTemp('tour', snapshotOf(sections, minutes)),
    since: () => 3,
    onHover(at) {
      marked = at;
    },
    onFollow: () => {},
    cover: (_, lat) => {
      const none = lat > 47.0067;
      return { none, nodata: false, text: none ? 'no signal' : '4G from two operators' };
    },
    variants: () => [
      { id: 'main', letter: 'A', text: 'main route', colour: colours.main, on: variant === 'main' },
      { id: 'north', letter: 'B', text: 'north', colour: colours.north, on: variant === 'north' },
    ],
    onVariant(id) {
      variant = id;
      strip.set('tour', id === 'main' ? sections : sections.slice(0, 3));
    },
  });
  strip.set(
    'tour',
    sections,
    new Map([
      [1, 'skins on'],
      [4, 'skins off'],
    ]),
    [{ s: 7800, text: 'Crevasses on the left. Rope up before the flat part of the glacier.' }],
  );
  Object.assign(strip.el.style, { width: `${size.widthPx}px`, height: `${size.heightPx}px` });
}

/** Whether a clock of this width has words for the best start by moonlight, and how far they reach past its hours. */
export function moonStart(widthPx: number): { isTold: boolean; beyondPx: number } {
  const { el, track, best, moon } = createDayClock({
    ctl: () => null,
    days: () => [],
    compact: true,
  });
  el.style.width = `${widthPx}px`;
  document.body.replaceChildren(el);
  best(125, 'start 02:05', '');
  moon(1040, DAY, 'Vollmond Fr. 22. Jan.: Start 17:20', '');
  const mark = el.querySelector<HTMLElement>('.dc-moon')!;
  const beyondPx = mark.getBoundingClientRect().right - track.getBoundingClientRect().right;
  return { isTold: mark.querySelector('span')!.checkVisibility(), beyondPx };
}

/** The hours that a clock sets on its way to the next day and back, while nobody has set one and each day has its own. */
export function hoursSetByArrows(): number[] {
  const set: number[] = [];
  let date = DAY;
  const { head } = createDayClock({
    ctl: () => ({
      when: () => ({ date, minutes: date === DAY ? 1042 : 600 }),
      setDate: (iso) => void (date = iso),
      setMinutes: (minutes) => void set.push(minutes),
    }),
    days: () => [DAY, NEXT_DAY].map((each) => ({ date: each, lo: 0, hi: 1435 })),
  });
  for (const arrow of [...head.querySelectorAll('button')].reverse()) arrow.click();
  return date === DAY ? set : [Number.NaN];
}

/**
 * Where a page stands whose calendar ends a day after the shown one, once a tour's clock without the shown day has come,
 * and then its start by the full moon of next month is pressed.
 */
export function pressFarMoon(): { word: string; when: ReturnType<SharedInstant['when']>[] } {
  let when = { date: DAY, minutes: 620 };
  const time: SharedInstant = {
    when: () => when,
    setMinutes: (minutes) => void (when = { ...when, minutes }),
    setDate: (date) => void (date <= NEXT_DAY && (when = { ...when, date })),
    hasDate: (date) => date <= NEXT_DAY,
    onWhen: () => () => {},
    hold() {},
    release() {},
  };
  const head = createStripHead(() => {});
  document.body.replaceChildren(head.el);
  const snapshot: PisteTempSnapshot = {
    samples: [],
    when,
    days: [{ date: NEXT_DAY, lo: 0, hi: 1435 }],
    sun: { status: 'loading', text: '', grid: null },
  };
  const moon = { date: '2027-02-20', fullMs: 0, minutes: 1280, frac: 0.5 };
  head.showClock({ time }, snapshot, null, moon);
  const opened = when;
  const mark = head.el.querySelector<HTMLElement>('.dc-moon')!;
  mark.click();
  return { word: mark.ariaLabel!, when: [opened, when] };
}
