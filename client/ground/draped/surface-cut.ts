// Puts points into a line where the drawn ground would otherwise hide the straight piece between two.
import { chordSimplify } from '../../geo/chord-simplify.ts';
import type { Frame } from '../../geo/frame.ts';
import type { DrapedPolyState } from '../draped-line.ts';
import type { HeightFunction } from '../ground-questions.ts';
import { hasMoved } from './drawn-heights.ts';

/** The ground as drawn, while one cut lasts. */
export interface CutProvider {
  heightAt: HeightFunction;
  /** Metres between two looks at that ground. */
  stepAt?(x: number, z: number): number;
  /** Metres that a line may leave the ground by. */
  tol: number;
  /** Stays equal while neither the tolerance nor the drawn ground changes. */
  epoch: unknown;
}

interface Cut {
  frame: Frame;
  epoch: unknown;
  srcLat: ArrayLike<number>;
  sourceCount: number;
  lon: Float64Array;
  lat: Float64Array;
  x: Float32Array;
  z: Float32Array;
}

/** Known by a line's `lon` list, which belongs to its owner and is not kept alive from here. */
export type CutCache = WeakMap<ArrayLike<number>, Cut>;

export interface CutLine extends DrapedPolyState {
  /** Points as handed in; the owner's lists may have grown since. */
  readonly sourceCount: number;
}

const FIRST_STEP_M = 12;
const MIN_PIECE_M = 8;

// One set for all lines: thousands are cut in a row.
let read = new Float64Array(0);
/** Where each segment's samples end in `samples`. */
let ends = new Uint32Array(0);
const samples: number[] = [];
const chord = { tol: 1, step: FIRST_STEP_M, minPiece: MIN_PIECE_M, maxSamples: 512 };

/** True when the line must be drawn anew. */
export function refine(
  line: CutLine,
  ground: CutProvider,
  heightAt: HeightFunction,
  frame: Frame,
  cuts: CutCache,
): boolean {
  if (line.offsets || line.sourceCount < 2) return false;
  if (adoptCut(line, ground.epoch, heightAt, frame, cuts)) return true;
  const wasCut = line.h.length !== line.sourceCount;
  if (wasCut) placeSource(line, frame);
  const moved = readHeights(line, heightAt);
  sampleSegments(line, ground);
  if (samples.length) {
    insertSamples(line);
    const { lon, lat, x, z, srcLat, sourceCount } = line as CutLine & Cut;
    cuts.set(line.src, { frame, epoch: ground.epoch, srcLat, sourceCount, lon, lat, x, z });
    return true;
  }
  if (moved) {
    for (let i = 0; i < line.h.length; i++) {
      if (Number.isFinite(read[i])) line.h[i] = read[i] as number;
    }
  }
  return moved || wasCut;
}

/** Puts the line back to the points that it was handed in with, their heights unknown. */
export function placeSource(line: CutLine, frame: Frame): void {
  line.lon = line.src;
  line.lat = line.srcLat;
  line.h = new Float32Array(line.sourceCount).fill(Number.NaN);
  placePoints(line, frame);
}

/** New lists, as the old ones may be shared with the cache. */
export function placePoints(line: CutLine, frame: Frame): void {
  const count = line.h.length;
  const x = new Float32Array(count);
  const z = new Float32Array(count);
  for (let i = 0; i < count; i++) {
    [x[i], z[i]] = frame.toWorld(line.lon[i] as number, line.lat[i] as number) as [number, number];
  }
  line.x = x;
  line.z = z;
}

function adoptCut(
  line: CutLine,
  epoch: unknown,
  heightAt: HeightFunction,
  frame: Frame,
  cuts: CutCache,
): boolean {
  const cut = cuts.get(line.src);
  if (!cut || cut.frame !== frame || cut.epoch !== epoch || cut.srcLat !== line.srcLat)
    return false;
  if (cut.sourceCount !== line.sourceCount || cut.x.length < line.h.length) return false;
  const h = cut.x.map((x, i) => heightAt(x, cut.z[i] as number));
  // Elevations from a file belong to the source's points alone.
  if (line.ele && !h.some(Number.isFinite)) return false;
  const { lon, lat, x, z } = cut;
  Object.assign(line, { lon, lat, x, z, h, hd: null });
  return true;
}

function readHeights({ x, z, h }: CutLine, heightAt: HeightFunction): boolean {
  if (!x || !z) return false;
  if (read.length < h.length) {
    read = new Float64Array(h.length + 64);
    ends = new Uint32Array(h.length + 64);
  }
  let moved = false;
  for (let i = 0; i < h.length; i++) {
    const height = heightAt(x[i] as number, z[i] as number);
    read[i] = height;
    if (hasMoved(h[i] as number, height)) moved = true;
  }
  return moved;
}

function sampleSegments({ x, z, h }: CutLine, { heightAt, stepAt, tol }: CutProvider): void {
  samples.length = 0;
  if (!x || !z) return;
  chord.tol = tol > 0 ? tol : 1;
  chord.step = FIRST_STEP_M;
  for (let i = 0; i < h.length - 1; i++) {
    const [ax, az, ha] = [x[i] as number, z[i] as number, read[i] as number];
    const [bx, bz, hb] = [x[i + 1] as number, z[i + 1] as number, read[i + 1] as number];
    const step = stepAt?.(ax, az) ?? Number.NaN;
    if (step > 0 && step < Number.POSITIVE_INFINITY) chord.step = step;
    chord.minPiece = Math.min(MIN_PIECE_M, chord.step);
    if (Number.isFinite(ha) && Number.isFinite(hb)) {
      chordSimplify(ax, az, ha, bx, bz, hb, heightAt, samples, chord);
    }
    ends[i] = samples.length;
  }
}

function insertSamples(line: CutLine): void {
  const { x: oldX, z: oldZ, lon: oldLon, lat: oldLat, h: oldH } = line;
  if (!oldX || !oldZ) return;
  const count = oldH.length + samples.length / 3;
  const [lon, lat] = [new Float64Array(count), new Float64Array(count)];
  const [x, z, h] = [new Float32Array(count), new Float32Array(count), new Float32Array(count)];
  let to = 0;
  let sample = 0;
  for (let i = 0; i < oldH.length; i++) {
    const [x0, z0] = [oldX[i] as number, oldZ[i] as number];
    const [lon0, lat0] = [oldLon[i] as number, oldLat[i] as number];
    x[to] = x0;
    z[to] = z0;
    h[to] = Number.isFinite(read[i]) ? (read[i] as number) : (oldH[i] as number);
    lon[to] = lon0;
    lat[to++] = lat0;
    if (i === oldH.length - 1) break;
    const [dx, dz] = [(oldX[i + 1] as number) - x0, (oldZ[i + 1] as number) - z0];
    for (; sample < (ends[i] as number); sample += 3) {
      x[to] = samples[sample] as number;
      z[to] = samples[sample + 1] as number;
      h[to] = samples[sample + 2] as number;
      const [sx, sz] = [(samples[sample] as number) - x0, (samples[sample + 1] as number) - z0];
      const t = (sx * dx + sz * dz) / (dx * dx + dz * dz);
      lon[to] = lon0 + t * ((oldLon[i + 1] as number) - lon0);
      lat[to++] = lat0 + t * ((oldLat[i + 1] as number) - lat0);
    }
  }
  Object.assign(line, { lon, lat, x, z, h, hd: null });
}
