// The few places of a line at which its snow or its sun is computed, and the still fewer for which weather is read.
import { fnv1a } from '../../core/fnv.ts';
import type { Site } from '../model/fluxes.ts';
import type { LineSegment } from './pieces.ts';

/** A place that may be chosen. */
export interface Candidate {
  /** Metres along the track. */
  readonly s: number;
  readonly ele: number;
  /** Radians; 0 where the terrain tells none. */
  readonly aspect: number;
  readonly slope: number;
}

/** A place where the snow or the sun is computed. */
export interface PisteSample extends Site {
  /** On the figure's axis and along the track, metres. */
  readonly x: number;
  readonly s: number;
  readonly seg: number;
  /** The line is broken between the sample before and this one. */
  readonly breakBefore: boolean;
  /** Whose weather it has. */
  readonly cluster: number;
  /** No terrain is known there. */
  readonly skip?: boolean;
}

export interface WeatherCluster {
  readonly lat: number;
  readonly lon: number;
  readonly ele: number;
  /** How many places share it. */
  readonly n: number;
}

const CHOICE = {
  maxSpacingM: 250,
  minSpacingM: 40,
  dEle: 20,
  dAspectDeg: 35,
  maxN: 48,
};
/** Radians; level ground faces nowhere. */
const LEVEL = 0.087;
/** Each pass that keeps too many is followed by one with wider limits. */
const WIDER = 1.4;
const WIDEST = 200;

const turnBetween = (a: number, b: number): number =>
  Math.abs(Math.atan2(Math.sin(a - b), Math.cos(a - b)));

function differ(a: Candidate, b: Candidate, k: number, limits: typeof CHOICE): boolean {
  if (Math.abs(a.ele - b.ele) >= limits.dEle * k) return true;
  const turn = (limits.dAspectDeg * Math.PI) / 180;
  return a.slope > LEVEL && b.slope > LEVEL && turnBetween(a.aspect, b.aspect) >= turn * k;
}

/** Ascending indices of the places to compute. */
export function selectSamples(
  candidates: readonly Candidate[],
  options: Partial<typeof CHOICE> = {},
): number[] {
  const limits = { ...CHOICE, ...options };
  const { maxN, maxSpacingM, minSpacingM } = limits;
  const last = candidates.length - 1;
  if (last < 1) return candidates.map((_, i) => i);
  let chosen: number[] = [];
  for (let k = 1; k === 1 || (chosen.length > maxN && k < WIDEST * WIDER); k *= WIDER) {
    chosen = [0];
    for (let i = 1; i < last; i++) {
      const [kept, here] = [candidates[chosen.at(-1)!]!, candidates[i]!];
      const gap = here.s - kept.s;
      const isFar = gap >= maxSpacingM * k;
      if (isFar || (gap >= minSpacingM * k && differ(kept, here, k, limits))) chosen.push(i);
    }
    chosen.push(last);
  }
  if (chosen.length <= maxN) return chosen;
  return Array.from({ length: maxN }, (_, i) => Math.round((i * last) / (maxN - 1)));
}

/** The same for the same points in the same order, to about a metre. */
export function geometryKey(segments: readonly LineSegment[]): string {
  const text = segments.map(
    ({ lon, lat }) => `|${lon.map((x, i) => `${x.toFixed(5)},${lat[i]!.toFixed(5)};`).join('')}`,
  );
  const points = segments.reduce((sum, { lon }) => sum + lon.length, 0);
  return `${segments.length}:${points}:${fnv1a(text.join('')).toString(16)}`;
}

/** The same for the same places under the same terrain. */
export function groundKey(samples: readonly PisteSample[]): string {
  const text = samples.map(({ lat, lon, ele, slope, aspect, horizon }) =>
    [lat, lon, ele, slope, aspect, ...Array.from(horizon)]
      .map((value) => Math.round(1e5 * value))
      .join(),
  );
  return `${samples.length}:${fnv1a(text.join(';')).toString(16)}`;
}

type Place = Pick<Site, 'lat' | 'lon' | 'ele'>;

/**
 * Groups places of the same square and height band; too many groups widen both. Weather is asked for in the middle
 * of each, so that finer ground, which moves places by a few metres, still finds the forecast that the device has
 * kept.
 */
export function clusterSamples(
  places: readonly Place[],
  { eleBand = 150, cellDeg = 0.02, maxClusters = 12 } = {},
): { clusters: WeatherCluster[]; of: number[] } {
  let clusters = new Map<string, WeatherCluster>();
  let keys: string[] = [];
  for (let [k, tries] = [1, 0]; tries < 30 && (!tries || clusters.size > maxClusters); tries++) {
    const [cell, band] = [cellDeg * k, eleBand * k];
    clusters = new Map();
    keys = places.map((place) => {
      const row = Math.floor(place.lat / cell);
      const column = Math.floor(place.lon / cell);
      const level = Math.floor(place.ele / band);
      const key = `${row},${column},${level}`;
      const n = (clusters.get(key)?.n ?? 0) + 1;
      const [lat, lon] = [(row + 0.5) * cell, (column + 0.5) * cell];
      clusters.set(key, { lat, lon, ele: (level + 0.5) * band, n });
      return key;
    });
    k *= WIDER;
  }
  const order = [...clusters.keys()];
  return { clusters: [...clusters.values()], of: keys.map((key) => order.indexOf(key)) };
}
