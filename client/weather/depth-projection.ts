// Our own snow depth under another model's weather. Our forecast is driven by the water of ECMWF IFS, so
// another model changes only our fresh snow, in proportion to its water; settling and melt stay ours. One
// value a day: centimetres of snow, millimetres of water, degrees Celsius.
import type { Series } from './answers.ts';

/** Fresh snow a millimetre of water, where our forecast gives no ratio and it is cold. */
const COLD_CM = 1;
const SETTLING_DAYS = 3;

export interface ProjectionOptions {
  /** The first day to project. */
  readonly start: number;
  /** Days with less water have no ratio of their own. */
  readonly minP?: number;
  readonly coldC?: number;
}

function splitChange(depthCm: Series): { gain: number[]; loss: number[] } {
  const changes = depthCm.map((depth, day) => depth - (depthCm[day - 1] ?? Number.NaN));
  const only = (limit: (a: number, b: number) => number) =>
    changes.map((change) => (Number.isNaN(change) ? change : limit(0, change)));
  return { gain: only(Math.max), loss: only(Math.min) };
}

/**
 * Centimetres of our fresh snow a millimetre of IFS water, over the days that gained: rain, and snow that settled
 * as fast as it fell, tell nothing of other days.
 */
function pooledK(gain: Series, pRef: Series, from: number, to: number, minP = 2): number {
  let [snow, water] = [0, 0];
  for (let day = from; day <= to; day++) {
    if (!(pRef[day] >= minP && gain[day] > 0)) continue;
    snow += gain[day];
    water += pRef[day];
  }
  return water === 0 ? Number.NaN : snow / water;
}

const lastKnown = (depthCm: Series) => depthCm.findLastIndex(Number.isFinite);

/** Centimetres of fresh snow a millimetre: none of rain, whatever the water of colder days made. */
function ratioOn(k: number, temperature = Number.NaN, coldC: number): number {
  if (temperature >= coldC) return 0;
  if (!Number.isNaN(k)) return k;
  return temperature < coldC ? COLD_CM : 0;
}

export function projectDepth(
  depthCm: Series,
  pRef: Series,
  pMod: Series,
  tMod: Series | undefined,
  { start, minP = 2, coldC = 1 }: ProjectionOptions,
): number[] {
  const result = [...depthCm];
  const end = lastKnown(depthCm);
  if (end < start || !Number.isFinite(depthCm[start - 1])) return result;
  const { gain, loss } = splitChange(depthCm);
  const k = pooledK(gain, pRef, start, end, minP);
  const freshOn = (day: number): number => {
    if (Number.isNaN(pMod[day]) || Number.isNaN(pRef[day])) return gain[day];
    if (pRef[day] >= minP) return (gain[day] * pMod[day]) / pRef[day];
    return gain[day] + (pMod[day] - pRef[day]) * ratioOn(k, tMod?.[day], coldC);
  };
  for (let day = start; day <= end; day++) {
    result[day] = Math.max(0, result[day - 1] + loss[day] + Math.max(0, freshOn(day)));
  }
  return result;
}

/** Carried past the last published day, with the water of IFS and our settling of late. */
export function extendDepth(
  depthCm: Series,
  pRef: Series,
  tRef: Series | undefined,
  { start, minP = 2, coldC = 1 }: ProjectionOptions,
): number[] {
  const result = [...depthCm];
  const end = lastKnown(depthCm);
  if (end < start || end === depthCm.length - 1) return result;
  const { gain, loss } = splitChange(depthCm);
  const k = pooledK(gain, pRef, start, end, minP);
  const late = loss.slice(Math.max(1, end - SETTLING_DAYS + 1), end + 1).filter(Number.isFinite);
  const settling = late.reduce((sum, each) => sum + each, 0) / (late.length || 1);
  for (let day = end + 1; day < depthCm.length; day++) {
    const fresh = pRef[day] * ratioOn(k, tRef?.[day], coldC);
    result[day] = Math.max(0, result[day - 1] + settling + fresh);
  }
  return result;
}
