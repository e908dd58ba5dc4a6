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

interface NewPoints extends CutPoints {
  h: Float32Array;
  /** Room for the heights to draw. */
  hd: Float32Array;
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
  /** The line with its samples, how many of its points are there, and how many of those it starts from. */
  #result: NewPoints | null = null;
  #filled = 0;
  #inserted = 0;
  // One set for all lines: thousands are cut in a row.
  #read = new Float64Array(0);
  /** Where the samples before each point end in their list. */
  #ends = new Uint32Array(0);
  /** One list for so many points: one of a whole line would be copied time and again as it grows. */
  #samples: number[][] = [];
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
    if (this.#samples.some(({ length }) => length > 0)) {
      const result = this.#insert(isLate);
      if (!result) return null;
      this.#end();
      Object.assign(line, result);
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
    this.#looked = this.#filled = this.#inserted = 0;
    this.#moved = false;
    this.#samples = [];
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
    const list = Math.floor(i / UNCHECKED_POINTS);
    this.#samples[list] ??= [];
    const samples = this.#samples[list];
    if (Number.isFinite(ha) && Number.isFinite(hb)) {
      const bx = x[i] as number;
      const bz = z[i] as number;
      chordSimplify(ax, az, ha, bx, bz, hb, ground.heightAt, samples, chord);
    }
    this.#ends[i] = samples.length;
  }

  /** The line with its samples; null when time ran out first. */
  #insert(isLate: () => boolean): NewPoints | null {
    const from = this.#from as CutLine;
    this.#result ??= pointsFor(
      this.#samples.reduce((sum, { length }) => sum + length / 3, from.h.length),
    );
    const { lon, lat, x, z, h } = this.#result;
    while (this.#inserted < from.h.length) {
      const i = this.#inserted++;
      if (i > 0) this.#insertBefore(i, from, this.#result);
      const to = this.#filled++;
      x[to] = from.x?.[i] as number;
      z[to] = from.z?.[i] as number;
      h[to] = Number.isFinite(this.#read[i]) ? (this.#read[i] as number) : (from.h[i] as number);
      lon[to] = from.lon[i] as number;
      lat[to] = from.lat[i] as number;
      if (this.#inserted % UNCHECKED_POINTS === 0 && isLate()) return null;
    }
    return this.#result;
  }

  #insertBefore(i: number, from: CutLine, { lon, lat, x, z, h }: NewPoints): void {
    const samples = this.#samples[Math.floor(i / UNCHECKED_POINTS)] as number[];
    const end = this.#ends[i] as number;
    let sample = i % UNCHECKED_POINTS > 0 ? (this.#ends[i - 1] as number) : 0;
    if (sample === end) return;
    const x0 = from.x?.[i - 1] as number;
    const z0 = from.z?.[i - 1] as number;
    const lon0 = from.lon[i - 1] as number;
    const lat0 = from.lat[i - 1] as number;
    const dx = (from.x?.[i] as number) - x0;
    const dz = (from.z?.[i] as number) - z0;
    const dLon = (from.lon[i] as number) - lon0;
    const dLat = (from.lat[i] as number) - lat0;
    for (; sample < end; sample += 3) {
      const to = this.#filled++;
      const sx = samples[sample] as number;
      const sz = samples[sample + 1] as number;
      const t = ((sx - x0) * dx + (sz - z0) * dz) / (dx * dx + dz * dz);
      x[to] = sx;
      z[to] = sz;
      h[to] = samples[sample + 2] as number;
      lon[to] = lon0 + t * dLon;
      lat[to] = lat0 + t * dLat;
    }
  }
}

/** Views of one buffer: the collector copies whatever is new, for thousands of lines in the middle of a cut. */
function placedLists(count: number, buffer = new ArrayBuffer(16 * count)) {
  return {
    x: new Float32Array(buffer, 0, count),
    z: new Float32Array(buffer, 4 * count, count),
    h: new Float32Array(buffer, 8 * count, count),
    hd: new Float32Array(buffer, 12 * count, count),
  };
}

function pointsFor(count: number): NewPoints {
  const buffer = new ArrayBuffer(32 * count);
  const lon = new Float64Array(buffer, 16 * count, count);
  const lat = new Float64Array(buffer, 24 * count, count);
  return { lon, lat, ...placedLists(count, buffer) };
}

/** Puts the line back to the points that it was handed in with. */
export function placeSource(line: CutLine, frame: Frame): void {
  line.lon = line.src;
  line.lat = line.srcLat;
  placePoints(line, frame, line.sourceCount);
}

/** Its heights are unknown then. New lists, as the old ones may be shared with the cache. */
export function placePoints(line: CutLine, frame: Frame, count = line.h.length): void {
  const lists = placedLists(count);
  for (let i = 0; i < count; i++) {
    [lists.x[i], lists.z[i]] = frame.toWorld(line.lon[i] as number, line.lat[i] as number);
  }
  lists.h.fill(Number.NaN);
  Object.assign(line, lists);
}

function rememberedCut(line: CutLine, epoch: unknown, frame: Frame, cuts: CutCache): Cut | null {
  const cut = cuts.get(line.src);
  if (!cut || cut.frame !== frame || cut.epoch !== epoch || cut.srcLat !== line.srcLat) return null;
  return cut.sourceCount === line.sourceCount && cut.x.length >= line.h.length ? cut : null;
}
