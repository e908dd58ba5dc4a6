// What is read of the ground along a line before its snow can be computed.
import { createRests } from '../../core/yield-tick.ts';
import { METRES_PER_DEGREE, metresPerLon } from '../../geo/frame.ts';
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
import { buildTrack, type PisteTrack, type TrackPoint } from './track.ts';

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
/** Computing the snow of these takes millions of steps. */
const MOST_SAMPLES = 40;
/** Unknown places around the line that are remembered. */
const HOLES = 64;

/** A point of the track whose ground is known. */
interface Seen extends Candidate, TrackPoint {
  /** Its place among all points of the track. */
  readonly at: number;
}

const radians = (degrees: number | undefined): number =>
  Number.isFinite(degrees) ? degrees! * RAD : 0;

export interface PlanParts {
  yieldTick(): Promise<unknown>;
  ticksMs(): number;
  readonly mostSamples?: number;
}

/** Gives the page back between slices. */
export async function buildPlan(
  geometry: PisteGeometry,
  ground: Ground,
  { yieldTick, ticksMs, mostSamples = MOST_SAMPLES }: PlanParts,
): Promise<PistePlan> {
  // Whoever asks has work of its own, and so has whoever gets the plan.
  await yieldTick();
  await ground.load?.(geometry.kind === 'piste' ? geometry.pieces : geometry.segments);
  const heightAt = (lon: number, lat: number) => ground.heightAt(lon, lat);
  const { segments, ambiguous } =
    geometry.kind === 'piste'
      ? orderPieces(geometry.pieces, heightAt)
      : { segments: geometry.segments.filter(({ lon }) => lon.length > 1), ambiguous: 0 };
  if (!segments.length) throw new Error('there is no line to read');

  const rests = createRests({ ticksMs }, yieldTick);
  const track = buildTrack(segments, { stepM: STEP_M });
  const seen: Seen[] = [];
  for (const [at, point] of track.pts.entries()) {
    const { lon, lat } = point;
    const ele = heightAt(lon, lat);
    if (!Number.isFinite(ele)) continue;
    const aspect = radians(ground.aspectAt?.(lon, lat));
    const slope = radians(ground.slopeAt?.(lon, lat));
    seen.push({ ...point, at, ele, aspect, slope });
    if (rests.isDue()) await rests.pause();
  }
  if (seen.length < 2) {
    throw new NoTerrain('the terrain under this line is not loaded yet: zoom in and try again');
  }

  const holes: [lon: number, lat: number][] = [];
  const horizonOf = ({ lon, lat, ele }: Seen) => {
    const metresEast = metresPerLon(lat);
    const around = (east: number, north: number) => {
      const at = [lon + east / metresEast, lat + north / METRES_PER_DEGREE] as const;
      const height = heightAt(...at);
      if (!Number.isFinite(height) && holes.length < HOLES) holes.push([...at]);
      return height;
    };
    const { horizonAzimuths, horizonRangeM } = CONFIG.terrain;
    return horizonProfile(around, ele, horizonAzimuths, horizonRangeM);
  };

  await rests.pause();
  const chosen = selectSamples(seen, { maxN: mostSamples });
  await rests.pause();
  // Of all points, not of the chosen ones: however many are chosen, the line asks for the same forecast.
  const { clusters, of } = clusterSamples(seen);
  const missing: { x0: number; x1: number }[] = [];
  const samples: PisteSample[] = [];
  let last = chosen[0]!;
  for (const i of chosen) {
    const [before, place] = [seen[last]!, seen[i]!];
    const { lat, lon, ele, slope, aspect, x, s, seg } = place;
    const isNewSegment = before.seg !== seg;
    const hasHole = !isNewSegment && place.at - before.at > i - last;
    if (hasHole) missing.push({ x0: before.x, x1: x });
    const horizon = horizonOf(place);
    samples.push({
      lat,
      lon,
      ele,
      slope,
      aspect,
      svf: skyViewFactor(horizon),
      horizon,
      x,
      s,
      seg,
      breakBefore: isNewSegment || hasHole,
      cluster: of[i]!,
    });
    last = i;
    if (rests.isDue()) await rests.pause();
  }
  const plan: PistePlan = {
    segments,
    track,
    samples,
    steepest: seen.reduce((most, each) => (each.slope > most.slope ? each : most)),
    missing,
    clusters,
    coverage: seen.length / track.pts.length,
    ambiguous,
    geomKey: geometryKey(segments),
    groundKey: groundKey(samples),
    hasMoreGround: () => ground.hasMore?.() || holes.some((at) => Number.isFinite(heightAt(...at))),
  };
  ground.forget?.();
  await yieldTick();
  return plan;
}
