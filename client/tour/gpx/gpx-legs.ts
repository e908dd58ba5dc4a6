// A GPX file as the tour editor takes it.
import type { LonLat } from '../../geo/lon-lat.ts';
import { type OwnLeg, type ParsedGpx, parseGpx } from '../../route/document/parse-gpx.ts';
import { type DenseLine, densify } from '../../route/line/densify.ts';
import { lineOf } from '../../route/line/polyline.ts';
import { longestOf, walked } from './gpx-outline.ts';

/** Metres between the points of a recorded line, which keeps its shape; more where all lines would have too many. */
const STEP_M = 10;
const MOST_SAMPLES = 4000;
const MOST_IN_ALL = 1e5;
/** Tracks of years; what is far longer was never skied, and lies on all the ground there is. */
const MOST_IN_ALL_M = 2e7;
/** A file with more is nobody's tour, and is read like the recordings of others. */
const MOST_OWN = 1000;

export interface GpxLegs extends Readonly<Omit<ParsedGpx, 'segs'>> {
  /** Of a tour that this page has written; null for what others recorded or planned. */
  readonly own: readonly (OwnLeg & { readonly coords: readonly LonLat[] })[] | null;
  /** Of the others, one for each stretch without a gap. */
  readonly lines: readonly DenseLine[];
}

export const asRecorded = (
  { lon, lat }: Readonly<Record<'lon' | 'lat', readonly number[]>>,
  stepM = STEP_M,
): DenseLine => densify(lon, lat, stepM, MOST_SAMPLES);

export function gpxLegs(text: string): GpxLegs {
  const { segs, ...told } = parseGpx(text);
  const own = segs.flatMap((line) => (line.leg ? [{ ...line.leg, coords: lineOf(line) }] : []));
  if (own.length === segs.length && own.length <= MOST_OWN) return { ...told, own, lines: [] };
  const longest = longestOf(segs.map(walked), MOST_IN_ALL_M);
  if (!longest.length) throw new Error('no tour in that file');
  const stepM = Math.max(
    STEP_M,
    longest.reduce((sum, line) => sum + line.lengthM, 0) / MOST_IN_ALL,
  );
  const lines = longest.map((line) => asRecorded(line, stepM));
  return { ...told, own: null, lines };
}
