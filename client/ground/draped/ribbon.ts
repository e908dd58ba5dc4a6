// The strips of many lines in one geometry, which the rim and the band of the lines share. Lines that got
// new points are written behind the others, so that a change costs what changed, not all there is.
import {
  BufferAttribute,
  BufferGeometry,
  InterleavedBuffer,
  InterleavedBufferAttribute,
  type Mesh,
  Sphere,
} from 'three';
import type { DrapedPolyState } from '../draped-line.ts';
import { stepM } from './drawn-heights.ts';

/**
 * Numbers a vertex: x, height, z, edge, shift, colour; width factor, pattern, metres along, halo; and x,
 * height, z of the line's first point.
 */
const STRIDE = 15;
/**
 * Where each attribute starts, and its size. Every point has two vertices, and every strip its first and
 * last point twice, so that a point's neighbours are read from the same numbers, one point off.
 */
const POINT = 2 * STRIDE;
const ATTRIBUTES = {
  pPrev: [0, 3],
  position: [POINT, 3],
  side: [POINT + 3, 1],
  poff: [POINT + 4, 1],
  pcol: [POINT + 5, 3],
  aux: [POINT + 8, 4],
  pStart: [POINT + 12, 3],
  pNext: [2 * POINT, 3],
} as const;
/** Room for the points that the surface cut puts in. */
const SPARE = 1.25;
const MOST_SPARE = 4;
/**
 * `ahead` of a first build: the surface cut about doubles the points of most lines, and what it replaces
 * stays where it is. Moving all lines in the middle of it would hold up a frame.
 */
const CUT_AHEAD = 1.8;

interface Strip {
  /** Its first vertex. */
  first: number;
  points: number;
}

/** Points written between two looks at the clock. */
const UNCHECKED_POINTS = 1024;

const verticesOf = (points: number) => 2 * (points + 2);

export class Ribbon {
  readonly #meshes: readonly Mesh[];
  /** The colour of lines without their own; null draws the glow, plain and in the material's colour. */
  readonly #color: number | null;
  #strips = new Map<DrapedPolyState, Strip>();
  #numbers = new Float32Array(0);
  /** Lines that await writing, the last one first, and how many points of that one are written. */
  #unwritten: DrapedPolyState[] = [];
  #written = 0;
  #geometry = new BufferGeometry();
  #room = 0;
  #used = 0;
  /** Vertices written by the last change, and how many times as many may follow. */
  #added = 0;
  #ahead = 0;

  constructor(meshes: readonly Mesh[], color: number | null) {
    this.#meshes = meshes;
    this.#color = color;
    this.#allocate(0);
  }

  get isEmpty(): boolean {
    return this.#strips.size === 0;
  }

  /**
   * Draws these lines, later ones over earlier. Without `changed` every line is written anew. `ahead` tells
   * how many times as many lines as changed now may still change. Once `isLate`, the rest is left to `write`.
   */
  set(
    lines: readonly DrapedPolyState[],
    changed?: ReadonlySet<DrapedPolyState>,
    ahead = changed ? 0 : CUT_AHEAD,
    isLate?: () => boolean,
  ): void {
    if (changed) {
      if (this.isWriting) this.write();
    } else {
      this.#strips.clear();
      this.#unwritten = [];
      this.#written = 0;
    }
    let added = 0;
    for (const line of lines) {
      const points = line.h.length;
      if (this.#strips.get(line)?.points !== points) added += verticesOf(points);
    }
    this.#added = added;
    this.#ahead = ahead;
    const isMoving = !changed || this.#used + added > this.#room;
    if (isMoving) this.#makeRoom();
    const strips = new Map<DrapedPolyState, Strip>();
    for (const line of lines) {
      let strip = this.#strips.get(line);
      const points = line.h.length;
      if (strip?.points !== points) {
        strip = { first: this.#used, points };
        this.#used += verticesOf(points);
      } else if (!changed?.has(line)) {
        strips.set(line, strip);
        continue;
      }
      strips.set(line, strip);
      this.#unwritten.push(line);
    }
    this.#strips = strips;
    this.#unwritten.reverse();
    this.write(isLate, !isMoving);
  }

  get isWriting(): boolean {
    return this.#unwritten.length > 0;
  }

  /** Goes on until `isLate`. What was drawn before stays until all is written. */
  write(isLate?: () => boolean, isUploaded = true): void {
    for (let line = this.#unwritten.at(-1); line; line = this.#unwritten.at(-1)) {
      const strip = this.#strips.get(line) as Strip;
      const from = this.#written;
      const to = Math.min(from + UNCHECKED_POINTS, strip.points + 2);
      this.#write(line, strip, from, to);
      if (isUploaded) this.#upload(strip.first + 2 * from, strip.first + 2 * to);
      const isWhole = to === strip.points + 2;
      this.#written = isWhole ? 0 : to;
      if (isWhole) this.#unwritten.pop();
      if (this.isWriting && isLate?.()) return;
    }
    this.#writeIndex();
  }

  /** Moving takes as long as a slice of the surface cut: it comes before one that would run out of room. */
  prepare(): void {
    if (this.#ahead === 0 || this.#used + 1.5 * this.#added <= this.#room) return;
    this.#makeRoom();
    this.#writeIndex();
  }

  /** New heights for lines whose points are the same. */
  patch(lines: Iterable<DrapedPolyState>): void {
    let from = Number.POSITIVE_INFINITY;
    let to = 0;
    for (const line of lines) {
      const strip = this.#strips.get(line);
      if (!strip || !line.hd) continue;
      this.#writeHeights(line.hd, strip);
      from = Math.min(from, strip.first);
      to = Math.max(to, strip.first + verticesOf(strip.points));
    }
    if (to > 0) this.#upload(from, to);
  }

  dispose(): void {
    this.#geometry.dispose();
  }

  /** Leaves out what replaced strips have left behind. */
  #makeRoom(): void {
    const numbers = this.#numbers;
    let live = this.#added;
    for (const { points } of this.#strips.values()) live += verticesOf(points);
    this.#allocate(SPARE * Math.min(live + this.#added * this.#ahead, MOST_SPARE * live));
    for (const strip of this.#strips.values()) {
      const from = strip.first * STRIDE;
      const vertices = verticesOf(strip.points);
      this.#numbers.set(numbers.subarray(from, from + vertices * STRIDE), this.#used * STRIDE);
      strip.first = this.#used;
      this.#used += vertices;
    }
  }

  #allocate(vertices: number): void {
    this.#room = Math.ceil(vertices);
    this.#used = 0;
    this.#numbers = new Float32Array(this.#room * STRIDE);
    this.#geometry.dispose();
    this.#geometry = new BufferGeometry();
    const buffer = new InterleavedBuffer(this.#numbers, STRIDE);
    for (const [name, [offset, size]] of Object.entries(ATTRIBUTES)) {
      this.#geometry.setAttribute(name, new InterleavedBufferAttribute(buffer, size, offset));
    }
    // The renderer only sorts by it, and would go through every vertex to find it.
    this.#geometry.boundingSphere = new Sphere();
    this.#geometry.setIndex(new BufferAttribute(new Uint32Array(3 * this.#room), 1));
    for (const mesh of this.#meshes) mesh.geometry = this.#geometry;
  }

  #write(line: DrapedPolyState, { first, points }: Strip, from: number, to: number): void {
    const { x, z, hd, offsets, wmul, dash, halo, chord } = line;
    if (!x || !z || !hd) return;
    const numbers = this.#numbers;
    const isGlow = this.#color === null;
    const color = isGlow ? 0 : (line.color ?? (this.#color as number));
    const pattern = isGlow ? (chord ? 7 : 0) : dash;
    let at = (first + 2 * from) * STRIDE;
    let alongM = from > 0 ? (numbers[at - STRIDE + 10] as number) : 0;
    for (let place = from; place < to; place++) {
      const i = Math.min(Math.max(0, place - 1), points - 1);
      if (!isGlow && place === i + 1) alongM += stepM(x, z, i);
      for (let side = -1; side < 2; side += 2, at += STRIDE) {
        numbers[at] = x[i] as number;
        numbers[at + 1] = hd[i] as number;
        numbers[at + 2] = z[i] as number;
        numbers[at + 3] = side;
        numbers[at + 4] = offsets?.[i] ?? 0;
        numbers[at + 5] = (color >> 16) / 255;
        numbers[at + 6] = ((color >> 8) & 255) / 255;
        numbers[at + 7] = (color & 255) / 255;
        numbers[at + 8] = isGlow ? 1 : wmul;
        numbers[at + 9] = pattern;
        numbers[at + 10] = alongM;
        numbers[at + 11] = isGlow ? 0 : halo;
        numbers[at + 12] = x[0] as number;
        numbers[at + 13] = hd[0] as number;
        numbers[at + 14] = z[0] as number;
      }
    }
  }

  #writeHeights(heights: Float32Array, { first, points }: Strip): void {
    let at = first * STRIDE;
    for (let place = 0; place < points + 2; place++) {
      const i = Math.min(Math.max(0, place - 1), points - 1);
      for (let side = -1; side < 2; side += 2, at += STRIDE) {
        this.#numbers[at + 1] = heights[i] as number;
        this.#numbers[at + 13] = heights[0] as number;
      }
    }
  }

  #writeIndex(): void {
    const attribute = this.#geometry.index as BufferAttribute;
    const index = attribute.array;
    let at = 0;
    for (const { first, points } of this.#strips.values()) {
      for (let q = first; q < first + 2 * (points - 1); q += 2) {
        index[at++] = q;
        index[at++] = q + 1;
        index[at++] = q + 2;
        index[at++] = q + 1;
        index[at++] = q + 3;
        index[at++] = q + 2;
      }
    }
    this.#geometry.setDrawRange(0, at);
    attribute.addUpdateRange(0, at);
    attribute.needsUpdate = true;
  }

  #upload(fromVertex: number, toVertex: number): void {
    const { data } = this.#geometry.getAttribute('position') as InterleavedBufferAttribute;
    data.addUpdateRange(fromVertex * STRIDE, (toVertex - fromVertex) * STRIDE);
    data.needsUpdate = true;
  }
}
