// A route whose sun somebody else draws.
import { t } from '../../core/language/i18n.ts';
import { createSlices } from '../../core/slices.ts';
import type { SharedInstant } from '../../neighbours/shared-instant.ts';
import type { CoveredDay } from '../../weather/clock/covered-days.ts';
import type { PisteGeometry } from '../line/plan.ts';
import type { PisteSample } from '../line/samples.ts';
import type { SunGrid } from '../sun/sun-grid.ts';
import type { PisteTempApi, PisteTempParts } from './api.ts';
import { createLineView } from './line-view.ts';
import type { WeatherState } from './line-weather.ts';

/** On a long tour, fewer would tell a slope the sun of the next one. */
const MOST_SAMPLES = 150;

/** `cloud` says whether the forecast's cloud is in the grid, and `cloudText` why it is not. */
export type LineSun =
  | {
      readonly status: 'ok';
      readonly text: '';
      readonly grid: SunGrid;
      /**
       * Never 'idle': sunNow turns that into 'loading'.
       */
      readonly cloud: Exclude<WeatherState, 'idle'>;
      readonly cloudText: string;
      readonly stale: boolean;
      /** 0 without a forecast. */
      readonly fetchedAt: number;
    }
  | {
      readonly status: 'loading' | 'error' | 'unavailable';
      readonly text: string;
      readonly grid: null;
    };

export interface PisteTempSnapshot {
  readonly samples: readonly PisteSample[];
  readonly when: ReturnType<SharedInstant['when']>;
  readonly days: readonly CoveredDay[];
  readonly sun: LineSun;
}

export interface Tracked {
  /** To another listener, at once unless the line is being read anew. */
  retell(onChange: (snapshot: PisteTempSnapshot) => void): void;
  snapshot(): PisteTempSnapshot;
  dispose(): void;
}

export function trackLine(
  geometry: PisteGeometry,
  api: PisteTempApi,
  parts: PisteTempParts,
  onChange: (snapshot: PisteTempSnapshot) => void,
): Tracked {
  let listener = onChange;
  const slices = createSlices(parts.clock);
  /** The listener keeps what it has until the day's sun is whole. */
  const tell = () =>
    slices.run(function* (isLate) {
      // Steps through the day's sun in one go while there is time, and gives way only when isLate
      // says so. A day without a sun goes straight to the listener, which then hears why there is
      // none.
      const day = view.day();
      const sun = day && view.sunOf(day.date);
      while (sun && !sun.advance()) if (isLate()) yield;
      listener(snapshot());
    }, true);
  function moved(): void {
    // With ground in error sunNow gives that error whatever the day, so another moment is no news.
    if (view.status !== 'error') tell();
  }
  // tell and moved read this constant, so neither may run before createLineView has returned.
  const view = createLineView(geometry, api, parts, { changed: tell, moved }, MOST_SAMPLES);

  function sunNow(): LineSun {
    const { weather, ground, status } = view;
    // The ground comes first: without it no grid can be asked for. The weather is looked at last,
    // since a grid stands without any.
    if (status === 'error') return { status, text: t(ground.error), grid: null };
    if (status === 'loading') return { status, text: '', grid: null };
    const day = view.day();
    const grid = day && view.sunOf(day.date)?.grid;
    const { answer, state, reason } = weather;
    if (!grid) {
      // Whole days only: 47 hours give 1. No answer, or one under 24 hours, is falsy and leads to
      // the other texts.
      const days = answer && Math.floor(answer.parsed.hours / 24);
      const text = days
        ? t(
            'this day is outside the forecast the weather models cover (about {n} days around today)',
            { n: days },
          )
        : t(api.when().date ? 'There is no sun picture for this day' : 'no day shown');
      return { status: 'unavailable', text, grid: null };
    }
    // An answer in use counts as 'ok' even after a failed read, because the line's weather keeps
    // the last usable one while its state is 'error'.
    const cloud = answer ? 'ok' : state === 'idle' ? 'loading' : state;
    return {
      status: 'ok',
      text: '',
      grid,
      cloud,
      cloudText: answer ? '' : t(reason),
      stale: answer?.stale ?? false,
      fetchedAt: answer?.fetchedAt ?? 0,
    };
  }

  function snapshot(): PisteTempSnapshot {
    return {
      samples: view.ground.plan?.samples ?? [],
      when: api.when(),
      days: view.days(),
      sun: sunNow(),
    };
  }

  return {
    snapshot,
    // The listener is replaced before the retry, so whatever is told from here on reaches the new
    // one.
    retell(next) {
      listener = next;
      if (!view.retry()) tell();
    },
    dispose() {
      // Slices go first, so that no waiting step advances the sun of a disposed view.
      slices.cancel();
      view.dispose();
    },
  };
}
