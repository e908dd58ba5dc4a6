// The places at which a painted tour begins and ends.
import type { LonLat } from '../../geo/lon-lat.ts';
import { endOf } from '../../route/document/path.ts';
import { pointsAlong } from '../../route/document/read.ts';
import type {
  TourDocument,
  TourLeg,
  TourStroke,
  TourWaypoint,
} from '../../route/document/types.ts';
import { lineOf, metresApart, project } from '../../route/line/polyline.ts';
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
/** Between a line and a place on it. */
const ON_LINE_M = 40;

const isAt = (place: TourObjective, { to }: TourWaypoint): boolean =>
  metresApart(placeAt(place), to) <= THERE_M;

const touches = ({ lon, lat, rad }: PaintedCorridor, i: number, place: TourObjective): boolean =>
  metresApart([lon[i], lat[i]], placeAt(place)) <= TOUCH * rad[i];

/** Whether paint that begins there adds to a line that was drawn: it comes from its end, and not from beside it. */
export const goesOn = (line: readonly LonLat[], begin: LonLat, radius: number): boolean =>
  metresApart(line[line.length - 1], begin) <= (project(line, begin)?.d ?? 0) + TOUCH * radius;

/** Whether a tour climbs once more to where further paint sets out, since it has come down from there. */
export function climbsBack(
  way: readonly TourLeg[],
  { path: [begin], radius }: TourStroke,
  heightAt: (lon: number, lat: number) => number,
): boolean {
  const last = way.at(-1);
  if (!last || project(pointsAlong(way), begin)!.d > radius) return false;
  const end = endOf(last);
  return metresApart(end, begin) > tailM(radius) && heightAt(...begin) > heightAt(...end);
}

/** Samples at which a stroke has ended and the next one goes on: what was drawn up to there stays as it is. */
export function jointsIn(corridor: PaintedCorridor): number[] {
  const { rad, ranges } = corridor;
  const points = lineOf(corridor);
  return ranges.flatMap((range, k) => {
    const next = ranges[k + 1];
    if (!range || !next) return [];
    const drawn = points.slice(range.i0, range.i1 + 1);
    return goesOn(drawn, points[next.i0], rad[next.i0]) ? [range.i1] : [];
  });
}

export interface WayEnds {
  /** Whether the way goes to a place, which may also lie behind its start or beyond its end. */
  isBetween(place: InPaint): boolean;
  /** Metres that paint may run on after the last place, and the way still ends there. */
  tailM(radius: number): number;
}

export interface KnownEnd {
  /** The line that the way comes back to. */
  readonly joined?: readonly LonLat[];
  /** The circle of the tour's end, where somebody has moved it. */
  readonly dragged?: TourWaypoint;
  readonly isRound: boolean;
}

export function wayEnds(paint: PaintedCorridor, { joined, dragged, isRound }: KnownEnd): WayEnds {
  // From there on, paint that comes back to a line only leads over to it.
  const last = paint.n - 2;
  function isEnd(place: TourObjective): boolean {
    if (dragged) return isAt(place, dragged);
    if (!joined) return !isRound;
    return project(joined, placeAt(place))!.d <= ON_LINE_M || touches(paint, last, place);
  }
  return {
    isBetween: ({ place, i }) => (i > 0 || touches(paint, 0, place)) && (i < last || isEnd(place)),
    tailM: (radius) => (dragged || isRound ? THERE_M : joined ? radius : tailM(radius)),
  };
}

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
