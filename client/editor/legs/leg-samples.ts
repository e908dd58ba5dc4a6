// Reads legs along the ground, each once until its line, its mode or what lies on the ground is another.
import { FNV_START, fnvStep } from '../../core/fnv.ts';
import { isRide } from '../../route/document/modes.ts';
import type { TourLeg } from '../../route/document/types.ts';
import { densifyPoints } from '../../route/line/densify.ts';
import { type LineSource, sampleLine } from '../../route/line/sample-line.ts';
import { legStats } from '../../route/stats/leg-stats.ts';
import type { SampledRoute } from './leg-desk.ts';

export const STEP_M = 10;
/** Of a leg, and about that of all legs: the ground under hundreds of tours at once is read more coarsely. */
const MOST_SAMPLES = 1500;
const MOST_IN_ALL = 3e5;

/** Degrees, as whole numbers that tell a centimetre. */
const UNITS = 1e7;

/** By count, ends, mode and every point: a line bent in the middle is another one. Made at each pointer move. */
export function geomSig({ geometry, properties }: TourLeg): string {
  const line = geometry.coordinates;
  let points = FNV_START;
  for (const [lon, lat] of line) {
    points = fnvStep(fnvStep(points, Math.round(UNITS * lon)), Math.round(UNITS * lat));
  }
  const { mode, back } = properties;
  return [line.length, line[0], line.at(-1), mode, back ? 1 : 0, points].join('/');
}

export interface LegSampling {
  readonly source: LineSource;
  /** How many legs the tour has. */
  legCount(): number;
  /** Counts up when the snow or its cover is another. */
  readonly gen: number;
  /** Puts in what is known of its avalanche danger. */
  recall(leg: SampledRoute): void;
  isTourHere(): boolean;
  /** Some of it was read from coarser ground than there is. */
  readFiner(): void;
}

export function sampleLeg(
  leg: TourLeg,
  kept: Map<string, SampledRoute>,
  { source, legCount, gen, recall, isTourHere, readFiner }: LegSampling,
): SampledRoute {
  const ownSig = geomSig(leg);
  const sig = `${ownSig}/${gen}`;
  const known = kept.get(leg.id);
  if (known?.geomSig === ownSig && !isTourHere()) {
    recall(known); // the day may be another, though its ground can't be read here
    return known;
  }
  if (known?.sig === sig) return known;
  const { mode, ref, back } = leg.properties;
  const line = leg.geometry.coordinates;
  const dense = densifyPoints(
    line,
    STEP_M,
    Math.min(MOST_SAMPLES, Math.ceil(MOST_IN_ALL / legCount())),
  );
  const section = sampleLine(dense, source, { ground: !isRide(leg.properties) });
  const read = { ...section, id: leg.id, geomSig: ownSig, sig, mode, ref, back: Boolean(back) };
  const sampled: SampledRoute = { ...read, stats: legStats(read) };
  recall(sampled);
  kept.set(leg.id, sampled);
  if (sampled.isRough) readFiner();
  return sampled;
}
