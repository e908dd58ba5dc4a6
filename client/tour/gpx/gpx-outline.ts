// What the page needs of a track's file, however many points it has. Made by the worker that reads it.
import type { LonLat } from '../../geo/lon-lat.ts';
import type { GpxLine, GpxSegment } from '../../route/document/parse-gpx.ts';
import { distM, lengthM } from '../../route/line/distance.ts';
import { gainLoss } from '../../route/line/profile-stats.ts';

/** Points of the drawn line over all segments, and at least of each. */
const MOST_POINTS = 5000;
const FEWEST_POINTS = 60;
const MOST_STRETCHES = 1000;
/** Metres; no ground is finer. */
const FINEST_STEP_M = 2;
const WIDER = 1.3;
/** Power of `WIDER` at which no two places on Earth are so far apart. */
const WIDEST = 70;
const PROBES = 60;
/** Metres of height that a recording trembles by. */
const NOISE_M = 3;
/** Share of points with a height from which the file's own gain is told. */
const ENOUGH_HEIGHTS = 0.8;

export interface GeoExtent {
  readonly west: number;
  readonly south: number;
  readonly east: number;
  readonly north: number;
}

export interface GpxStretch {
  /** Degrees. Points that no drawing would show are left out. */
  readonly lon: readonly number[];
  readonly lat: readonly number[];
  /** Along all its points. */
  readonly lengthM: number;
  /** How many points its drawn line may have. */
  readonly most: number;
}

export interface GpxOutline {
  readonly name: string;
  readonly stretches: readonly GpxStretch[];
  /** Metres along all points. */
  readonly length: number;
  readonly extent: GeoExtent;
  /** Some dozens of places, evenly over all points. */
  readonly probes: readonly LonLat[];
  /** By the file's own heights; null when it has too few. */
  readonly fileGain: { readonly up: number; readonly down: number } | null;
}

function probesOf(segs: readonly GpxSegment[]): LonLat[] {
  const total = segs.reduce((sum, { lon }) => sum + lon.length, 0);
  const every = Math.max(1, Math.floor(total / PROBES));
  const probes: LonLat[] = [];
  let at = 0;
  for (const { lon, lat } of segs) {
    for (let i = 0; i < lon.length; i++, at++) {
      if (at % every === 0) probes.push([lon[i]!, lat[i]!]);
    }
  }
  return probes;
}

function extentOf(segs: readonly GpxSegment[]): GeoExtent {
  let [west, south, east, north] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { lon, lat } of segs) {
    for (let i = 0; i < lon.length; i++) {
      west = Math.min(west, lon[i]!);
      east = Math.max(east, lon[i]!);
      south = Math.min(south, lat[i]!);
      north = Math.max(north, lat[i]!);
    }
  }
  return { west, south, east, north };
}

function fileGainOf(segs: readonly GpxSegment[]): GpxOutline['fileGain'] {
  let [all, known, up, down] = [0, 0, 0, 0];
  for (const { ele } of segs) {
    const gain = gainLoss(ele, NOISE_M);
    all += ele.length;
    known += ele.filter(Number.isFinite).length;
    up += gain.up;
    down += gain.down;
  }
  return all && known / all >= ENOUGH_HEIGHTS ? { up, down } : null;
}

type Line = Pick<GpxStretch, 'lon' | 'lat'>;

/** Points at least so far from the last one that was kept; both ends stay. */
function spread({ lon, lat }: Line, leastM: number): Line {
  const kept: { lon: number[]; lat: number[] } = { lon: [lon[0]!], lat: [lat[0]!] };
  let last = 0;
  for (let i = 1; i < lon.length; i++) {
    const isEnd = i === lon.length - 1;
    if (!isEnd && distM(lon[last]!, lat[last]!, lon[i]!, lat[i]!) < leastM) continue;
    kept.lon.push(lon[i]!);
    kept.lat.push(lat[i]!);
    last = i;
  }
  return kept;
}

/** Its length tells nothing of how far apart they may be: a receiver at rest walks for kilometres. */
function thinned(line: Line, most: number): Line {
  if (line.lon.length <= most) return line;
  const leastM = (level: number) => (FINEST_STEP_M / 2) * WIDER ** level;
  let [few, many] = [WIDEST, 0];
  while (many < few) {
    const middle = (few + many) >> 1;
    if (spread(line, leastM(middle)).lon.length > most) many = middle + 1;
    else few = middle;
  }
  return spread(line, leastM(few));
}

/** No page can show more: a file may be all short parts. In their order. */
export function longestOf<Each extends { readonly lengthM: number }>(
  all: readonly Each[],
  inAllM = Number.POSITIVE_INFINITY,
): Each[] {
  const longest = new Set<Each>();
  let leftM = inAllM;
  for (const each of all.toSorted((a, b) => b.lengthM - a.lengthM)) {
    if (longest.size === MOST_STRETCHES) break;
    if (each.lengthM > leftM) continue;
    longest.add(each);
    leftM -= each.lengthM;
  }
  return all.filter((each) => longest.has(each));
}

export function outlineOf({ name, segs }: GpxLine): GpxOutline {
  const measured = segs.map((line) => ({ ...line, lengthM: lengthM(line) }));
  const length = measured.reduce((sum, each) => sum + each.lengthM, 0);
  const stretches = longestOf(measured).map(({ lon, lat, lengthM: metres }): GpxStretch => {
    const share = Math.round((MOST_POINTS * metres) / (length || 1));
    const most = Math.max(FEWEST_POINTS, share + 2);
    return { ...thinned({ lon, lat }, most), lengthM: metres, most };
  });
  return {
    name,
    stretches,
    length,
    extent: extentOf(segs),
    probes: probesOf(segs),
    fileGain: fileGainOf(segs),
  };
}
