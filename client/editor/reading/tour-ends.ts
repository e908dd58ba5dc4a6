// The places at which a painted tour begins and ends.
import type { TourDocument, TourWaypoint } from '../../route/document/types.ts';
import { metresApart } from '../../route/line/polyline.ts';
import { type PaintedCorridor, tailM } from '../../route/strokes/corridor.ts';
import {
  type InPaint,
  isUnsnapped,
  placeAt,
  samplesNear,
  type TourObjective,
} from './objectives.ts';

export interface PlacesNear {
  /** Huts and peaks. */
  readonly tops: readonly TourObjective[];
  readonly stops: readonly TourObjective[];
}

/** Of the brush's radius: a hand can't place it better. */
const TOUCH = 1 / 3;
/** Somebody has put the tour's start or end right there. */
export const THERE_M = 15;

const isAt = (place: TourObjective, { to }: TourWaypoint): boolean =>
  metresApart(placeAt(place), to) <= THERE_M;

/** `dragged`: the circle of the tour's start, where somebody has moved it. */
export function startPlace(
  doc: TourDocument,
  paint: PaintedCorridor,
  { tops, stops }: PlacesNear,
  dragged?: TourWaypoint,
): TourObjective | undefined {
  const { lon, lat, rad } = paint;
  const awayM = (place: TourObjective) => metresApart([lon[0], lat[0]], placeAt(place));
  const reach = dragged ? THERE_M : TOUCH * rad[0];
  const [touched] = tops
    .filter((place) => awayM(place) <= reach && !isUnsnapped(doc, place))
    .sort((a, b) => awayM(a) - awayM(b));
  return touched ?? stopAt(doc, paint, 0, stops, dragged)?.place;
}

/** The stop at the first or the last sample. Who takes the tour away from its own does not mean the next one. */
export function stopAt(
  doc: TourDocument,
  paint: PaintedCorridor,
  tip: number,
  stops: readonly TourObjective[],
  dragged?: TourWaypoint,
): InPaint | null {
  const { n, s, rad } = paint;
  const [nearest] = stops
    .flatMap((place) => samplesNear(paint, place, 0, n - 1).map((i) => ({ place, i })))
    .filter(({ place, i }) =>
      dragged ? isAt(place, dragged) : Math.abs(s[tip] - s[i]) < tailM(rad[tip]),
    )
    .sort((a, b) => Math.abs(a.i - tip) - Math.abs(b.i - tip));
  return nearest && !isUnsnapped(doc, nearest.place) ? nearest : null;
}

/** Where a round tour ends: at the stop or the hut at which it has `begun`, whatever it passes shortly before. */
export function homeAt(
  doc: TourDocument,
  paint: PaintedCorridor,
  near: PlacesNear,
  begun: PaintedCorridor,
): InPaint | null {
  const place = startPlace(doc, begun, near);
  return place ? { place, i: paint.n - 1 } : null;
}
