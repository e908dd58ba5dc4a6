// One 0.1 degree cell of the forecast, or one fill block that stands in for many: heights, snow, land
// cover and avalanche regions as data. A late answer finds its generation gone and changes nothing.
import type { FieldEntry } from '../../forecast/records.ts';
import { cellSW } from '../../geo/frame.ts';
import type { GeoBox, WorldRect } from '../../geo/rectangles.ts';
import { type AvyLayer, NO_AVY_LAYER } from '../avy-layer.ts';
import type { AvyRegionEntry, HeightEntry, LandcoverGrid } from './cell-rasters.ts';
import type { SourceCell } from './cell-source.ts';
import type { LandcoverRelease } from './landcover-release.ts';
import { onOneGrid, type SnowPair } from './snow-change.ts';
import type { TerrainRelease } from './terrain-release.ts';

export type HeightTier = 'coarse' | 'far' | 'farfill';

/** What a cell needs of its store. */
export interface CellOwner {
  readonly release: TerrainRelease;
  readonly landCover: LandcoverRelease;
  readonly avy: AvyLayer;
  readonly disposed: boolean;
  fieldsRev: number;
  fieldEpoch: number;
  readonly waste: { tierSuperseded: number; tierSupersededBytes: number };
  rect(cell: string): WorldRect;
  changed(): void;
}

/** What the download pill calls a tier. */
const LABELS: Readonly<Record<HeightTier, string>> = {
  coarse: 'terrain',
  far: 'far terrain',
  farfill: 'fill terrain',
};

export interface RegionOptions {
  low?: boolean;
  quiet?: boolean;
  alive?: () => boolean;
}

/** The square that a cell's region raster is computed for. */
export function regionEdges(cell: string): GeoBox {
  const [west, south] = cellSW(cell);
  return [west, south, west + 0.1, south + 0.1];
}

export class CellTile implements SourceCell {
  readonly ts: CellOwner;
  readonly cell: string;
  readonly rect: WorldRect;
  tier: HeightTier | null = null;
  heights: HeightEntry | null = null;
  fieldA: FieldEntry | null = null;
  fieldB: FieldEntry | null = null;
  change: SnowPair | null = null;
  lc: LandcoverGrid | null = null;
  avyReg: AvyRegionEntry | null = null;
  /** The tier being read. */
  wantTier: HeightTier | null = null;
  /** Reads that failed since the last good one. */
  failed = 0;
  wantLC = false;
  wantAvy = false;
  disposed = false;
  /** Written by whoever binds the fields. */
  fieldRequest?: object;
  /** The second is null where that day has no snow, undefined while nobody draws a change. */
  fieldWish?: readonly [fieldA: string, fieldB: string | null | undefined] | null;
  /** Why a wished field did not come; gone with the next fields. */
  fieldError?: unknown;
  _avyRegP: Promise<boolean> | null = null;
  /** A tapped spot's request for the region raster. */
  _spotAvyRegP: Promise<unknown> | null = null;
  #avyRegLow = false;
  #avyRegGen = 0;
  #gen = 0;
  #tierP: Promise<boolean> | null = null;
  #lcLoading = false;

  constructor(ts: CellOwner, cell: string) {
    this.ts = ts;
    this.cell = cell;
    this.rect = ts.rect(cell);
  }

  /** Answers whether the cell now has the tier, or the one that takes its place. */
  setTier(asked: HeightTier): Promise<boolean> {
    const tier = this.#tierFor(asked);
    if (!this.ts.release.has(tier, this.cell)) return Promise.resolve(false);
    if (this.tier === tier) {
      this.#gen++;
      this.wantTier = null;
      return Promise.resolve(true);
    }
    if (this.wantTier === tier && this.#tierP) return this.#tierP;
    this.wantTier = tier;
    this.#tierP = this.#loadTier(tier, ++this.#gen);
    return this.#tierP;
  }

  #tierFor(asked: HeightTier): HeightTier {
    const { release } = this.ts;
    if (release.has('farfill', this.cell)) return 'farfill';
    const other = asked === 'far' ? 'coarse' : 'far';
    return !release.has(asked, this.cell) && release.has(other, this.cell) ? other : asked;
  }

  async #loadTier(tier: HeightTier, gen: number): Promise<boolean> {
    const { ts, cell } = this;
    const isGone = () => this.disposed || ts.disposed;
    let heights: HeightEntry;
    try {
      heights = await ts.release.heights(tier, cell, LABELS[tier], {
        alive: () => !isGone(),
        tag: { what: 'heights', cell, tier },
      });
    } catch (error) {
      if (isGone() || gen !== this.#gen) return false;
      this.wantTier = null;
      // A read that was dropped because nobody wanted it is no failure.
      if (!(error as { stale?: boolean }).stale) this.failed++;
      return false;
    }
    if (isGone()) return false;
    const isCurrent = gen === this.#gen;
    if (!isCurrent && this.heights) {
      ts.waste.tierSuperseded++;
      ts.waste.tierSupersededBytes += ts.release.bytes(tier, cell);
      return false;
    }
    this.heights = heights;
    this.tier = tier;
    if (isCurrent) {
      this.wantTier = null;
      this.failed = 0;
    }
    ts.changed();
    return isCurrent;
  }

  /** The shown day's snow, and that of the day a change is counted from. */
  setFields(a: FieldEntry | null = null, b: FieldEntry | null = null): void {
    this.fieldError = undefined;
    if (a === this.fieldA && b === this.fieldB) return;
    if (!a && !b) this.ts.fieldEpoch++;
    this.fieldA = a;
    this.fieldB = b;
    this.change = a && b && onOneGrid(a, b);
    this.applyFields();
  }

  /** All that is wished for, if not as fine: a change of depth takes the snow of two days. */
  get hasSnow(): boolean {
    return this.fieldA !== null && (this.fieldB !== null || !this.fieldWish?.[1]);
  }

  /** Tells that something the cell holds has changed; quietly, it draws no frame. */
  applyFields(quiet = false): void {
    this.ts.fieldsRev++;
    if (!quiet) this.ts.changed();
  }

  setLandcover(want: boolean): void {
    this.wantLC = want;
    if (!want) {
      if (!this.lc) return;
      this.lc = null;
      this.applyFields();
    } else if (!this.lc && !this.#lcLoading) void this.#loadLandcover();
  }

  async #loadLandcover(): Promise<void> {
    this.#lcLoading = true;
    const grid = await this.ts.landCover.grid(this.cell);
    this.#lcLoading = false;
    if (!grid || !this.wantLC || this.disposed) return;
    this.lc = grid;
    this.applyFields();
  }

  setAvalanche(want: boolean, options: RegionOptions = {}): Promise<boolean> | boolean {
    const { avy } = this.ts;
    this.wantAvy = want && avy !== NO_AVY_LAYER;
    if (!this.wantAvy) {
      this.#forgetRegionRead();
      if (this.avyReg) {
        this.avyReg = null;
        this.applyFields();
      }
      return false;
    }
    // A wanted read overtakes an idle one.
    const isOvertaking = this.#avyRegLow && !options.low;
    if (!this.avyReg && (!this._avyRegP || isOvertaking)) {
      this.#avyRegLow = options.low === true;
      this._avyRegP = this.#loadRegion(avy, ++this.#avyRegGen, options);
    }
    return this._avyRegP ?? this.avyReg !== null;
  }

  async #loadRegion(avy: AvyLayer, gen: number, options: RegionOptions): Promise<boolean> {
    const { low = false, quiet, alive } = options;
    const isWanted = () => this.wantAvy && !this.disposed && alive?.() !== false;
    const region = await avy.region(this.cell, regionEdges(this.cell), isWanted, { low });
    if (gen !== this.#avyRegGen) return this.avyReg !== null;
    this._avyRegP = null;
    this.#avyRegLow = false;
    if (region && this.wantAvy && !this.disposed) {
      this.avyReg = region;
      this.applyFields(quiet);
      return true;
    }
    if (!region && low && !this.avyReg && !this.disposed) this.wantAvy = false;
    return false;
  }

  #forgetRegionRead(): void {
    this.#avyRegGen++;
    this._avyRegP = null;
    this.#avyRegLow = false;
  }

  /** Metres from the coarse grid, or NaN. */
  heightAt(x: number, z: number): number {
    if (!this.heights) return Number.NaN;
    const { u16, N } = this.heights;
    const [x0, z0, width, depth] = this.rect;
    const fx = ((x - x0) / width) * N;
    const fz = ((z - z0) / depth) * N;
    if (!(fx >= 0 && fz >= 0 && fx <= N && fz <= N)) return Number.NaN;
    // The last sample still belongs to the last interval.
    const j = Math.min(N - 1, Math.floor(fx));
    const i = Math.min(N - 1, Math.floor(fz));
    const at = i * (N + 1) + j;
    const [a, b, c, d] = [u16[at], u16[at + 1], u16[at + N + 1], u16[at + N + 2]];
    if (a === 0 || b === 0 || c === 0 || d === 0) return Number.NaN;
    const [tx, tz] = [fx - j, fz - i];
    return 0.1 * ((a * (1 - tx) + b * tx) * (1 - tz) + (c * (1 - tx) + d * tx) * tz);
  }

  dispose(): void {
    this.#gen++;
    this.#forgetRegionRead();
    this.disposed = true;
    this.heights = null;
    this.tier = null;
    this.ts.changed();
  }
}
