// What the page needs of a track's file, however many points it has. Made by the worker that reads it.
import type { LonLat } from '../../geo/lon-lat.ts';
import { isRide } from '../../route/document/modes.ts';
import type { GpxNote, GpxSegment, OwnLeg, ParsedGpx } from '../../route/document/parse-gpx.ts';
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
/** Metres on the ground. */
const TREMBLE_M = 5;
/** Who has walked so many times `TREMBLE_M` so near one place has rested there. */
const REST_STEPS = 20;
const REST_M = 15;
/** Share of points with a height from which the file's own gain is told. */
const ENOUGH_HEIGHTS = 0.8;

/** A tour that this page has written also says how one travels. */
export interface GpxStretch extends Partial<OwnLeg> {
  /** Degrees. Points that no drawing would show are left out. */
  readonly lon: readonly number[];
  readonly lat: readonly number[];
  /** As it was walked, not as it is drawn. */
  readonly lengthM: number;
  /** How many points its drawn line may have. */
  readonly most: number;
}

export interface GpxOutline {
  readonly name: string;
  readonly stretches: readonly GpxStretch[];
  /** Metres that were walked. */
  readonly length: number;
  /** Some dozens of places, evenly over all points. */
  readonly probes: readonly LonLat[];
  /** By the file's own heights, rides aside; null when it has too few. */
  readonly fileGain: { readonly up: number; readonly down: number } | null;
  /** What the author of a tour that this page has written warns of. Others list places, often all of a country. */
  readonly notes: readonly GpxNote[];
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

function fileGainOf(segs: readonly GpxSegment[]): GpxOutline['fileGain'] {
  let [all, known, up, down] = [0, 0, 0, 0];
  for (const { ele, leg } of segs) {
    if (isRide({ ...leg })) continue;
    const gain = gainLoss(ele, NOISE_M);
    all += ele.length;
    known += ele.filter(Number.isFinite).length;
    up += gain.up;
    down += gain.down;
  }
  return all && known / all >= ENOUGH_HEIGHTS ? { up, down } : null;
}

type Line = Pick<GpxStretch, 'lon' | 'lat'>;

const apartM = ({ lon, lat }: Line, a: number, b: number) =>
  distM(lon[a]!, lat[a]!, lon[b]!, lat[b]!);

/** Which points are at least so far from the last one that was kept; both ends stay. */
function spread(line: Line, leastM: number): number[] {
  const kept = [0];
  const end = line.lon.length - 1;
  for (let i = 1; i <= end; i++) {
    if (i === end || apartM(line, kept.at(-1)!, i) >= leastM) kept.push(i);
  }
  return kept;
}

/**
 * The way that somebody went. A receiver at rest wanders for kilometres: that is one place. A zigzag up a steep slope
 * stays as it is, and so does what was drawn on this page.
 */
export function walked(line: GpxSegment): GpxSegment & Pick<GpxStretch, 'lengthM'> {
  if (line.leg) return { ...line, lengthM: lengthM(line) };
  const steps = spread(line, TREMBLE_M);
  const kept: number[] = [];
  for (let i = 0; i < steps.length; ) {
    kept.push(steps[i]!);
    let next = i + 1;
    while (next < steps.length - 1 && apartM(line, steps[i]!, steps[next]!) < REST_M) next++;
    i = next - i > REST_STEPS ? next : i + 1;
  }
  const [lon, lat, ele] = [line.lon, line.lat, line.ele].map((all) => kept.map((i) => all[i]!));
  return { lon, lat, ele, lengthM: lengthM({ lon, lat }) };
}

function thinned(line: Line, most: number): Line {
  if (line.lon.length <= most) return line;
  const leastM = (level: number) => (FINEST_STEP_M / 2) * WIDER ** level;
  let [few, many] = [WIDEST, 0];
  while (many < few) {
    const middle = (few + many) >> 1;
    if (spread(line, leastM(middle)).length > most) many = middle + 1;
    else few = middle;
  }
  const kept = spread(line, leastM(few));
  return { lon: kept.map((i) => line.lon[i]!), lat: kept.map((i) => line.lat[i]!) };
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

export function outlineOf(file: Omit<ParsedGpx, 'places'>): GpxOutline {
  const segs = file.segs.map(walked);
  const length = segs.reduce((sum, each) => sum + each.lengthM, 0);
  const stretches = longestOf(segs).map(({ lon, lat, lengthM: metres, leg }): GpxStretch => {
    const share = Math.round((MOST_POINTS * metres) / (length || 1));
    const most = Math.max(FEWEST_POINTS, share + 2);
    return { ...thinned({ lon, lat }, most), lengthM: metres, most, ...leg };
  });
  return {
    name: file.name,
    stretches,
    length,
    probes: probesOf(segs),
    fileGain: fileGainOf(segs),
    notes: segs.some(({ leg }) => leg) ? file.notes : [],
  };
}
