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

interface CutPoints {
  lon: Float64Array;
  lat: Float64Array;
  x: Float32Array;
  z: Float32Array;
}

interface Cut extends CutPoints {
  frame: Frame;
  epoch: unknown;
  srcLat: ArrayLike<number>;
  sourceCount: number;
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

/**
 * Cuts one line after another. A long line takes several slices and stays as it is until the last, so
 * every layer needs a cutter of its own.
 */
export class LineCutter {
  /** The line that was begun. Its heights are another list once it was placed anew. */
  #line: CutLine | null = null;
  #lineHeights: Float32Array | null = null;
  #epoch: unknown;
  /** What the cut starts from: the line itself, the points it was handed in with, or those of an earlier cut. */
  #from: CutLine | null = null;
  #isRemembered = false;
  #looked = 0;
  #moved = false;
  /** The line with its samples, and how much of it is there. */
  #result: (CutPoints & { h: Float32Array }) | null = null;
  #inserted = 0;
  #samplesInserted = 0;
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
      this.#begin(line, ground, frame, rememberedCut(line, epoch, frame, cuts));
    }
    if (!this.#look(ground, heightAt, isLate)) return null;
    // Elevations from a file belong to the source's points alone.
    if (this.#isRemembered && line.ele && !this.#moved) {
      this.#begin(line, ground, frame, null);
      return this.refine(line, ground, heightAt, frame, cuts, isLate);
    }
    if (this.#samples.length) {
      const result = this.#insert(isLate);
      if (!result) return null;
      this.#end();
      Object.assign(line, result, { hd: null });
      const { lon, lat, x, z } = result;
      const { srcLat, sourceCount } = line;
      cuts.set(line.src, { frame, epoch, srcLat, sourceCount, lon, lat, x, z });
      return true;
    }
    const from = this.#from as CutLine;
    this.#end();
    if (this.#moved) {
      for (let i = 0; i < from.h.length; i++) {
        if (Number.isFinite(this.#read[i])) from.h[i] = this.#read[i] as number;
      }
    }
    if (from === line) return this.#moved;
    const { lon, lat, x, z, h } = from;
    Object.assign(line, { lon, lat, x, z, h, hd: null });
    return true;
  }

  #begin(line: CutLine, { epoch, tol }: CutProvider, frame: Frame, cut: Cut | null): void {
    this.#end();
    this.#line = this.#from = line;
    this.#lineHeights = line.h;
    this.#epoch = epoch;
    this.#isRemembered = cut !== null;
    if (cut) {
      const { lon, lat, x, z } = cut;
      this.#from = { ...line, lon, lat, x, z, h: new Float32Array(x.length).fill(Number.NaN) };
    } else if (line.h.length !== line.sourceCount) {
      this.#from = { ...line };
      placeSource(this.#from, frame);
    }
    this.#looked = this.#inserted = this.#samplesInserted = 0;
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

  #end(): void {
    this.#line = this.#lineHeights = this.#from = this.#result = null;
  }

  /** Reads the ground under the points and between them. False when time ran out first. */
  #look(ground: CutProvider, heightAt: HeightFunction, isLate: () => boolean): boolean {
    const { x, z, h } = this.#from as CutLine;
    if (!x || !z) return true;
    const read = this.#read;
    while (this.#looked < h.length) {
      const i = this.#looked++;
      read[i] = heightAt(x[i] as number, z[i] as number);
      if (hasMoved(h[i] as number, read[i] as number)) this.#moved = true;
      if (i > 0 && !this.#isRemembered) this.#sampleBefore(i, x, z, ground);
      if (this.#looked % UNCHECKED_POINTS === 0 && isLate()) return false;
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

  /** The line with its samples; null when time ran out first. */
  #insert(isLate: () => boolean): (CutPoints & { h: Float32Array }) | null {
    const { x: oldX, z: oldZ, lon: oldLon, lat: oldLat, h: oldH } = this.#from as CutLine;
    if (!oldX || !oldZ) return null;
    const [read, ends, samples] = [this.#read, this.#ends, this.#samples];
    this.#result ??= pointsFor(oldH.length + samples.length / 3);
    const { lon, lat, x, z, h } = this.#result;
    let sample = this.#samplesInserted;
    while (this.#inserted < oldH.length) {
      const i = this.#inserted++;
      let to = i + sample / 3;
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
      this.#samplesInserted = sample;
      if (this.#inserted % UNCHECKED_POINTS === 0 && isLate()) return null;
    }
    return this.#result;
  }
}

/** Views of one buffer: the collector would stop a slice for five of every line. */
function pointsFor(count: number): CutPoints & { h: Float32Array } {
  const buffer = new ArrayBuffer(28 * count);
  return {
    lon: new Float64Array(buffer, 0, count),
    lat: new Float64Array(buffer, 8 * count, count),
    x: new Float32Array(buffer, 16 * count, count),
    z: new Float32Array(buffer, 20 * count, count),
    h: new Float32Array(buffer, 24 * count, count),
  };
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

function rememberedCut(line: CutLine, epoch: unknown, frame: Frame, cuts: CutCache): Cut | null {
  const cut = cuts.get(line.src);
  if (!cut || cut.frame !== frame || cut.epoch !== epoch || cut.srcLat !== line.srcLat) return null;
  return cut.sourceCount === line.sourceCount && cut.x.length >= line.h.length ? cut : null;
}
