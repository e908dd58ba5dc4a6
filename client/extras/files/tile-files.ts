// The published files of one kind of map extra: an index and tiles for the range on the screen, with what failed
// and when to ask again. Layers that draw the same files share one of these.
import type { fetchVec } from '../../core/net/downloads.ts';
import { isStale } from '../../core/net/scheduler.ts';
import { addressOf } from '../../core/published.ts';
import type { Clock } from '../../core/runtime.ts';
import { tileBox } from '../../geo/overlay-tiles.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import type { RegionId } from '../../geo/regions.ts';

/** An index as published; members that a kind of its own has are read by its layer. */
export interface IndexFile {
  readonly tiles?: Readonly<Record<string, { readonly bytes?: number; readonly box?: GeoBox }>>;
  /** What the files cover, for those that do not cover the whole range. */
  readonly bbox?: GeoBox;
  readonly [member: string]: unknown;
}

export interface TileIndex {
  readonly meta: IndexFile;
  /** Tiles that hold anything, by key. */
  readonly boxes: ReadonlyMap<string, GeoBox>;
  /** `meta` is the stand-in's: the kind's own could not be read. */
  readonly fallback?: boolean;
  /** The stand-in's, where its tiles fill what the kind's own leave out. Their keys begin with `OUTSIDE`. */
  readonly outside?: IndexFile | null;
}

export const OUTSIDE = 'legacy:';

/** Where the files lie, from the folder that holds `places/`. */
export interface TileAddresses {
  indexUrl(region: RegionId): string;
  tileUrl(region: RegionId, key: string): string;
  /** For tiles of another size than half a degree. */
  boxOf?(key: string): GeoBox | null;
  /** Tiles of so many bytes hold nothing; 60 unless given. */
  readonly emptyBytes?: number;
  /** For an index that lists its tiles in another way. */
  adaptIndex?(file: IndexFile): IndexFile;
  /** Other files of the same form stand in when the index cannot be read … */
  fallbackIndexUrl?(region: RegionId): string;
  fallbackTileUrl?(region: RegionId, key: string): string;
  /** … and fill the box, or the point, that an index with a `bbox` does not cover. */
  includeFallback?(
    meta: IndexFile,
    west: number,
    south: number,
    east?: number,
    north?: number,
  ): boolean;
}

export interface TileFilesOptions<Tile> {
  readonly kind: string;
  /** What the download indicator calls them, and the map extra they belong to. */
  readonly label: string;
  readonly extra: string;
  /** For files that do not lie in the folder of their kind. */
  readonly addresses?: Partial<TileAddresses>;
  readonly root: string;
  readonly clock: Pick<Clock, 'after' | 'ticksMs'>;
  readonly read: typeof fetchVec;
  decode(json: unknown, key: string, index: TileIndex): Tile;
}

/** Whoever draws the files. */
export interface TileReader {
  /** Looks again at what there is and what is wanted, after so many milliseconds. */
  schedule(waitMs?: number): void;
  /** Whether it still wants a tile. */
  keeps(key: string): boolean;
  /** The index of the range could not be had, though there may be one. */
  failed?(): void;
}

const EMPTY_BYTES = 60;
const FIRST_WAIT_MS = 30_000;
const LONGEST_WAIT_MS = 300_000;
/** A file that is not there will hardly come soon. */
const MISSING_WAIT_MS = 600_000;
/** Beyond so many tiles the oldest that nobody wants go. */
const MOST_TILES = 70;
/** Tiles that land together make one change of the picture. */
export const ARRIVAL_MS = 30;

class RangeFiles<Tile> {
  readonly id: RegionId;
  readonly tiles = new Map<string, Tile>();
  readonly pending = new Map<string, Promise<void>>();
  /** What failed, until the next try; the index under "", here and below. */
  readonly failed = new Set<string>();
  /** Files that are not there, and from when on they may be asked for again. */
  readonly missing = new Map<string, number>();
  index: TileIndex | null = null;
  /** False while there is none, and while a part of it, or the kind's own, may still come. */
  isIndexWhole = false;
  indexP: Promise<TileIndex | null> | null = null;

  constructor(id: RegionId) {
    this.id = id;
  }
}

export class TileFiles<Tile> {
  readonly readers = new Set<TileReader>();
  readonly #options: TileFilesOptions<Tile>;
  readonly #addresses: TileAddresses;
  /** An answer for a range that has gone lands in its own record, which nobody reads any more. */
  #range: RangeFiles<Tile> | null = null;
  #waitMs = FIRST_WAIT_MS;
  #cancelRetry: (() => void) | null = null;

  constructor(options: TileFilesOptions<Tile>) {
    this.#options = options;
    const { kind, addresses } = options;
    this.#addresses = {
      indexUrl: (region) => addressOf('overlay', kind, region, 'index'),
      tileUrl: (region, key) => addressOf('overlay', kind, region, key),
      ...addresses,
    };
  }

  /** In the order in which they came. */
  get tiles(): ReadonlyMap<string, Tile> {
    return this.#range?.tiles ?? new Map();
  }

  get index(): TileIndex | null {
    return this.#range?.index ?? null;
  }

  isPending(key: string): boolean {
    return this.#range?.pending.has(key) ?? false;
  }

  /** Another range: forgets all. */
  relocate(): void {
    this.#range = null;
    this.#cancelRetry?.();
    this.#cancelRetry = null;
    this.#waitMs = FIRST_WAIT_MS;
  }

  /** The network is back: what failed need not wait. */
  retry(): void {
    this.#waitMs = FIRST_WAIT_MS;
    const { failed, missing } = this.#range ?? {};
    if (!failed?.size && !missing?.size) return;
    missing?.clear();
    this.#endPause();
  }

  /** Null while it cannot be had. Never rejects. */
  async loadIndex(region: RegionId): Promise<TileIndex | null> {
    const range = this.#rangeOf(region);
    if (range.isIndexWhole || this.#rests(range, '')) return range.index;
    range.indexP ??= this.#readIndex(range);
    return range.index ?? range.indexP;
  }

  /** Settles when the tile is there or has failed; at once when it is not to be asked for. */
  async loadTile(region: RegionId, key: string, index: TileIndex): Promise<void> {
    const range = this.#rangeOf(region);
    if (range.tiles.has(key) || this.#rests(range, key)) return;
    const pending = range.pending.get(key) ?? this.#readTile(range, key, index);
    range.pending.set(key, pending);
    await pending;
  }

  #rangeOf(id: RegionId): RangeFiles<Tile> {
    if (this.#range?.id !== id) {
      this.relocate();
      this.#range = new RangeFiles(id);
    }
    return this.#range as RangeFiles<Tile>;
  }

  #rests({ failed, missing }: RangeFiles<Tile>, key: string): boolean {
    return failed.has(key) || this.#options.clock.ticksMs() < (missing.get(key) ?? 0);
  }

  #tell(waitMs: number): void {
    for (const reader of this.readers) reader.schedule(waitMs);
  }

  #read(path: string, place: { lon?: number; lat?: number; alive?: () => boolean } = {}) {
    const { root, label, extra, read } = this.#options;
    return read(`${root}/${path}`, label, { layer: extra, ...place });
  }

  async #readIndex(range: RangeFiles<Tile>): Promise<TileIndex | null> {
    const { kind } = this.#options;
    const addresses = this.#addresses;
    const { indexUrl, adaptIndex = (file) => file, fallbackIndexUrl, includeFallback } = addresses;
    const readStandIn = async () =>
      (await this.#read(fallbackIndexUrl?.(range.id) as string)) as IndexFile;
    try {
      let meta: IndexFile;
      let outside: IndexFile | null = null;
      let fallback = false;
      let missed: unknown;
      try {
        meta = adaptIndex((await this.#read(indexUrl(range.id))) as IndexFile);
        if (fallbackIndexUrl && includeFallback && meta.bbox) {
          outside = await readStandIn().catch((error) => {
            if (!isMissing(error)) missed = error;
            return null;
          });
        }
      } catch (error) {
        // Tiles of the kind's own files may be there already, under the same keys.
        if (!fallbackIndexUrl || range.index) throw error;
        meta = await readStandIn().catch(() => Promise.reject(error));
        fallback = true;
        if (!isMissing(error)) missed = error;
      }
      // Nobody waits for the rest of an index.
      if (range.index && range === this.#range) this.#tell(ARRIVAL_MS);
      const boxes = new Map(boxesOf(meta, addresses));
      for (const [key, box] of outside ? boxesOf(outside) : []) {
        if (includeFallback?.(meta, ...box)) boxes.set(OUTSIDE + key, box);
      }
      const files = range.index?.fallback ? this.#startAnew(range) : range;
      files.index = { meta, boxes, fallback, outside };
      files.isIndexWhole = !missed;
      if (missed) this.#rest(files, '', missed);
      else this.#waitMs = FIRST_WAIT_MS;
    } catch (error) {
      if (!isStale(error)) {
        if (isMissing(error)) console.info(`no ${kind} mapped for this region yet`);
        else {
          console.warn(`${kind} index unavailable`, error);
          if (range === this.#range && !range.index) {
            for (const reader of this.readers) reader.failed?.();
          }
        }
        this.#rest(range, '', error);
      }
    }
    range.indexP = null;
    return range.index;
  }

  /** The stand-in's tiles go: those of the kind's own have the same keys. */
  #startAnew(range: RangeFiles<Tile>): RangeFiles<Tile> {
    const files = new RangeFiles<Tile>(range.id);
    if (range === this.#range) this.#range = files;
    return files;
  }

  async #readTile(range: RangeFiles<Tile>, key: string, index: TileIndex): Promise<void> {
    const { kind, decode } = this.#options;
    const { tileUrl, fallbackTileUrl = tileUrl } = this.#addresses;
    const isOutside = key.startsWith(OUTSIDE);
    const urlOf = isOutside || index.fallback ? fallbackTileUrl : tileUrl;
    const [west, south, east, north] = index.boxes.get(key) ?? [];
    const place = west !== undefined && {
      lon: (west + (east as number)) / 2,
      lat: ((south as number) + (north as number)) / 2,
    };
    try {
      const json = await this.#read(urlOf(range.id, isOutside ? key.slice(OUTSIDE.length) : key), {
        ...place,
        alive: () => range === this.#range && this.#isWanted(key),
      });
      if (range === this.#range) {
        range.tiles.set(key, decode(json, key, index));
        this.#makeRoom(range, key);
      }
      this.#waitMs = FIRST_WAIT_MS;
    } catch (error) {
      if (!isStale(error)) {
        console.warn(`${kind} tile ${key} failed`, error);
        this.#rest(range, key, error);
      }
    }
    range.pending.delete(key);
    if (range === this.#range) this.#tell(ARRIVAL_MS);
  }

  #makeRoom({ tiles }: RangeFiles<Tile>, newest: string): void {
    for (const key of tiles.keys()) {
      if (tiles.size <= MOST_TILES) return;
      if (key !== newest && !this.#isWanted(key)) tiles.delete(key);
    }
  }

  #isWanted(key: string): boolean {
    for (const reader of this.readers) if (reader.keeps(key)) return true;
    return false;
  }

  /** A camera at rest asks for nothing: the pause's end does, once for all that failed meanwhile. */
  #rest(range: RangeFiles<Tile>, key: string, error: unknown): void {
    const { clock } = this.#options;
    if (isMissing(error)) {
      range.missing.set(key, clock.ticksMs() + MISSING_WAIT_MS);
      return;
    }
    range.failed.add(key);
    if (range !== this.#range) return;
    this.#cancelRetry?.();
    this.#cancelRetry = clock.after(this.#waitMs, () => {
      this.#waitMs = Math.min(LONGEST_WAIT_MS, 2 * this.#waitMs);
      this.#endPause();
    });
  }

  #endPause(): void {
    this.#cancelRetry?.();
    this.#cancelRetry = null;
    this.#range?.failed.clear();
    this.#tell(0);
  }
}

const isMissing = (error: unknown) => (error as { status?: number }).status === 404;

function boxesOf(
  { tiles = {} }: IndexFile,
  { boxOf = tileBox, emptyBytes = EMPTY_BYTES }: Pick<TileAddresses, 'boxOf' | 'emptyBytes'> = {},
): [key: string, box: GeoBox][] {
  return Object.entries(tiles).flatMap(([key, { bytes = 0, box = boxOf(key) }]) =>
    bytes > emptyBytes && box ? [[key, box] satisfies [string, GeoBox]] : [],
  );
}
