// The forecast's sun laid onto the strip's line, and the best start of its descents.
import { type BestStart, bestStart, type Descent } from '../../snowtemp/sun/best-start.ts';
import { type SunWeights, sunColours } from '../../snowtemp/sun/sun-colour.ts';
import type { SunGrid } from '../../snowtemp/sun/sun-grid.ts';
import { stretchWeights } from '../../snowtemp/sun/sun-weights.ts';
import type { PisteTempSnapshot } from '../../snowtemp/view/tracked-line.ts';
import { type CoveredDay, dayOf } from '../../weather/clock/covered-days.ts';
import { extentOf, type StripLine } from './strip-line.ts';

export interface LineSunlight {
  readonly weights: SunWeights | null;
  /** At the shown hour; empty where nothing is known. */
  readonly colours: readonly string[] | null;
  readonly best: BestStart | null;
}

/** When and where one skis down; null for a line without a descent that the forecast reaches. */
export function descentOf(line: StripLine, { a, b, t }: SunWeights): Descent | null {
  const steps: number[] = [];
  for (let i = 1; i < line.S.length; i++) {
    const leg = line.LEG[i]!;
    if (line.LEG[i - 1] === leg && line.legs[leg]!.descent && a[i]! >= 0) steps.push(i);
  }
  if (!steps.length) return null;
  const arrival = (i: number): number => {
    const leg = line.LEG[i]!;
    const { at = 0, seconds = 0 } = line.legs[leg]!;
    const [from, to] = extentOf(line, leg);
    const share = to > from ? (line.S[i]! - from) / (to - from) : 0;
    return (at + seconds * share) / 60;
  };
  /** A bus home needs no daylight. */
  const own = line.legs.filter(({ mode }) => mode !== 'transit');
  return {
    a: Int32Array.from(steps, (i) => a[i]!),
    b: Int32Array.from(steps, (i) => b[i]!),
    t: Float32Array.from(steps, (i) => t[i]!),
    wt: Float64Array.from(steps, (i) => line.S[i]! - line.S[i - 1]!),
    arr: Float64Array.from(steps, arrival),
    end: Math.max(...own.map(({ at = 0, seconds = 0 }) => (at + seconds) / 60)),
  };
}

/** Minutes of the day in which lifts run; none tells its own hours. */
const LIFTS_RUN = { lo: 8 * 60 + 30, hi: 16 * 60 };

/** Minutes after the start by which each lift of the tour has to run, the one that leads up to the start among them. */
export const liftMinutes = ({ legs }: Pick<StripLine, 'legs'>): readonly number[] =>
  legs.flatMap(({ mode, isFromLift, at = 0 }) => (mode === 'lift' || isFromLift ? [at / 60] : []));

/** When one may start so that every lift of the tour runs as one gets there. */
function startsOf(
  line: Pick<StripLine, 'legs'>,
  { lo, hi }: Pick<CoveredDay, 'lo' | 'hi'>,
): { readonly lo: number; readonly hi: number } {
  const boarded = liftMinutes(line);
  return {
    lo: Math.max(lo, ...boarded.map((after) => LIFTS_RUN.lo - after)),
    hi: Math.min(hi, ...boarded.map((after) => LIFTS_RUN.hi - after)),
  };
}

/** Remembers what does not change with the hour. `mayRise`: as the strip's `mayDangerRise`. */
export function createLineSun(): (
  line: StripLine,
  snapshot: PisteTempSnapshot | null,
  mayRise?: boolean,
) => LineSunlight {
  let weighed: { readonly way: object; readonly samples: object; readonly weights: SunWeights };
  let judged: { readonly way: object; readonly grid: SunGrid; readonly best: BestStart | null };

  return (line, snapshot, mayRise) => {
    const { way } = line;
    const samples = snapshot?.samples;
    if (!samples?.length) return { weights: null, colours: null, best: null };
    if (weighed?.way !== way || weighed.samples !== samples) {
      weighed = { way, samples, weights: stretchWeights(samples, line.LON, line.LAT) };
    }
    const { weights } = weighed;
    const { days, sun, when } = snapshot!;
    const { grid } = sun;
    const day = dayOf(days, when.date);
    if (!grid) return { weights, colours: null, best: null };
    const colours = sunColours(grid, weights, when.minutes);
    // People would plan by a clear sky's, and the clouds then take it back. The sun also brings the danger of a wet
    // afternoon, and no start that leads into it is the best one.
    if (sun.cloud === 'loading' || mayRise) return { weights, colours, best: null };
    if (judged?.way !== way || judged.grid !== grid) {
      const descent = day ? descentOf(line, weights) : null;
      const best = descent && day ? bestStart(grid, descent, startsOf(line, day)).best : null;
      judged = { way, grid, best };
    }
    return { weights, colours, best: judged.best };
  };
}
