// What waypoints do to the paint that a route is read from: a bend takes the place of the paint between
// its two ends, which is how the line leaves where it was.
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { isPosition } from '../document/position.ts';
import type { TourWaypoint } from '../document/types.ts';
import { distM } from '../line/distance.ts';
import type { PaintedCorridor } from '../strokes/corridor.ts';
import { sampleBefore } from './route-profile.ts';
import { despur } from './spurs.ts';
import { WP } from './waypoint-rules.ts';

/** A bend as paint; its ends lie on the route as it was. */
export interface WaypointBand {
  readonly pts: readonly LonLat[];
  /** Metres. */
  readonly r: number;
}

/** First and last sample of the corridor. */
export type BandRange = readonly [i0: number, i1: number];

type Paint = Pick<PaintedCorridor, 'n' | 'lon' | 'lat' | 'rad' | 'paint'>;

/**
 * The nearest sample; -1 without any. Paint goes first wherever it reaches the place: the way between two strokes can
 * be bent too, but may run along the paint of another part.
 */
export function sampleAt({ n, lon, lat, rad, paint }: Paint, at: LonLat): { i: number; d: number } {
  let best = { i: -1, d: Infinity, isPainted: false };
  for (let i = 0; i < n; i++) {
    const d = distM(lon[i]!, lat[i]!, ...at);
    const isPainted = paint[i] === 1 && d <= rad[i]! + WP.ATTACH_SLACK_M;
    const isBetter = isPainted === best.isPainted ? d < best.d : isPainted;
    if (isBetter) best = { i, d, isPainted };
  }
  return best;
}

export interface AttachedWaypoint {
  readonly wp: TourWaypoint;
  readonly i: number;
}

export function attachWaypoints(
  corridor: PaintedCorridor,
  waypoints: readonly TourWaypoint[],
): AttachedWaypoint[] {
  const bent = bandCorridor(corridor, waypoints.flatMap(wpBands));
  /** A slanting drag moves the line along the paint too: the route passes its circle where the bent line does. */
  function sampleOf(wp: TourWaypoint): number {
    const cuts = bandCuts(corridor, wpBands(wp));
    if (!cuts.length) return sampleAt(corridor, wp.at).i;
    const [first, last] = [cuts[0]![0], cuts.at(-1)![1]];
    const distances = bent.slice(first, last + 1).map((point) => distM(...point, ...wp.to));
    return first + distances.indexOf(Math.min(...distances));
  }
  return waypoints
    .map((wp) => ({ wp, i: sampleOf(wp) }))
    .sort((a, b) => a.i - b.i || (a.wp.id < b.wp.id ? -1 : 1));
}

/** The newest last. Files hold anything: what is no line is skipped. */
export function wpBands({ to, span, lift, road }: TourWaypoint): WaypointBand[] {
  if (lift || road || !span || !(span.r > 0) || !Array.isArray(span.bands)) return [];
  return span.bands.flatMap((band) => {
    const isLine = Array.isArray(band) && band.length > 1 && band.every(isPosition);
    if (!isLine) return [];
    const distances = to ? band.map((point) => distM(...point, ...to)) : [];
    const kept = distances.indexOf(Math.min(...distances));
    return [{ pts: despur(band, span.r, kept), r: span.r }];
  });
}

/** Null for a band that runs against the paint. */
function bandAnchors(corridor: Paint, { pts }: WaypointBand): BandRange | null {
  const a = sampleAt(corridor, pts[0]!).i;
  const z = sampleAt(corridor, pts.at(-1)!).i;
  return a >= 0 && z > a ? [a, z] : null;
}

/** Samples whose paint the bands replace, in order and apart from each other. */
export function bandCuts(corridor: Paint, bands: readonly WaypointBand[]): BandRange[] {
  const ranges = bands
    .map((band) => bandAnchors(corridor, band))
    .filter((range) => range !== null)
    .sort(([a], [b]) => a - b);
  const apart: BandRange[] = [];
  for (const [i0, i1] of ranges) {
    const last = apart.at(-1);
    if (last && i0 <= last[1] + 1) apart[apart.length - 1] = [last[0], Math.max(last[1], i1)];
    else apart.push([i0, i1]);
  }
  return apart;
}

/** A point for each sample of the corridor, moved onto the bands; a later band wins. */
export function bandCorridor(corridor: PaintedCorridor, bands: readonly WaypointBand[]): LonLat[] {
  const { lon, lat, s } = corridor;
  const points = Array.from(lon, (each, i): LonLat => [each, lat[i]!]);
  for (const band of bands) {
    const anchors = bandAnchors(corridor, band);
    if (!anchors) continue;
    const [a, z] = anchors;
    const { pts } = band;
    const along = [0];
    for (let k = 1; k < pts.length; k++)
      along.push(along[k - 1]! + distM(...pts[k - 1]!, ...pts[k]!));
    const scale = along.at(-1)! / (s[z]! - s[a]! || Infinity);
    for (let i = a; i <= z; i++) {
      const metres = (s[i]! - s[a]!) * scale;
      const k = Math.min(pts.length - 2, sampleBefore(along, metres));
      const t = Math.min(1, Math.max(0, (metres - along[k]!) / (along[k + 1]! - along[k]! || 1)));
      const [from, to] = [pts[k]!, pts[k + 1]!];
      points[i] = [from[0] + t * (to[0] - from[0]), from[1] + t * (to[1] - from[1])];
    }
  }
  return points;
}

/** The bands that a routed stretch comes near. */
export function bandsNear(
  bands: readonly WaypointBand[],
  stretch: readonly LonLat[],
): WaypointBand[] {
  if (stretch.length === 0) return [];
  const lons = stretch.map(([lon]) => lon);
  const lats = stretch.map(([, lat]) => lat);
  const [west, east] = [Math.min(...lons), Math.max(...lons)];
  const [south, north] = [Math.min(...lats), Math.max(...lats)];
  const margin = WP.REACH_M / METRES_PER_DEGREE;
  const marginLon = margin / Math.max(0.2, Math.cos((((south + north) / 2) * Math.PI) / 180));
  const isNear = ([lon, lat]: LonLat) =>
    lon >= west - marginLon &&
    lon <= east + marginLon &&
    lat >= south - margin &&
    lat <= north + margin;
  return bands.filter(({ pts }) => pts.some(isNear));
}
