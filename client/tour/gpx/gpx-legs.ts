// A GPX file as the tour editor takes it.
import { type OwnLeg, readOwnGpx } from '../../route/document/own-gpx.ts';
import { parseGpx } from '../../route/document/parse-gpx.ts';
import { type DenseLine, densify } from '../../route/line/densify.ts';
import { lengthM } from '../../route/line/distance.ts';
import { longestOf } from './gpx-outline.ts';

/** Metres between the points of a recorded line, which keeps its shape. */
const STEP_M = 10;
const MOST_SAMPLES = 4000;

export interface GpxLegs {
  readonly name: string;
  /** Of a tour that this page has written; null for what others recorded or planned. */
  readonly own: readonly OwnLeg[] | null;
  /** Of the others, one for each stretch without a gap. */
  readonly lines: readonly DenseLine[];
}

export const asRecorded = ({
  lon,
  lat,
}: Readonly<Record<'lon' | 'lat', readonly number[]>>): DenseLine =>
  densify(lon, lat, STEP_M, MOST_SAMPLES);

export function gpxLegs(text: string): GpxLegs {
  const { name, segs } = parseGpx(text);
  const own = readOwnGpx(text);
  if (own) return { name, own, lines: [] };
  const measured = segs.map((line) => ({ ...line, lengthM: lengthM(line) }));
  const lines = longestOf(measured).map(asRecorded);
  return { name, own, lines };
}
