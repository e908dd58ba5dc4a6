// A GPX file as the tour editor takes it.
import { isEndless } from '../../route/document/file-size.ts';
import { type OwnLeg, readOwnGpx } from '../../route/document/own-gpx.ts';
import { parseGpx } from '../../route/document/parse-gpx.ts';
import { type DenseLine, densify } from '../../route/line/densify.ts';
import { lengthM } from '../../route/line/distance.ts';
import { longestOf } from './gpx-outline.ts';

/** Metres between the points of a recorded line, which keeps its shape; more where all lines would have too many. */
const STEP_M = 10;
const MOST_SAMPLES = 4000;
const MOST_IN_ALL = 3e5;
/** A file with more is nobody's tour, and is read like the recordings of others. */
const MOST_OWN = 2000;

export interface GpxLegs {
  readonly name: string;
  /** Of a tour that this page has written; null for what others recorded or planned. */
  readonly own: readonly OwnLeg[] | null;
  /** Of the others, one for each stretch without a gap. */
  readonly lines: readonly DenseLine[];
}

export const asRecorded = (
  { lon, lat }: Readonly<Record<'lon' | 'lat', readonly number[]>>,
  stepM = STEP_M,
): DenseLine => densify(lon, lat, stepM, MOST_SAMPLES);

export function gpxLegs(text: string): GpxLegs {
  const { name, segs } = parseGpx(text);
  const own = readOwnGpx(text);
  if (own && own.length <= MOST_OWN) return { name, own, lines: [] };
  const longest = longestOf(segs.map((line) => ({ ...line, lengthM: lengthM(line) })));
  const inAllM = longest.reduce((sum, line) => sum + line.lengthM, 0);
  const points = longest.reduce((sum, { lon }) => sum + lon.length, 0);
  if (isEndless(inAllM, points)) throw new Error('no tour in that file');
  const stepM = Math.max(STEP_M, inAllM / MOST_IN_ALL);
  const lines = longest.map((line) => asRecorded(line, stepM));
  return { name, own: null, lines };
}
