// The room of the tour editor that reads sun and snow along the shown way.
import { t } from '../../core/language/i18n.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { path } from '../../route/document/path.ts';
import type { TourLeg } from '../../route/document/types.ts';
import { lonsAndLats, metresApart } from '../../route/line/polyline.ts';
import { plainDays } from '../../snowtemp/view/hours.ts';
import type { LineSun, PisteTempSnapshot } from '../../snowtemp/view/tracked-line.ts';
import { geomSig } from '../legs/leg-samples.ts';
import type { EditorContext, SunAlongTour } from '../rooms.ts';
import { OWNER } from './tour-strip.ts';

/** Several changes in a row begin one reading. */
const SETTLED_MS = 450;
/**
 * Ends no further apart than this count as joined.
 */
const JOINED_M = 30;

/** Stretches without a gap. A leg that goes there and back is on its way back when the next one begins. */
export function stretches(way: readonly TourLeg[]): readonly (readonly LonLat[])[] {
  // A leg that goes there and back from A to B is entered as B to A, so that a next leg from A
  // joins it. If the leg before ended at A, far from B, a new stretch begins at B.
  const all: LonLat[][] = [];
  for (const { geometry, properties } of way) {
    const line = properties.back ? geometry.coordinates.toReversed() : geometry.coordinates;
    const last = all.at(-1);
    const end = last?.at(-1);
    // The first point is left out, as the stretch already ends within reach of it: three points
    // joined to four make six. A new stretch is a copy, since later legs are pushed onto it and
    // must not grow the tour's own line.
    if (last && end && metresApart(end, line[0]) <= JOINED_M) last.push(...line.slice(1));
    else all.push([...line]);
  }
  // A single point is no line to read along.
  return all.filter(({ length }) => length > 1);
}

export function createSunAlongTour({ host, state }: EditorContext): SunAlongTour {
  const { runtime, strip, sun, time } = host;
  let isOn = false;
  let shownKey = '';
  // Raised by each new reading, each change of the way and by hiding. A reading holds the number
  // it began with, and its answers count only while that is still the latest.
  let runs = 0;
  let cancelWait: (() => void) | undefined;

  /** The clock stays while a way is read: the profile would jump with every stroke. */
  let days: PisteTempSnapshot['days'] = plainDays(runtime.nowMs(), time.hasDate);

  const without = (told: Extract<LineSun, { grid: null }>): PisteTempSnapshot => ({
    samples: [],
    when: time.when(),
    days,
    sun: told,
  });
  const clear = () => strip.setTemp(OWNER, without({ status: 'loading', text: '', grid: null }));

  async function run(): Promise<void> {
    const own = ++runs;
    const isCurrent = () => own === runs && isOn;
    const segments = stretches(path(state.doc, state.vid)).map(lonsAndLats);
    if (!segments.length) {
      strip.setTemp(OWNER, null);
      return;
    }
    const name = state.doc.velmora.title || 'Tour';
    const read = async () => {
      if (!isCurrent()) return;
      await sun?.track({ kind: 'route', name, segments }, (snapshot) => {
        if (!isCurrent()) return;
        // A snapshot without days keeps the last ones known, so the clock doesn't lose its range.
        if (snapshot.days.length) ({ days } = snapshot);
        strip.setTemp(OWNER, { ...snapshot, days });
      });
    };
    const failed = (error: unknown) => {
      console.warn('sun along the route', error);
      const text = t('the weather module could not be loaded');
      strip.setTemp(OWNER, without({ status: 'error', text, grid: null }));
    };
    // Rejects when another way is shown.
    await untilAnswered(read, { clock: runtime, isWanted: isCurrent, failed }).catch(() => {});
  }

  return {
    show(isShown) {
      if (isShown) {
        if (!isOn) clear();
        isOn = true;
        void run();
      } else if (isOn) {
        isOn = false;
        // Outdates a reading under way, whose late answer would otherwise bring back what the next
        // line but one takes away.
        runs++;
        cancelWait?.();
        strip.setTemp(OWNER, null);
        sun?.stop();
      }
    },

    follow() {
      const key = [state.vid, ...path(state.doc, state.vid).map(geomSig)].join('|');
      if (key === shownKey) return;
      // Noted even while off, as showing starts a reading of its own.
      shownKey = key;
      if (!isOn) return;
      // Outdates the old way's reading at once, not only after the wait. Changes at 0, 300 and 600
      // ms each cancel the wait before them, and one reading begins at 1050 ms.
      runs++;
      cancelWait?.();
      clear();
      cancelWait = runtime.after(SETTLED_MS, () => void run());
    },
  };
}
