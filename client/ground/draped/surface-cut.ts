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

/** Points between two looks at the clock. */
const UNCHECKED_POINTS = 64;
/** Writing and drawing a line of more points takes a good part of a slice: it gets one to itself. */
export const LONG_LINE = 4096;

/**
 * Cuts one line after another. A long line takes several slices and stays as it is until the last, so
 * every layer needs a cutter of its own.
 */
export class LineCutter {
  /** The line that was begun. Its heights are another list once it was placed anew. */
  #line: CutLine | null = null;
  #lineHeights: Float32Array | null = null;
  #epoch: unknown;
  /** What the cut starts from: the line itself, or the points that it was handed in with. */
  #from: CutLine | null = null;
  #next = 0;
  #moved = false;
  // One set for all lines: thousands are cut in a row.
  #read = new Float64Array(0);
  /** Where the samples before each point end in `#samples`. */
  #ends = new Uint32Array(0);
  readonly #samples: number[] = [];
  readonly #chord = { tol: 1, step: FIRST_STEP_M, minPiece: MIN_PIECE_M, maxSamples: 512 };

  /** True when the line must be drawn anew; null when it needs another slice. */
  refine(
    line: CutLine,
    ground: CutProvider,
    heightAt: HeightFunction,
    frame: Frame,
    cuts: CutCache,
    isLate: () => boolean,
  ): boolean | null {
    if (line.offsets || line.sourceCount < 2) return false;
    const { epoch } = ground;
    if (this.#line !== line || this.#lineHeights !== line.h || this.#epoch !== epoch) {
      if (adoptCut(line, epoch, heightAt, frame, cuts)) return true;
      this.#begin(line, ground, frame);
    }
    const from = this.#from as CutLine;
    if (this.#next < from.h.length) {
      if (!this.#look(from, ground, heightAt, isLate) || from.h.length > LONG_LINE) return null;
    }
    this.#line = this.#lineHeights = this.#from = null;
    if (this.#samples.length) {
      insertSamples(line, from, this.#read, this.#ends, this.#samples);
      const { lon, lat, x, z, srcLat, sourceCount } = line as CutLine & Cut;
      cuts.set(line.src, { frame, epoch, srcLat, sourceCount, lon, lat, x, z });
      return true;
    }
    if (this.#moved) {
      for (let i = 0; i < from.h.length; i++) {
        if (Number.isFinite(this.#read[i])) from.h[i] = this.#read[i] as number;
      }
    }
    if (from === line) return this.#moved;
    const { lon, lat, x, z, h } = from;
    Object.assign(line, { lon, lat, x, z, h });
    return true;
  }

  #begin(line: CutLine, { epoch, tol }: CutProvider, frame: Frame): void {
    this.#line = this.#from = line;
    this.#lineHeights = line.h;
    this.#epoch = epoch;
    if (line.h.length !== line.sourceCount) {
      this.#from = { ...line };
      placeSource(this.#from, frame);
    }
    this.#next = 0;
    this.#moved = false;
    this.#samples.length = 0;
    this.#chord.tol = tol > 0 ? tol : 1;
    this.#chord.step = FIRST_STEP_M;
    const count = this.#from.h.length;
    if (this.#read.length < count) {
      this.#read = new Float64Array(count + 64);
      this.#ends = new Uint32Array(count + 64);
    }
  }

  /** Reads the ground under the points and between them. False when time ran out first. */
  #look(
    { x, z, h }: CutLine,
    ground: CutProvider,
    heightAt: HeightFunction,
    isLate: () => boolean,
  ): boolean {
    if (!x || !z) return true;
    const read = this.#read;
    while (this.#next < h.length) {
      const i = this.#next++;
      read[i] = heightAt(x[i] as number, z[i] as number);
      if (hasMoved(h[i] as number, read[i] as number)) this.#moved = true;
      if (i > 0) this.#sampleBefore(i, x, z, ground);
      if (this.#next % UNCHECKED_POINTS === 0 && this.#next < h.length && isLate()) return false;
    }
    return true;
  }

  #sampleBefore(i: number, x: Float32Array, z: Float32Array, ground: CutProvider): void {
    const chord = this.#chord;
    const ax = x[i - 1] as number;
    const az = z[i - 1] as number;
    const ha = this.#read[i - 1] as number;
    const hb = this.#read[i] as number;
    const step = ground.stepAt?.(ax, az) ?? Number.NaN;
    if (step > 0 && step < Number.POSITIVE_INFINITY) chord.step = step;
    chord.minPiece = Math.min(MIN_PIECE_M, chord.step);
    if (Number.isFinite(ha) && Number.isFinite(hb)) {
      const [bx, bz] = [x[i] as number, z[i] as number];
      chordSimplify(ax, az, ha, bx, bz, hb, ground.heightAt, this.#samples, chord);
    }
    this.#ends[i] = this.#samples.length;
  }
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

function insertSamples(
  line: CutLine,
  { x: oldX, z: oldZ, lon: oldLon, lat: oldLat, h: oldH }: CutLine,
  read: Float64Array,
  ends: Uint32Array,
  samples: readonly number[],
): void {
  if (!oldX || !oldZ) return;
  const count = oldH.length + samples.length / 3;
  // Views of one buffer: the collector would stop a slice for five of every line.
  const buffer = new ArrayBuffer(28 * count);
  const lon = new Float64Array(buffer, 0, count);
  const lat = new Float64Array(buffer, 8 * count, count);
  const x = new Float32Array(buffer, 16 * count, count);
  const z = new Float32Array(buffer, 20 * count, count);
  const h = new Float32Array(buffer, 24 * count, count);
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
    for (; sample < (ends[i + 1] as number); sample += 3) {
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
