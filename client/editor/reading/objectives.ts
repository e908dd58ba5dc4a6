// Which peaks, huts and stops in the paint the route goes to.
import type { LonLat } from '../../geo/lon-lat.ts';
import { type Objective, objectiveCancelledBy } from '../../route/bends/objectives.ts';
import { unsnappedObjectives, waypoints } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { distM } from '../../route/line/distance.ts';
import type { PaintedCorridor } from '../../route/strokes/corridor.ts';
import { peakPoints } from '../../route/strokes/peaks.ts';

export type ObjectiveKind = 'summit' | 'hut' | 'bus' | 'train';

export interface TourObjective {
  readonly kind: ObjectiveKind;
  /** Empty for a stop that nobody named. */
  readonly name: string;
  readonly lon: number;
  readonly lat: number;
  /** Metres, where known. */
  readonly ele?: number | null;
  readonly prom?: number;
}

/** With the painted sample that is nearest to it. */
export interface InPaint {
  readonly place: TourObjective;
  readonly i: number;
}

export const placeAt = ({ lon, lat }: Objective): LonLat => [lon, lat];

/** Brush radii that a hand wavers: paint that turns back farther away comes by once more. */
const WAVER = 3;

/** For each time that the paint comes by a place, from `i0` to `i1`, its nearest sample under the brush. */
export function samplesNear(
  { lon, lat, rad, paint }: PaintedCorridor,
  place: Objective,
  i0: number,
  i1: number,
): number[] {
  const nearest: number[] = [];
  let nearestM = Infinity;
  for (let i = i0; i <= i1; i++) {
    const metres = distM(lon[i], lat[i], place.lon, place.lat);
    if (metres > WAVER * rad[i]) nearestM = Infinity;
    if (!paint[i] || metres >= Math.min(rad[i], nearestM)) continue;
    if (nearestM < Infinity) nearest.pop();
    nearest.push(i);
    nearestM = metres;
  }
  return nearest;
}

/** For the tour's own ends: a bend close to one takes the route away from there only in between. */
export const isUnsnapped = (doc: TourDocument, place: Objective): boolean =>
  objectiveCancelledBy(place, [], unsnappedObjectives(doc)) !== null;

export const isDismissed = (doc: TourDocument, place: TourObjective): boolean =>
  objectiveCancelledBy(place, waypoints(doc), unsnappedObjectives(doc)) !== null;

export interface PeakRecord {
  readonly name: string;
  readonly score: number;
  readonly down: boolean;
  readonly bagged: boolean;
}

/** `hTop`: how high the paint has been since the objective before. */
export function judgePeak(
  { place, i }: InPaint,
  { corridor, h }: { readonly corridor: PaintedCorridor; readonly h: Float64Array },
  hPeak: number,
  hTop: number,
): PeakRecord {
  const { lon, lat, rad } = corridor;
  const d = distM(lon[i], lat[i], place.lon, place.lat);
  const points = peakPoints({ d, r: rad[i], hPeak, hLine: h[i], hTop, prom: place.prom });
  const { score, down, on } = points;
  return { name: place.name, score: Math.round(score), down, bagged: on || score > 0 };
}
