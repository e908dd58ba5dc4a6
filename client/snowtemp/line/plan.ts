// What is read of the ground along a line before its snow can be computed.
import { createRests } from '../../core/yield-tick.ts';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LineSource } from '../../spot/line-source.ts';
import { CONFIG } from '../model/config.ts';
import { horizonProfile, skyViewFactor } from './horizon.ts';
import { type LineSegment, orderPieces } from './pieces.ts';
import {
  type Candidate,
  clusterSamples,
  geometryKey,
  groundKey,
  type PisteSample,
  selectSamples,
  type WeatherCluster,
} from './samples.ts';
import { buildTrack, type PisteTrack } from './track.ts';

/** A line as the map hands it over; it is never changed. */
export type PisteGeometry =
  | { readonly kind: 'piste'; readonly name?: string; readonly pieces: readonly LineSegment[] }
  | { readonly kind: 'route'; readonly name?: string; readonly segments: readonly LineSegment[] };

export interface PistePlan {
  readonly segments: readonly LineSegment[];
  readonly track: PisteTrack;
  readonly samples: readonly PisteSample[];
  /** Of all of the track: it may lie between two samples. */
  readonly steepest: Pick<Candidate, 's' | 'slope'>;
  /** Stretches of the axis without known ground. */
  readonly missing: readonly { readonly x0: number; readonly x1: number }[];
  readonly clusters: readonly WeatherCluster[];
  /** Share of the track whose ground is known. */
  readonly coverage: number;
  /** Joins of a run's pieces that are not sure. */
  readonly ambiguous: number;
  readonly geomKey: string;
  readonly groundKey: string;
  /** Some of the ground around is known by now that was not when the horizons were read. */
  hasMoreGround(): boolean;
}

/** Ground that is still loading. */
export class NoTerrain extends Error {}

export interface Ground
  extends Pick<LineSource, 'heightAt'>,
    Partial<Pick<LineSource, 'aspectAt' | 'slopeAt'>> {
  /** Before the first question about a line; ground that takes long is not waited for. */
  load?(segments: readonly LineSegment[]): Promise<void>;
  /** Some that was not waited for is there. */
  hasMore?(): boolean;
  /** After the last question. */
  forget?(): void;
}

const RAD = Math.PI / 180;
const STEP_M = 25;
const MOST_SAMPLES = 40;
const FEWEST_POINTS_A_HORIZON = 4;
const HORIZONS = 150;
/** Unknown places around the line that are remembered. */
const HOLES = 64;

interface Seen extends Candidate {
  /** Its point of the track. */
  readonly i: number;
}

const radians = (degrees: number | undefined): number =>
  Number.isFinite(degrees) ? degrees! * RAD : 0;

/** Gives the page back between slices. */
export async function buildPlan(
  geometry: PisteGeometry,
  ground: Ground,
  parts: { yieldTick(): Promise<unknown>; ticksMs(): number },
): Promise<PistePlan> {
  // Whoever asks has work of its own, and so has whoever gets the plan.
  await parts.yieldTick();
  await ground.load?.(geometry.kind === 'piste' ? geometry.pieces : geometry.segments);
  const heightAt = (lon: number, lat: number) => ground.heightAt(lon, lat);
  const { segments, ambiguous } =
    geometry.kind === 'piste'
      ? orderPieces(geometry.pieces, heightAt)
      : { segments: geometry.segments.filter(({ lon }) => lon.length > 1), ambiguous: 0 };
  if (!segments.length) throw new Error('there is no line to read');

  const track = buildTrack(segments, { stepM: STEP_M });
  const { pts } = track;
  const every = Math.max(FEWEST_POINTS_A_HORIZON, Math.ceil(pts.length / HORIZONS));
  const holes: [lon: number, lat: number][] = [];
  const seen: Seen[] = [];
  let hz: Float32Array | null = null;
  let svf = 1;
  const rests = createRests(parts, parts.yieldTick);
  for (const [i, { lon, lat, s }] of pts.entries()) {
    const ele = heightAt(lon, lat);
    if (!Number.isFinite(ele)) continue;
    if (!hz || i % every === 0 || i === pts.length - 1) {
      const metresEast = METRES_PER_DEGREE * Math.cos(lat * RAD);
      const around = (east: number, north: number) => {
        const at = [lon + east / metresEast, lat + north / METRES_PER_DEGREE] as const;
        const height = heightAt(...at);
        if (!Number.isFinite(height) && holes.length < HOLES) holes.push([...at]);
        return height;
      };
      const { horizonAzimuths, horizonRangeM } = CONFIG.terrain;
      hz = horizonProfile(around, ele, horizonAzimuths, horizonRangeM);
      svf = skyViewFactor(hz);
      if (rests.isDue()) await rests.pause();
    }
    const aspect = radians(ground.aspectAt?.(lon, lat));
    const slope = radians(ground.slopeAt?.(lon, lat));
    seen.push({ i, s, ele, aspect, slope, svf, hz });
  }
  if (seen.length < 2) {
    throw new NoTerrain('the terrain under this line is not loaded yet: zoom in and try again');
  }

  await parts.yieldTick();
  const chosen = selectSamples(seen, { maxN: MOST_SAMPLES }).map((at) => seen[at]!);
  const places = chosen.map(({ i, ele }) => ({ ...pts[i]!, ele }));
  const { clusters, of } = clusterSamples(places);
  const known = new Set(seen.map(({ i }) => i));
  const missing: { x0: number; x1: number }[] = [];
  const samples = chosen.map((candidate, n): PisteSample => {
    const { lon, lat, x, s, seg } = pts[candidate.i]!;
    const before = chosen[n - 1];
    const isNewSegment = before !== undefined && pts[before.i]!.seg !== seg;
    let hasHole = false;
    if (before && !isNewSegment) {
      for (let i = before.i + 1; i < candidate.i; i++) hasHole ||= !known.has(i);
    }
    if (hasHole) missing.push({ x0: pts[before!.i]!.x, x1: x });
    const { ele, slope, aspect, svf: sky, hz: horizon } = candidate;
    return {
      lat,
      lon,
      ele,
      slope,
      aspect,
      svf: sky,
      horizon: horizon!,
      x,
      s,
      seg,
      breakBefore: isNewSegment || hasHole,
      cluster: of[n]!,
    };
  });
  const plan: PistePlan = {
    segments,
    track,
    samples,
    steepest: seen.reduce((most, each) => (each.slope > most.slope ? each : most)),
    missing,
    clusters,
    coverage: seen.length / pts.length,
    ambiguous,
    geomKey: geometryKey(segments),
    groundKey: groundKey(samples),
    hasMoreGround: () => ground.hasMore?.() || holes.some((at) => Number.isFinite(heightAt(...at))),
  };
  ground.forget?.();
  await parts.yieldTick();
  return plan;
}
