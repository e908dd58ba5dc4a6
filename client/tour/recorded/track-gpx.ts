// A track recorded on the way: which positions are kept, its numbers, and its file.
import { SITE_HOST } from '../../core/site.ts';
import { greatCircleM } from '../../geo/great-circle.ts';
import { timeStamp } from '../../route/document/new-route.ts';
import { escXml } from '../../route/document/xml.ts';

const SEG_GAP_MS = 600_000;
/** Worst accuracy in metres of a position that is kept; the first may be half as good. */
const MAX_ACC_M = 60;
const MIN_STEP_M = 5;
/** A rest is recorded too, sparsely. */
const MAX_IDLE_MS = 30_000;
/** A position that another one overtook comes late by less; by more, the phone's clock was set back. */
const MAX_LATE_MS = 10_000;
/** Changes of height below it are noise. */
const LEAST_CLIMB_M = 3;

export interface TrackPoint {
  /** Milliseconds since 1970. */
  readonly t: number;
  readonly lon: number;
  readonly lat: number;
  /** Metres: by the receiver, how exact its position is, and the map's own ground there. */
  readonly alt: number | null;
  readonly acc: number | null;
  readonly dem: number | null;
}

export interface RecordedTrack {
  readonly points: readonly TrackPoint[];
  readonly name?: string;
  readonly startedAt?: number;
}

/** Metres and milliseconds. */
export interface TrackStats {
  readonly distance: number;
  readonly up: number;
  readonly down: number;
  readonly duration: number;
  /** Without the gaps between segments. */
  readonly moving: number;
  readonly points: number;
  readonly segments: number;
}

type Place = Pick<TrackPoint, 'lon' | 'lat'>;

/** Along the great circle, in metres. */
const haversine = (a: Place, b: Place): number => greatCircleM(a.lon, a.lat, b.lon, b.lat);

export function keepFix(last: TrackPoint | null | undefined, point: TrackPoint): boolean {
  if (!Number.isFinite(point.lon) || !Number.isFinite(point.lat)) return false;
  const acc = Number.isFinite(point.acc) ? point.acc! : 0;
  if (!last) return acc <= 2 * MAX_ACC_M;
  if (acc > MAX_ACC_M) return false;
  const passedMs = point.t - last.t;
  if (passedMs < 0 && passedMs > -MAX_LATE_MS) return false;
  if (passedMs >= MAX_IDLE_MS) return true;
  return haversine(last, point) >= Math.max(MIN_STEP_M, acc / 2);
}

/** The map's ground before the receiver's own height; null without either. */
export const eleOf = ({ dem, alt }: Pick<TrackPoint, 'dem' | 'alt'>): number | null =>
  [dem, alt].find(Number.isFinite) ?? null;

/** Cut where nothing was recorded for long, or for more than `mostM` metres. */
export function segments(points: readonly TrackPoint[], mostM = Infinity): TrackPoint[][] {
  const cut: TrackPoint[][] = [];
  let last: TrackPoint | undefined;
  for (const point of points) {
    if (!last || point.t - last.t > SEG_GAP_MS || haversine(last, point) > mostM) cut.push([]);
    cut.at(-1)!.push(point);
    last = point;
  }
  return cut;
}

/**
 * A point without a height is passed over; a change of the least climb counts. Receivers may tell heights some 50 m
 * above those of maps: from one to the other, only the receiver's own change does.
 */
function climbOf(segment: readonly TrackPoint[]): { up: number; down: number } {
  let [up, down] = [0, 0];
  let reference = 0;
  let last: TrackPoint | null = null;
  for (const point of segment) {
    const height = eleOf(point);
    if (height === null) continue;
    if (!last) reference = height;
    else if (Number.isFinite(point.dem) !== Number.isFinite(last.dem)) {
      const rise = (point.alt !== null && last.alt !== null && point.alt - last.alt) || 0;
      reference += height - eleOf(last)! - rise;
    }
    last = point;
    const change = height - reference;
    if (Math.abs(change) < LEAST_CLIMB_M) continue;
    if (change > 0) up += change;
    else down -= change;
    reference = height;
  }
  return { up, down };
}

export function trackStats(points: readonly TrackPoint[]): TrackStats {
  const parts = segments(points);
  const climbs = parts.map(climbOf);
  const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);
  const steps = parts.flatMap((part) => part.slice(1).map((to, i) => haversine(part[i]!, to)));
  return {
    distance: sum(steps),
    up: sum(climbs.map(({ up }) => up)),
    down: sum(climbs.map(({ down }) => down)),
    duration: points.length > 1 ? points.at(-1)!.t - points[0]!.t : 0,
    moving: sum(parts.map((part) => part.at(-1)!.t - part[0]!.t)),
    points: points.length,
    segments: parts.length,
  };
}

const NS = 'http://www.topografix.com/GPX/1/1';
const XSI = 'http://www.w3.org/2001/XMLSchema-instance';
const ABOUT =
  'Recorded with Velmora. Elevation from the terrain model where the map had it, else GPS.';

function pointText(point: TrackPoint): string {
  const height = eleOf(point);
  const ele = height === null ? '' : `<ele>${height.toFixed(1)}</ele>`;
  const at = `lat="${point.lat.toFixed(7)}" lon="${point.lon.toFixed(7)}"`;
  return `      <trkpt ${at}>${ele}<time>${timeStamp(point.t)}</time></trkpt>`;
}

export function toGpx({ points, name }: RecordedTrack): string {
  const title = `<name>${escXml(name || 'Velmora track')}</name>`;
  const begun = points[0] ? `<time>${timeStamp(points[0].t)}</time>` : '';
  const parts = segments(points).map((part) =>
    ['    <trkseg>', ...part.map(pointText), '    </trkseg>'].join('\n'),
  );
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<gpx version="1.1" creator="Velmora (${SITE_HOST})" xmlns="${NS}" xmlns:xsi="${XSI}" xsi:schemaLocation="${NS} ${NS}/gpx.xsd">`,
    `  <metadata>${title}${begun}<desc>${ABOUT}</desc></metadata>`,
    '  <trk>',
    `    ${title}`,
    parts.join('\n'),
    '  </trk>',
    '</gpx>',
    '',
  ].join('\n');
}

/** By the device's clock. */
export function gpxName({ points, startedAt }: RecordedTrack): string {
  const begun = new Date(points[0]?.t ?? startedAt ?? Date.now());
  const two = (value: number) => String(value).padStart(2, '0');
  const day = [begun.getFullYear(), two(begun.getMonth() + 1), two(begun.getDate())].join('-');
  return `velmora-track-${day}-${two(begun.getHours())}${two(begun.getMinutes())}.gpx`;
}
