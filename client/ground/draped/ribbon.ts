// The strips of many lines in one geometry, which the rim and the band of the lines share. Lines that got
// new points are written behind the others, so that a change costs what changed, not all there is.
import {
  BufferAttribute,
  BufferGeometry,
  InterleavedBuffer,
  InterleavedBufferAttribute,
  type Mesh,
  Sphere,
  type TypedArray,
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
interface Strip {
  /** Its first vertex. */
  first: number;
  /** 0 until it has a place. */
  vertices: number;
  /** Where its triangles start in the index. */
  index: number;
}

/** Written between two looks at the clock. */
const UNCHECKED_VERTICES = 2048;

const verticesOf = ({ h }: DrapedPolyState) => 2 * (h.length + 2);

export class Ribbon {
  readonly #meshes: readonly Mesh[];
  /** The colour of lines without their own; null draws the glow, plain and in the material's colour. */
  readonly #color: number | null;
  #strips = new Map<DrapedPolyState, Strip>();
  #numbers = new Float32Array(0);
  /** Lines that await writing, the last one first, and how many vertices of that one are written. */
  #unwritten: DrapedPolyState[] = [];
  #written = 0;
  #isWriting = false;
  /** How much of the index holds. */
  #indexed = 0;
  #geometry = new BufferGeometry();
  #room = 0;
  #used = 0;

  constructor(meshes: readonly Mesh[], color: number | null) {
    this.#meshes = meshes;
    this.#color = color;
    this.clear();
  }

  get isEmpty(): boolean {
    return this.#strips.size === 0;
  }

  has(line: DrapedPolyState): boolean {
    return this.#strips.has(line);
  }

  /** What it draws, later lines over earlier. `change` has to follow, with all that are new here. */
  set(lines: readonly DrapedPolyState[]): void {
    this.write();
    const old = this.#strips;
    this.#strips = new Map();
    for (const line of lines) {
      this.#strips.set(line, old.get(line) ?? { first: 0, vertices: 0, index: 0 });
    }
    this.#indexed = 0;
  }

  clear(): void {
    this.#strips.clear();
    this.#allocate(0);
    this.#writeIndex();
  }

  /**
   * Writes lines anew. `ahead` tells how many times as many may still change. Once `isLate`, the rest is left
   * to `write`.
   */
  change(lines: readonly DrapedPolyState[], ahead = 0, isLate?: () => boolean): void {
    this.write();
    let added = 0;
    for (const line of lines) {
      const vertices = verticesOf(line);
      if (this.#strips.get(line)?.vertices !== vertices) added += vertices;
    }
    const isFull = this.#used + added > this.#room;
    if (isFull) this.#makeRoom(added * ahead);
    for (const line of isFull ? this.#strips.keys() : lines) {
      const strip = this.#strips.get(line) as Strip;
      const vertices = verticesOf(line);
      if (strip.vertices !== vertices) {
        strip.first = this.#used;
        strip.vertices = vertices;
        this.#used += vertices;
        this.#indexed = Math.min(this.#indexed, strip.index);
      }
      this.#unwritten.push(line);
    }
    this.#unwritten.reverse();
    this.#isWriting = true;
    this.write(isLate);
  }

  get isWriting(): boolean {
    return this.#isWriting;
  }

  /** Goes on until `isLate`. What was drawn before stays until all is written. */
  write(isLate?: () => boolean): void {
    if (!this.#isWriting) return;
    for (let line = this.#unwritten.at(-1); line; line = this.#unwritten.at(-1)) {
      const { first, vertices } = this.#strips.get(line) as Strip;
      const from = this.#written;
      const to = Math.min(from + UNCHECKED_VERTICES, vertices);
      this.#write(line, first, from, to);
      this.#upload(first + from, first + to);
      this.#written = to < vertices ? to : 0;
      if (to === vertices) this.#unwritten.pop();
      if (this.#unwritten.length && isLate?.()) return;
    }
    this.#isWriting = !this.#writeIndex(isLate);
  }

  /** New heights for lines whose points are the same. */
  patch(lines: Iterable<DrapedPolyState>): void {
    this.write();
    let from = Number.POSITIVE_INFINITY;
    let to = 0;
    for (const line of lines) {
      const strip = this.#strips.get(line);
      if (!strip || !line.hd) continue;
      this.#writeHeights(line.hd, strip);
      from = Math.min(from, strip.first);
      to = Math.max(to, strip.first + strip.vertices);
    }
    if (to > 0) this.#upload(from, to);
  }

  dispose(): void {
    for (const { geometry } of this.#meshes) geometry.dispose();
  }

  /** In a new geometry, which leaves out what replaced strips have left behind and needs every line anew. */
  #makeRoom(ahead: number): void {
    let live = 0;
    for (const [line, strip] of this.#strips) {
      live += verticesOf(line);
      strip.vertices = 0;
    }
    this.#allocate(SPARE * Math.min(live + ahead, MOST_SPARE * live));
  }

  #allocate(vertices: number): void {
    this.#room = Math.ceil(vertices);
    this.#used = this.#indexed = this.#written = 0;
    this.#unwritten = [];
    this.#isWriting = false;
    this.#numbers = new Float32Array(this.#room * STRIDE);
    this.#geometry = new BufferGeometry();
    const buffer = new InterleavedBuffer(this.#numbers, STRIDE);
    for (const [name, [offset, size]] of Object.entries(ATTRIBUTES)) {
      this.#geometry.setAttribute(name, new InterleavedBufferAttribute(buffer, size, offset));
    }
    // The renderer only sorts by it, and would go through every vertex to find it.
    this.#geometry.boundingSphere = new Sphere();
    this.#geometry.setIndex(new BufferAttribute(new Uint32Array(3 * this.#room), 1));
  }

  #write(line: DrapedPolyState, first: number, from: number, to: number): void {
    const { x, z, hd, offsets, wmul, dash, halo, chord } = line;
    if (!x || !z || !hd) return;
    const numbers = this.#numbers;
    const isGlow = this.#color === null;
    const color = isGlow ? 0 : (line.color ?? (this.#color as number));
    const pattern = isGlow ? (chord ? 7 : 0) : dash;
    let at = (first + from) * STRIDE;
    let alongM = from > 0 ? (numbers[at - STRIDE + 10] as number) : 0;
    for (let place = from / 2; place < to / 2; place++) {
      const i = Math.min(Math.max(0, place - 1), x.length - 1);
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

  #writeHeights(heights: Float32Array, { first, vertices }: Strip): void {
    let at = first * STRIDE;
    for (let place = 0; place < vertices / 2; place++) {
      const i = Math.min(Math.max(0, place - 1), heights.length - 1);
      for (let side = -1; side < 2; side += 2, at += STRIDE) {
        this.#numbers[at + 1] = heights[i] as number;
        this.#numbers[at + 13] = heights[0] as number;
      }
    }
  }

  /** False when time ran out first. */
  #writeIndex(isLate?: () => boolean): boolean {
    const attribute = this.#geometry.index as BufferAttribute;
    const index = attribute.array;
    const from = this.#indexed;
    const isShown = this.#isShown;
    let at = 0;
    for (const strip of this.#strips.values()) {
      strip.index = at;
      const end = at + 3 * Math.max(0, strip.vertices - 6);
      if (at >= this.#indexed) {
        // What is drawn may be uploaded between two slices: never leave that half written.
        if (!isShown && at > from && isLate?.()) return false;
        writeTriangles(index, at, end, strip.first);
        this.#indexed = end;
      }
      at = end;
    }
    this.#geometry.setDrawRange(0, at);
    if (!isShown) {
      for (const mesh of this.#meshes) {
        mesh.geometry.dispose();
        mesh.geometry = this.#geometry;
      }
    } else if (at > from) {
      attribute.addUpdateRange(from, at - from);
      attribute.needsUpdate = true;
    }
    return true;
  }

  get #isShown(): boolean {
    return this.#meshes[0]?.geometry === this.#geometry;
  }

  #upload(fromVertex: number, toVertex: number): void {
    if (!this.#isShown) return;
    const { data } = this.#geometry.getAttribute('position') as InterleavedBufferAttribute;
    data.addUpdateRange(fromVertex * STRIDE, (toVertex - fromVertex) * STRIDE);
    data.needsUpdate = true;
  }
}

function writeTriangles(index: TypedArray, from: number, to: number, firstVertex: number): void {
  for (let at = from, q = firstVertex; at < to; q += 2) {
    index[at++] = q;
    index[at++] = q + 1;
    index[at++] = q + 2;
    index[at++] = q + 1;
    index[at++] = q + 3;
    index[at++] = q + 2;
  }
}
