// The published land-cover pictures, by cell.
import { LRU } from '../../core/net/lru.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import type { Clock } from '../../core/runtime.ts';
import { cellOf, cellRect, type Frame } from '../../geo/frame.ts';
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

/** Both reject with the answer's status when it is none of success. */
export interface LandcoverReads {
  json(url: string): Promise<unknown>;
  /** The red channel of a greyscale picture. */
  greyPicture(url: string): Promise<{ u8: Uint8Array; w: number; h: number }>;
}

const GRIDS = 320;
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
  /** The index was asked for in vain, and is asked for again. */
  hasFailed = false;
  readonly #root: string;
  readonly #frame: Frame;
  readonly #reads: LandcoverReads;
  readonly #clock: Pick<Clock, 'after'>;
  readonly #asked = new Set<string>();
  readonly #onFailure = new Set<() => void>();
  #index: Promise<LandcoverIndex | null> | undefined;
  /** Undefined until the index has come. */
  #cells: ReadonlySet<string> | undefined;
  #isDisposed = false;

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

  /** Null for a range without land cover. `failed` is told when the answer is a while in coming. */
  index(failed?: () => void): Promise<LandcoverIndex | null> {
    if (failed) this.#onFailure.add(failed);
    this.#index ??= this.#readIndex();
    return this.#index;
  }

  async #readIndex(): Promise<LandcoverIndex | null> {
    const file = await this.#untilAnswered(
      () => this.#reads.json(`${this.#root}/index.json`),
      () => {
        this.hasFailed = true;
        for (const tell of this.#onFailure) tell();
      },
    );
    this.hasFailed = false;
    const given = file as Partial<Omit<LandcoverIndex, 'cells'>> & { cells?: string[] };
    const cells = new Set(Array.isArray(given?.cells) ? given.cells : []);
    this.#cells = cells;
    if (!Array.isArray(given?.cells)) return null;
    return { format: 'png', attribution: CREDIT, size: 361, ...given, cells };
  }

  async grid(cell: string): Promise<LandcoverGrid | null> {
    const index = await this.index();
    if (!index?.cells.has(cell)) return null;
    const read = async () => {
      const { u8, w, h } = await this.#reads.greyPicture(`${this.#root}/${cell}.${index.format}`);
      if (w !== h) throw new Error(`land cover of ${w} x ${h} samples: ${cell}`);
      return { u8, n: w };
    };
    return this.#untilAnswered(() => this.lcCache.load(cell, read));
  }

  #untilAnswered<Value>(read: () => Promise<Value>, failed?: () => void): Promise<Value | null> {
    const isWanted = () => !this.#isDisposed;
    return untilAnswered(read, { clock: this.#clock, isWanted, failed }).catch(() => null);
  }

  /** None is published there; false while nobody knows. */
  isMissing(x: number, z: number): boolean {
    return this.#cells?.has(cellOf(...this.#frame.toGeo(x, z))) === false;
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
    loaded?.();
  }

  dispose(): void {
    this.#isDisposed = true;
    this.lcCache.clear();
  }
}
