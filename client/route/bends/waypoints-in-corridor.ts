// What waypoints do to the paint that a route is read from: a bend takes the place of the paint between
// its two ends, which is how the line leaves where it was.
import type { LonLat } from '../../geo/lon-lat.ts';
import { isPosition } from '../document/position.ts';
import type { TourWaypoint } from '../document/types.ts';
import { alongM, distM, metresAlong } from '../line/distance.ts';
import { lineOf, pointAt } from '../line/polyline.ts';
import { type PaintedCorridor, tailM } from '../strokes/corridor.ts';
import { despur } from './spurs.ts';
import { WP } from './waypoint-rules.ts';

/** A bend as paint. */
export interface WaypointBand {
  readonly pts: readonly LonLat[];
  /** Metres. */
  readonly r: number;
  /** Metres of the route that it took the place of, between the band's ends … */
  readonly length: number;
  /** … or from or to where the route was taken hold of, as at the tour's own ends. */
  readonly oldStart?: LonLat;
  readonly oldEnd?: LonLat;
}

/** First and last sample of the corridor. */
type BandRange = readonly [i0: number, i1: number];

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
  /** Its own bend lies there, and not only the nearest paint. */
  readonly isBend: boolean;
}

export function attachWaypoints(
  corridor: PaintedCorridor,
  waypoints: readonly TourWaypoint[],
): AttachedWaypoint[] {
  const bands = waypoints.flatMap((wp) => wpBands(wp).map((band) => ({ ...band, wp })));
  const { points, ranges } = bendPaint(corridor, bands);
  const bent: Paint = {
    ...corridor,
    lon: Float64Array.from(points, ([lon]) => lon),
    lat: Float64Array.from(points, ([, lat]) => lat),
  };
  /** A slanting drag moves the line along the paint too: the route passes its circle where the bent line does. */
  function attach(wp: TourWaypoint): AttachedWaypoint {
    const range = ranges[bands.findLastIndex((band) => band.wp === wp)];
    if (!range) return { wp, i: sampleAt(bent, wp.at).i, isBend: false };
    const [first, last] = range;
    const distances = points.slice(first, last + 1).map((point) => distM(...point, ...wp.to));
    return { wp, i: first + distances.indexOf(Math.min(...distances)), isBend: true };
  }
  return waypoints.map(attach).sort((a, b) => a.i - b.i || (a.wp.id < b.wp.id ? -1 : 1));
}

export interface PaintToEnds {
  /** With the samples of `painted`. */
  readonly corridor: PaintedCorridor;
  /** The circles of the tour's start and end, where those were dragged. */
  readonly start?: TourWaypoint;
  readonly end?: TourWaypoint;
  /** The first sample that moved with the end; `n` without any. */
  readonly ended: number;
}

/** The paint as it begins and ends once somebody has dragged the tour's own ends. */
export function paintToEnds(
  painted: PaintedCorridor,
  waypoints: readonly TourWaypoint[],
): PaintToEnds {
  const { n, rad } = painted;
  const bands = waypoints.flatMap((wp) => wpBands(wp).map((band) => ({ ...band, wp })));
  const { points, radii, ranges } = bendPaint(painted, bands);
  const start = bands.findLastIndex(({ oldStart }, k) => oldStart && ranges[k]?.[0] === 0);
  const end = bands.findLastIndex(({ oldEnd }, k) => oldEnd && ranges[k]?.[1] === n - 1);
  if (start < 0 && end < 0) return { corridor: painted, ended: n };
  const [begun, ended] = [ranges[start]?.[1] ?? -1, ranges[end]?.[0] ?? n];
  const isMoved = (i: number) => i <= begun || i >= ended;
  const lon = painted.lon.map((x, i) => (isMoved(i) ? points[i]![0] : x));
  const lat = painted.lat.map((y, i) => (isMoved(i) ? points[i]![1] : y));
  return {
    corridor: {
      ...painted,
      lon,
      lat,
      s: alongM({ lon, lat }),
      rad: rad.map((radius, i) => (isMoved(i) ? radii[i]! : radius)),
    },
    start: bands[start]?.wp,
    end: bands[end]?.wp,
    ended,
  };
}

/** The newest last. Files hold anything: what is no line is skipped. */
export function wpBands({ at, to, span, lift, road }: TourWaypoint): WaypointBand[] {
  if (lift || road || !span || !(span.r > 0) || !Array.isArray(span.bands)) return [];
  return span.bands.flatMap((band) => {
    const isLine = Array.isArray(band) && band.length > 1 && band.every(isPosition);
    if (!isLine) return [];
    const distances = to ? band.map((point) => distM(...point, ...to)) : [];
    const least = Math.min(...distances);
    return [
      {
        pts: despur(band, span.r, distances.indexOf(least)),
        r: span.r,
        length: span.back + span.fwd,
        ...(distances[0] === least && { oldStart: at }),
        ...(distances.at(-1) === least && { oldEnd: at }),
      },
    ];
  });
}

/** The paint as the bends have moved it. */
export interface BentPaint {
  /** For each sample where it is now, and metres to either side. */
  readonly points: readonly LonLat[];
  readonly radii: readonly number[];
  /** Samples that each bend moved; null for one that fits nowhere. */
  readonly ranges: readonly (BandRange | null)[];
}

/** The nearest point each time that a line comes by a place. */
function passesBy(line: readonly LonLat[], at: LonLat): { i: number; d: number }[] {
  const distances = line.map((point) => distM(...point, ...at));
  return distances.flatMap((d, i) => {
    const isNearest = d <= (distances[i - 1] ?? Infinity) && d < (distances[i + 1] ?? Infinity);
    return isNearest ? [{ i, d }] : [];
  });
}

/** Of a metre that a part is longer or shorter: bends that came or went since have changed the length. */
const LENGTH_WEIGHT = 0.2;

/** Whether it has moved the line's own start, or its own end. */
interface OwnEnds {
  readonly isStart?: boolean;
  readonly isEnd?: boolean;
}

/** What a bend was made from. Its length tells it from the way up beside the way down, and from other laps. */
export function bentPart(
  line: readonly LonLat[],
  { pts, length }: Pick<WaypointBand, 'pts' | 'length'>,
  { isStart, isEnd }: OwnEnds = {},
): BandRange | null {
  const along = metresAlong(line);
  const last = line.length - 1;
  const begins = isStart ? [{ i: 0, d: 0 }] : passesBy(line, pts[0]!);
  const ends = isEnd ? [{ i: last, d: 0 }] : passesBy(line, pts.at(-1)!);
  let best: BandRange | null = null;
  let least = isStart || isEnd ? Infinity : length;
  for (const a of begins) {
    for (const z of ends) {
      const longerM = Math.abs(along[z.i]! - along[a.i]! - length);
      const misfit = a.d + z.d + LENGTH_WEIGHT * longerM;
      // An end that was dragged twice may have left the whole line as it was.
      const i0 = isEnd ? Math.min(a.i, last - 1) : a.i;
      const i1 = isStart ? Math.max(z.i, 1) : z.i;
      if (i1 > i0 && misfit < least) {
        best = [i0, i1];
        least = misfit;
      }
    }
  }
  return best;
}

/** In the order in which the bends were made: each lies on the line that those before it had left. */
export function bendPaint(corridor: PaintedCorridor, bands: readonly WaypointBand[]): BentPaint {
  const { n, s, rad } = corridor;
  const points = lineOf(corridor);
  const radii = Array.from(rad);
  /** The tour begins and ends at stops beside its paint, which may lie farther off than a short bend is long. */
  const isAt = (end: number, place?: LonLat) =>
    place !== undefined && distM(...points[end]!, ...place) <= tailM(rad[end]!) + rad[end]!;
  const ranges = bands.map((band): BandRange | null => {
    const { pts, r, oldStart, oldEnd } = band;
    const own = { isStart: isAt(0, oldStart), isEnd: isAt(n - 1, oldEnd) };
    const part = bentPart(points, band, own);
    if (!part) return null;
    const [a, z] = part;
    const along = metresAlong(pts);
    const scale = along.at(-1)! / (s[z]! - s[a]!);
    for (let i = a; i <= z; i++) {
      points[i] = pointAt(pts, along, (s[i]! - s[a]!) * scale);
      radii[i] = r;
    }
    return part;
  });
  return { points, radii, ranges };
}
