// The strips of many lines in one geometry, which the rim and the band of the lines share. Lines that got
// new points are written behind the others, so that a change costs what changed, not all there is.
import { BufferAttribute, BufferGeometry, type Mesh } from 'three';
import type { DrapedPolyState } from '../draped-line.ts';
import { stepM } from './drawn-heights.ts';

/** Numbers a vertex. `aux` is the width factor, the pattern, metres along the line, and the halo. */
const SIZES = { position: 3, pPrev: 3, pNext: 3, side: 1, poff: 1, pcol: 3, aux: 4 };
type Name = keyof typeof SIZES;
const NAMES = Object.keys(SIZES) as Name[];
/** Room for the points that the surface cut puts in. */
const SPARE = 1.5;

interface Strip {
  /** Its first vertex; every point has two. */
  first: number;
  points: number;
}

export class Ribbon {
  readonly #meshes: readonly Mesh[];
  /** The colour of lines without their own; null draws the glow, plain and in the material's colour. */
  readonly #color: number | null;
  #strips = new Map<DrapedPolyState, Strip>();
  #arrays = arraysFor(0);
  #index = new Uint32Array(0);
  #geometry = new BufferGeometry();
  #room = 0;
  #used = 0;

  constructor(meshes: readonly Mesh[], color: number | null) {
    this.#meshes = meshes;
    this.#color = color;
    this.#allocate(0);
  }

  get isEmpty(): boolean {
    return this.#strips.size === 0;
  }

  /** Draws these lines, later ones over earlier. Without `changed` every line is written anew. */
  set(lines: readonly DrapedPolyState[], changed?: ReadonlySet<DrapedPolyState>): void {
    const placeOf = (line: DrapedPolyState) => {
      const strip = this.#strips.get(line);
      return strip?.points === line.h.length ? strip : undefined;
    };
    let added = 0;
    let total = 0;
    for (const line of lines) {
      total += 2 * line.h.length;
      if (!placeOf(line)) added += 2 * line.h.length;
    }
    const isFull = this.#used + added > this.#room;
    // Copying is quicker than writing anew, until most of it is left over from replaced strips.
    const isFresh = !changed || (isFull && this.#used > 2 * total);
    if (isFresh) this.#allocate(total);
    else if (isFull) this.#grow(this.#used + added);
    const strips = new Map<DrapedPolyState, Strip>();
    for (const line of lines) {
      const old = isFresh ? undefined : placeOf(line);
      const strip = old ?? { first: this.#used, points: line.h.length };
      strips.set(line, strip);
      if (!old) this.#used += 2 * strip.points;
      else if (!changed?.has(line)) continue;
      this.#write(line, strip);
      if (!isFresh) this.#upload(NAMES, strip.first, strip.first + 2 * strip.points);
    }
    this.#strips = strips;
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
      to = Math.max(to, strip.first + 2 * strip.points);
    }
    if (to > 0) this.#upload(['position', 'pPrev', 'pNext'], from, to);
  }

  dispose(): void {
    this.#geometry.dispose();
  }

  #allocate(vertices: number): void {
    this.#room = Math.ceil(vertices * SPARE);
    this.#used = 0;
    this.#arrays = arraysFor(this.#room);
    this.#index = new Uint32Array(3 * this.#room);
    this.#geometry.dispose();
    this.#geometry = new BufferGeometry();
    for (const name of NAMES) {
      this.#geometry.setAttribute(name, new BufferAttribute(this.#arrays[name], SIZES[name]));
    }
    this.#geometry.setIndex(new BufferAttribute(this.#index, 1));
    for (const mesh of this.#meshes) mesh.geometry = this.#geometry;
  }

  #grow(vertices: number): void {
    const [arrays, used] = [this.#arrays, this.#used];
    this.#allocate(vertices);
    for (const name of NAMES) {
      this.#arrays[name].set(arrays[name].subarray(0, used * SIZES[name]));
    }
    this.#used = used;
  }

  #write(line: DrapedPolyState, strip: Strip): void {
    const { x, z, hd, offsets, wmul, dash, halo, chord } = line;
    if (!x || !z || !hd) return;
    const { position, pPrev, pNext, side, poff, pcol, aux } = this.#arrays;
    const isGlow = this.#color === null;
    const color = isGlow ? 0 : (line.color ?? (this.#color as number));
    const pattern = isGlow ? (chord ? 7 : 0) : dash;
    let alongM = 0;
    for (let i = 0; i < strip.points; i++) {
      const before = Math.max(0, i - 1);
      const after = Math.min(strip.points - 1, i + 1);
      if (!isGlow) alongM += stepM(x, z, i);
      for (let edge = 0; edge < 2; edge++) {
        const v = strip.first + 2 * i + edge;
        position[3 * v] = x[i] as number;
        position[3 * v + 2] = z[i] as number;
        pPrev[3 * v] = x[before] as number;
        pPrev[3 * v + 2] = z[before] as number;
        pNext[3 * v] = x[after] as number;
        pNext[3 * v + 2] = z[after] as number;
        side[v] = 2 * edge - 1;
        poff[v] = offsets?.[i] ?? 0;
        pcol[3 * v] = (color >> 16) / 255;
        pcol[3 * v + 1] = ((color >> 8) & 255) / 255;
        pcol[3 * v + 2] = (color & 255) / 255;
        aux[4 * v] = isGlow ? 1 : wmul;
        aux[4 * v + 1] = pattern;
        aux[4 * v + 2] = alongM;
        aux[4 * v + 3] = isGlow ? 0 : halo;
      }
    }
    this.#writeHeights(hd, strip);
  }

  #writeHeights(heights: Float32Array, { first, points }: Strip): void {
    const { position, pPrev, pNext } = this.#arrays;
    for (let i = 0; i < points; i++) {
      const here = heights[i] as number;
      const before = heights[Math.max(0, i - 1)] as number;
      const after = heights[Math.min(points - 1, i + 1)] as number;
      for (let y = 3 * (first + 2 * i) + 1, edge = 0; edge < 2; edge++, y += 3) {
        position[y] = here;
        pPrev[y] = before;
        pNext[y] = after;
      }
    }
  }

  #writeIndex(): void {
    const index = this.#index;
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
    const attribute = this.#geometry.index as BufferAttribute;
    attribute.addUpdateRange(0, at);
    attribute.needsUpdate = true;
  }

  #upload(names: readonly Name[], fromVertex: number, toVertex: number): void {
    for (const name of names) {
      const attribute = this.#geometry.getAttribute(name) as BufferAttribute;
      attribute.addUpdateRange(fromVertex * SIZES[name], (toVertex - fromVertex) * SIZES[name]);
      attribute.needsUpdate = true;
    }
  }
}

function arraysFor(vertices: number): Record<Name, Float32Array> {
  const array = (name: Name) => new Float32Array(vertices * SIZES[name]);
  return {
    position: array('position'),
    pPrev: array('pPrev'),
    pNext: array('pNext'),
    side: array('side'),
    poff: array('poff'),
    pcol: array('pcol'),
    aux: array('aux'),
  };
}
