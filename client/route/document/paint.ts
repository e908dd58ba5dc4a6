// What was painted, and the places that the route was dragged to.
import type { LonLat } from '../../geo/lon-lat.ts';
import { firstFree } from './free-id.ts';
import { timeStamp } from './new-route.ts';
import { isPosition, rounded } from './position.ts';
import { brushOf, waypoints } from './read.ts';
import type {
  Brush,
  MapId,
  TourDocument,
  TourStroke,
  TourWaypoint,
  WaypointSpan,
} from './types.ts';

export interface NewStroke {
  readonly path: readonly LonLat[];
  readonly radius: number;
  readonly view?: TourStroke['view'];
  /**
   * Counts as 0 when left out.
   */
  readonly guarded?: number;
  readonly brush?: Brush;
}

/** Answers the stored stroke, to which its reading adds what it found. */
export function addStroke(
  { velmora: header }: TourDocument,
  { path, radius, view, guarded = 0, brush }: NewStroke,
): TourStroke {
  // What is no position drops out of `path`, which may leave it empty. The radius keeps one
  // decimal: 12.34 becomes 12.3.
  const stroke: TourStroke = {
    t: timeStamp(),
    brush: brushOf({ brush }),
    radius: Math.round(radius * 10) / 10,
    path: path.filter(isPosition).map(rounded),
    guarded,
    legs: [],
    ...(view && { view }),
  };
  // Anything but a list under `strokes` is replaced, not kept.
  if (!Array.isArray(header.strokes)) header.strokes = [];
  header.strokes.push(stroke);
  return stroke;
}

interface OnMap {
  readonly id: MapId;
  readonly name?: string;
}

export interface NewWaypoint {
  readonly at: LonLat;
  /**
   * Left out, it is the same place as `at`.
   */
  readonly to?: LonLat;
  readonly lift?: OnMap | null;
  readonly road?: OnMap | null;
  readonly span?: WaypointSpan | null;
  readonly offRoad?: boolean;
  /**
   * Stored only together with `offRoad`, and dropped without it.
   */
  readonly roadId?: MapId | null;
}

export function addWaypoint(
  document: TourDocument,
  { at, to = at, lift, road, span, offRoad, roadId }: NewWaypoint,
): TourWaypoint {
  const list = waypoints(document);
  const waypoint: TourWaypoint = {
    id: firstFree('w', list),
    at: rounded(at),
    to: rounded(to),
    ...held({ lift, road, span }),
    ...(offRoad && { offRoad, ...(roadId != null && { roadId }) }),
  };
  list.push(waypoint);
  // The header may have no list yet, or none any more after `removeWaypoint` took the last one.
  document.velmora.waypoints = list;
  return waypoint;
}

/**
 * Keeps one of the three at most: a lift goes before a road, and a road before a span. Without
 * any, the empty object adds no key to the waypoint. A lift or road without a name gets an empty
 * one.
 */
function held({ lift, road, span }: Pick<NewWaypoint, 'lift' | 'road' | 'span'>) {
  const named = ({ id, name }: OnMap) => ({ id, name: name ?? '' });
  if (lift) return { lift: named(lift) };
  if (road) return { road: named(road) };
  return span ? { span } : {};
}

export function removeWaypoint(document: TourDocument, id: string): boolean {
  const list = waypoints(document);
  const at = list.findIndex((waypoint) => waypoint.id === id);
  if (at < 0) return false;
  list.splice(at, 1);
  // No empty list stays behind: the field goes with its last waypoint.
  if (!list.length) delete document.velmora.waypoints;
  return true;
}
