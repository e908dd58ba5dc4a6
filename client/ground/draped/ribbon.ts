// The strips of many lines, in geometries that the rim and the band of the lines share. Lines that got new
// points are written behind the others, so that a change costs what changed, not all there is.
import { BufferAttribute, BufferGeometry, type InterleavedBufferAttribute, Mesh } from 'three';
import type { DrapedPolyState } from '../draped-line.ts';
import { stepM } from './drawn-heights.ts';
import { stripGeometry, writeTriangles } from './strips.ts';

/**
 * Numbers a vertex: x, height, z, edge, shift, colour; width factor, pattern, metres along, halo; and x,
 * height, z of the line's first point.
 */
const STRIDE = 15;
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

/** Room for more, beyond what is asked for: a line gets more points once it is laid close, and is written anew. */
const SPARE = 2;
/**
 * Vertices of a geometry, unless a single line has more. A large one would be made, filled and handed to the
 * graphics card in one go, which the page feels.
 */
const MOST_VERTICES = 2 ** 14;
const LEAST_VERTICES = 2 ** 10;
/** Pages that follow have at least as much room as all before, up to this: small changes would else leave many. */
const MOST_GROWTH = 2 ** 13;
/** Written between two looks at the clock. */
const UNCHECKED_VERTICES = 2048;
const UNCHECKED_STRIPS = 32;

interface Page {
  meshes: readonly Mesh[];
  readonly geometry: BufferGeometry;
  readonly numbers: Float32Array;
  readonly room: number;
  used: number;
  /** How many of the used vertices belong to a strip that is still there. */
  live: number;
  /** The index is to be written anew. */
  isDirty: boolean;
}

interface Strip {
  page: Page | null;
  /** Its first vertex. */
  first: number;
  vertices: number;
}

const verticesOf = ({ h }: DrapedPolyState) => 2 * (h.length + 2);
const isShown = ({ meshes, geometry }: Page) => meshes[0]?.geometry === geometry;

function show({ meshes, geometry }: Page): void {
  for (const mesh of meshes) mesh.geometry = geometry;
}

/** Also takes it off the graphics card. */
function hide({ meshes, geometry }: Page): void {
  geometry.dispose();
  for (const mesh of meshes) mesh.geometry = new BufferGeometry();
}

export class Ribbon {
  /** They draw the first page, and their children the others. */
  readonly #meshes: readonly Mesh[];
  /** The colour of lines without their own; null draws the glow, plain and in the material's colour. */
  readonly #color: number | null;
  #strips = new Map<DrapedPolyState, Strip>();
  #pages: Page[] = [];
  /** Lines that await writing, the last one first, and how many vertices of that one are written. */
  #unwritten: DrapedPolyState[] = [];
  #written = 0;
  #isWriting = false;
  /** While the indexes are written: the strips that are left, and how far each page's index has come. */
  #indexing: { readonly strips: Iterator<Strip>; readonly ends: Map<Page, number> } | null = null;

  /** With it, pages that are written while nobody sees them wait for `showMore`. */
  readonly #askFrame: (() => void) | undefined;

  constructor(meshes: readonly Mesh[], color: number | null, askFrame?: () => void) {
    this.#meshes = meshes;
    this.#color = color;
    this.#askFrame = askFrame;
  }

  get #isSeen(): boolean {
    return this.#meshes[0]?.visible === true;
  }

  /** Hands one more page to the graphics card; false once all are there. */
  showMore(): boolean {
    // Also one that is being written, as it was before: a moving view holds that up.
    const next = this.#pages.find((page) => !isShown(page));
    if (!this.#isSeen || !next) return false;
    show(next);
    return true;
  }

  get isEmpty(): boolean {
    return this.#strips.size === 0;
  }

  has(line: DrapedPolyState): boolean {
    return this.#strips.has(line);
  }

  /** What it draws, later lines over earlier, in slices. `change` has to follow, with all that are new here. */
  *set(lines: readonly DrapedPolyState[], isLate: () => boolean): Generator<void, void> {
    this.write();
    const old = this.#strips;
    const strips = new Map<DrapedPolyState, Strip>();
    for (const line of lines) {
      strips.set(line, old.get(line) ?? { page: null, first: 0, vertices: 0 });
      if (isLate()) yield;
    }
    for (const [line, strip] of old) {
      if (!strips.has(line)) release(strip);
      if (isLate()) yield;
    }
    this.#strips = strips;
  }

  clear(): void {
    this.#strips.clear();
    this.#unwritten = [];
    this.#written = 0;
    this.#isWriting = false;
    this.#indexing = null;
    for (const page of this.#pages) this.#drop(page);
    this.#pages = [];
  }

  /** The meshes that are always there draw a page as long as there is one. */
  #fillFirst(): void {
    const [page] = this.#pages;
    if (!page || this.#pages.some(({ meshes }) => meshes === this.#meshes)) return;
    const wasShown = isShown(page);
    for (const mesh of page.meshes) mesh.removeFromParent();
    page.meshes = this.#meshes;
    if (wasShown) show(page);
  }

  #drop({ meshes, geometry }: Page): void {
    geometry.dispose();
    for (const mesh of meshes) {
      if (this.#meshes.includes(mesh)) mesh.geometry = new BufferGeometry();
      else mesh.removeFromParent();
    }
  }

  /** Writes lines anew. Once `isLate`, the rest is left to `write`. */
  change(lines: readonly DrapedPolyState[], isLate?: () => boolean): void {
    this.write();
    this.#unwritten = [...lines];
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
      const strip = this.#strips.get(line) as Strip;
      if (strip.vertices !== verticesOf(line)) {
        const added = this.#place(strip, verticesOf(line));
        if (added > UNCHECKED_VERTICES && isLate?.()) return; // a large page takes its time
      }
      const from = this.#written;
      const to = Math.min(from + UNCHECKED_VERTICES, strip.vertices);
      this.#write(line, strip, from, to);
      this.#upload(strip, from, to);
      this.#written = to < strip.vertices ? to : 0;
      if (to === strip.vertices) this.#unwritten.pop();
      if (this.#unwritten.length && isLate?.()) return;
    }
    if (this.#writeIndexes(isLate)) this.#isWriting = false;
  }

  /**
   * Lines that were written anew lie behind the others, in pages that are each drawn by themselves. Puts all into
   * one where they fit; false where that would change nothing.
   */
  gather(isLate: () => boolean): boolean {
    const live = this.#pages.reduce((sum, page) => sum + page.live, 0);
    if (this.#pages.length < 2 || SPARE * live > MOST_VERTICES) return false;
    for (const page of this.#pages) page.used = page.room;
    for (const strip of this.#strips.values()) {
      release(strip);
      Object.assign(strip, { page: null, vertices: 0 });
    }
    this.change([...this.#strips.keys()], isLate);
    return true;
  }

  /** New heights for lines whose points are the same. */
  patch(lines: Iterable<DrapedPolyState>): void {
    this.write();
    for (const line of lines) {
      const strip = this.#strips.get(line);
      if (!strip || !line.hd) continue;
      this.#writeHeights(line.hd, strip);
      this.#upload(strip, 0, strip.vertices);
    }
  }

  dispose(): void {
    this.clear();
  }

  /** Answers the room that had to be added. */
  #place(strip: Strip, vertices: number): number {
    release(strip);
    const hasRoom = ({ used, room }: Page) => used + vertices <= room;
    const held = this.#pages.find(hasRoom);
    const page = held ?? this.#addPage(vertices);
    Object.assign(strip, { page, first: page.used, vertices });
    page.used += vertices;
    page.live += vertices;
    page.isDirty = true;
    return held ? 0 : page.room;
  }

  #addPage(vertices: number): Page {
    const held = this.#pages.reduce((sum, { room }) => sum + room, 0);
    let wanted = 0;
    for (const line of this.#unwritten) {
      wanted += SPARE * verticesOf(line);
      if (wanted > MOST_VERTICES) break;
    }
    const least = Math.max(vertices, LEAST_VERTICES, Math.min(MOST_GROWTH, held));
    const room = Math.max(least, Math.min(MOST_VERTICES, wanted)) | 0;
    const numbers = new Float32Array(room * STRIDE);
    const geometry = stripGeometry(numbers, STRIDE, ATTRIBUTES);
    geometry.setIndex(new BufferAttribute(new Uint32Array(3 * room), 1));
    const isFirstTaken = this.#pages.some(({ meshes }) => meshes === this.#meshes);
    const meshes = isFirstTaken ? this.#meshes.map(childOf) : this.#meshes;
    const page: Page = { meshes, geometry, numbers, room, used: 0, live: 0, isDirty: true };
    this.#pages.push(page);
    // Shows nothing before its index is there, but goes to the graphics card by and by as it is written.
    geometry.setDrawRange(0, 0);
    if (this.#isSeen) {
      show(page);
      this.#askFrame?.();
    }
    return page;
  }

  #write(line: DrapedPolyState, { page, first }: Strip, from: number, to: number): void {
    const { x, z, hd, offsets, wmul, dash, halo, chord } = line;
    if (!x || !z || !hd) return;
    const { numbers } = page as Page;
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

  #writeHeights(heights: Float32Array, { page, first, vertices }: Strip): void {
    const { numbers } = page as Page;
    let at = first * STRIDE;
    for (let place = 0; place < vertices / 2; place++) {
      const i = Math.min(Math.max(0, place - 1), heights.length - 1);
      for (let side = -1; side < 2; side += 2, at += STRIDE) {
        numbers[at + 1] = heights[i] as number;
        numbers[at + 13] = heights[0] as number;
      }
    }
  }

  #upload({ page, first }: Strip, from: number, to: number): void {
    if (!page || !isShown(page)) return;
    if (this.#askFrame && !this.#isSeen) {
      hide(page);
      return;
    }
    const { data } = page.geometry.getAttribute('position') as InterleavedBufferAttribute;
    data.addUpdateRange((first + from) * STRIDE, (to - from) * STRIDE);
    data.needsUpdate = true;
  }

  /** False when `isLate` came first. All are shown in one go, so that nobody sees half the old lines. */
  #writeIndexes(isLate?: () => boolean): boolean {
    this.#indexing ??= {
      strips: this.#strips.values(),
      ends: new Map(this.#pages.filter(({ isDirty }) => isDirty).map((page) => [page, 0])),
    };
    const { strips, ends } = this.#indexing;
    for (let next = strips.next(), n = 1; !next.done; next = strips.next(), n++) {
      const { page, first, vertices } = next.value;
      const at = page ? ends.get(page) : undefined;
      if (page && at !== undefined) {
        const end = at + 3 * Math.max(0, vertices - 6);
        writeTriangles((page.geometry.index as BufferAttribute).array, at, end, first);
        ends.set(page, end);
      }
      if (n % UNCHECKED_STRIPS === 0 && isLate?.()) return false;
    }
    this.#indexing = null;
    for (const [page, end] of ends) {
      const { geometry } = page;
      page.isDirty = false;
      if (!page.live) {
        this.#drop(page);
        continue;
      }
      geometry.setDrawRange(0, end);
      if (isShown(page)) {
        const index = geometry.index as BufferAttribute;
        index.addUpdateRange(0, end);
        index.needsUpdate = true;
      }
      if (this.#isSeen || !this.#askFrame) show(page);
    }
    this.#pages = this.#pages.filter(({ live }) => live);
    this.#fillFirst();
    return true;
  }
}

/** Draws more of the same: shown and hidden with its parent. */
function childOf(mesh: Mesh): Mesh {
  const child = new Mesh(new BufferGeometry(), mesh.material);
  child.renderOrder = mesh.renderOrder;
  child.frustumCulled = false;
  mesh.add(child);
  return child;
}

function release({ page, vertices }: Strip): void {
  if (!page) return;
  page.live -= vertices;
  page.isDirty = true;
}
