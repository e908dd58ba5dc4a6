// The published land-cover pictures, by cell.
import { LRU } from '../../core/net/lru.ts';
import type { Clock } from '../../core/runtime.ts';
import { cellEdges, cellOf, type Frame } from '../../geo/frame.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import type { LandcoverGrid } from './cell-rasters.ts';

export interface LandcoverIndex {
  readonly cells: ReadonlySet<string>;
  /** The pictures' file extension. */
  readonly format: string;
  readonly attribution: string;
  readonly classes?: unknown;
  readonly size: number;
}

export interface LandcoverReads {
  json(url: string): Promise<unknown>;
  /** The red channel of a greyscale picture; rejects when it cannot be read. */
  greyPicture(url: string): Promise<{ u8: Uint8Array; w: number; h: number }>;
}

const GRIDS = 320;
const RETRY_MS = 30_000;
const CREDIT = 'ESA WorldCover 2021 v200, CC BY 4.0';

/** The class at the nearest sample; -1 outside. */
export function classAt(
  { u8, n }: LandcoverGrid,
  [x0, z0, width, depth]: WorldRect,
  x: number,
  z: number,
): number {
  const j = Math.round(((x - x0) / width) * (n - 1));
  const i = Math.round(((z - z0) / depth) * (n - 1));
  return i >= 0 && j >= 0 && i < n && j < n ? u8[i * n + j] : -1;
}

export class LandcoverRelease {
  readonly lcCache: LRU<LandcoverGrid>;
  /** Reads for `classAnywhere` under way. */
  lcBusy = 0;
  readonly #root: string;
  readonly #frame: Frame;
  readonly #reads: LandcoverReads;
  readonly #clock: Pick<Clock, 'after'>;
  readonly #asked = new Set<string>();
  #index: Promise<LandcoverIndex | null> | undefined;

  constructor(
    root: string,
    frame: Frame,
    reads: LandcoverReads,
    clock: Pick<Clock, 'after'>,
    capacity = GRIDS,
  ) {
    this.#root = `${root}/landcover`;
    this.#frame = frame;
    this.#reads = reads;
    this.#clock = clock;
    this.lcCache = new LRU(capacity);
  }

  /** Asked for once; without one, the range has no land cover. */
  index(): Promise<LandcoverIndex | null> {
    this.#index ??= this.#readIndex().catch(() => null);
    return this.#index;
  }

  async #readIndex(): Promise<LandcoverIndex | null> {
    const file = await this.#reads.json(`${this.#root}/index.json`);
    if (!file) return null;
    const given = file as Partial<Omit<LandcoverIndex, 'cells'>> & { cells?: string[] };
    return { format: 'png', attribution: CREDIT, size: 361, ...given, cells: new Set(given.cells) };
  }

  async grid(cell: string): Promise<LandcoverGrid | null> {
    const index = await this.index();
    if (!index?.cells.has(cell)) return null;
    const read = async () => {
      const { u8, w, h } = await this.#reads.greyPicture(`${this.#root}/${cell}.${index.format}`);
      if (w !== h) throw new Error(`land cover of ${w} x ${h} samples: ${cell}`);
      return { u8, n: w };
    };
    return this.lcCache.load(cell, read).catch(() => null);
  }

  /** Also where no cell was ever in view: -1 at first, and `loaded` once the answer may differ. */
  classAnywhere(x: number, z: number, loaded?: () => void): number {
    const cell = cellOf(...this.#frame.toGeo(x, z));
    const held = this.lcCache.get(cell);
    if (held) return classAt(held, cellRect(this.#frame, cell), x, z);
    if (!this.#asked.has(cell)) void this.#ask(cell, loaded);
    return -1;
  }

  async #ask(cell: string, loaded?: () => void): Promise<void> {
    this.#asked.add(cell);
    this.lcBusy++;
    const grid = await this.grid(cell);
    this.lcBusy--;
    // A held grid may be let go later, and is then asked for anew.
    if (grid) this.#asked.delete(cell);
    else this.#clock.after(RETRY_MS, () => this.#asked.delete(cell));
    loaded?.();
  }
}

/** What the rasters of a single cell cover. */
export function cellRect(frame: Frame, cell: string): WorldRect {
  const { w, e, s, n } = cellEdges(cell);
  return rectBetween(frame, w, s, e, n);
}

export function rectBetween(frame: Frame, w: number, s: number, e: number, n: number): WorldRect {
  const [x0, z0] = frame.toWorld(w, n);
  const [x1, z1] = frame.toWorld(e, s);
  return [x0, z0, x1 - x0, z1 - z0];
}
