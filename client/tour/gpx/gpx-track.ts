// A loaded file as a track: what of it is drawn, and how long it is.
import { finestResAmong, lineStepFromRes } from '../../ground/readouts/line-of-sight.ts';
import type { GpxSegment, ParsedGpx } from '../../route/document/parse-gpx.ts';
import { type DenseLine, densify } from '../../route/line/densify.ts';
import { lengthM } from '../../route/line/distance.ts';
import { gainLoss } from '../../route/line/profile-stats.ts';
import type { MapGround } from './gpx-host.ts';

/** Points of the drawn line over all segments, and at least of each. */
const MOST_POINTS = 5000;
const FEWEST_POINTS = 60;
const PROBES = 60;
/** Metres of height that a recording trembles by. */
const NOISE_M = 3;
/** Share of points with a height from which the file's own gain is told. */
const ENOUGH_HEIGHTS = 0.8;

export interface GpxTrack extends ParsedGpx {
  readonly dense: readonly DenseLine[];
  /** Metres between its points. */
  readonly step: number;
  readonly lens: readonly number[];
  readonly length: number;
  /** By the file's own heights; null when it has too few. */
  readonly fileGain: { readonly up: number; readonly down: number } | null;
}

/** Some dozens of places, evenly over all points. */
export function probesOf(segs: readonly GpxSegment[]): [lon: number, lat: number][] {
  const total = segs.reduce((sum, { lon }) => sum + lon.length, 0);
  const every = Math.max(1, Math.floor(total / PROBES));
  const probes: [number, number][] = [];
  let at = 0;
  for (const { lon, lat } of segs) {
    for (let i = 0; i < lon.length; i++, at++) {
      if (at % every === 0) probes.push([lon[i]!, lat[i]!]);
    }
  }
  return probes;
}

export interface GeoExtent {
  readonly west: number;
  readonly south: number;
  readonly east: number;
  readonly north: number;
}

export function extentOf(segs: readonly GpxSegment[]): GeoExtent {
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

/** As fine as the ground that has loaded under it. */
export function trackStep(segs: readonly GpxSegment[], { ts, frame }: MapGround): number {
  if (!ts || !frame) return lineStepFromRes(Number.NaN);
  const places = probesOf(segs).map((at) => frame.toWorld(...at));
  return lineStepFromRes(finestResAmong(ts, places));
}

function fileGain(segs: readonly GpxSegment[]): GpxTrack['fileGain'] {
  const gains = segs.map(({ ele }) => gainLoss(ele, NOISE_M));
  const [all, known] = segs.reduce(
    ([sum, withHeight], { ele }) => [
      sum + ele.length,
      withHeight + ele.filter(Number.isFinite).length,
    ],
    [0, 0],
  );
  if (!all || known / all < ENOUGH_HEIGHTS) return null;
  return {
    up: gains.reduce((sum, { up }) => sum + up, 0),
    down: gains.reduce((sum, { down }) => sum + down, 0),
  };
}

export const densified = (
  { segs, lens, length }: Pick<GpxTrack, 'segs' | 'lens' | 'length'>,
  step: number,
): DenseLine[] =>
  segs.map(({ lon, lat }, i) => {
    const share = Math.round((MOST_POINTS * lens[i]!) / (length || 1));
    return densify(lon, lat, step, Math.max(FEWEST_POINTS, share + 2));
  });

export function makeTrack(parsed: ParsedGpx, step: number): GpxTrack {
  const lens = parsed.segs.map(lengthM);
  const length = lens.reduce((sum, each) => sum + each, 0);
  const measured = { ...parsed, lens, length };
  return {
    ...measured,
    step,
    dense: densified(measured, step),
    fileGain: fileGain(parsed.segs),
  };
}
