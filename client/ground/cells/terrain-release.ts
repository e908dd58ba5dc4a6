// The published height grids: which exist, and reading them. Coarse grids are cached for the cells;
// finer ones go raw to the route search, which keeps its own.
import { Consumers } from '../../core/net/consumers.ts';
import { LRU } from '../../core/net/lru.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import type { NqRequest } from '../../core/raster/nq-pool.ts';
import type { NqDecodeResult } from '../../core/raster/nq1.ts';
import type { Clock } from '../../core/runtime.ts';
import type { HeightEntry } from './cell-rasters.ts';
import type { DetailFile, GridFile, TerrainIndex } from './terrain-index.ts';
import { TileList } from './tile-list.ts';

/** Decimetres, row by row from the north; 0 for no data. */
export interface HeightRaster {
  readonly w: number;
  readonly h: number;
  /** Samples along the side as published, where another number was asked for. */
  readonly filedW?: number;
  readonly frames: readonly Uint16Array[];
}

export interface GroundReads {
  /** One raster through the decode workers. */
  raster(
    url: string,
    request: NqRequest,
  ): Promise<Pick<NqDecodeResult, 'w' | 'h' | 'filedW' | 'frames'>>;
  /** At once; rejects with the answer's status when it is none of success. */
  text(url: string): Promise<string>;
}

type TreeLevel = 'q60' | 'd15' | 'd10';

const BATCH = 4;
const HEIGHTS = 500;

/** "_q0" is the north-western quarter, "_q1" the north-eastern, "_q2" and "_q3" lie south of them. */
export const quartersOf = (cell: string) => [0, 1, 2, 3].map((k) => `${cell}_q${k}`);

/** Row by row from the north; a key ends in its column, then its row. */
export const sixteenthsOf = (quarter: string) =>
  [0, 1, 2, 3].flatMap((row) => [0, 1, 2, 3].map((column) => `${quarter}_${column}${row}`));

/** The tiles that a stitched tier is made of. */
const TILES: Readonly<
  Record<string, { level: TreeLevel; side: number; keys: (key: string) => string[] }>
> = {
  mid60: { level: 'q60', side: 2, keys: quartersOf },
  d15: { level: 'd15', side: 4, keys: sixteenthsOf },
};

/** What tells of the tiles, by the name that it has here. */
const LISTS = { tree: 'index.json', tree10: 'index_d10.json' } as const;
type TreeList = keyof typeof LISTS;

interface ListRead {
  isKnown: boolean;
  /** Settled when the list has come or is known to be missing, or when the first try has failed. */
  readonly wait: Promise<void>;
}

const staleRead = (what: string) => Object.assign(new Error(`stale ${what}`), { stale: true });

export class TerrainRelease {
  readonly heightCache: LRU<HeightEntry>;
  /** Null until somebody needs them, and where there are none. Nothing on the map is drawn from them. */
  tree: TileList | null = null;
  tree10: TileList | null = null;
  disposed = false;
  readonly #terrain: { readonly root: string; readonly index: TerrainIndex | null };
  readonly #reads: GroundReads;
  readonly #clock: Pick<Clock, 'after'>;
  readonly #consumers = new Consumers((key) => this.heightCache.pending.has(key));
  readonly #lists: Partial<Record<TreeList, ListRead>> = {};

  constructor(
    terrain: { readonly root: string; readonly index: TerrainIndex | null },
    reads: GroundReads,
    clock: Pick<Clock, 'after'>,
    capacity = HEIGHTS,
  ) {
    this.#terrain = terrain;
    this.#reads = reads;
    this.#clock = clock;
    this.heightCache = new LRU(capacity);
  }

  /**
   * Whether `has` can tell where there are files of a tier. Reads the list that does; false while that cannot be read,
   * which is tried again.
   */
  async knows(tier: string): Promise<boolean> {
    if (tier !== 'd10' && !TILES[tier]) return true;
    const list = tier === 'd10' ? 'tree10' : 'tree';
    this.#lists[list] ??= this.#readList(list);
    await this.#lists[list].wait;
    return this.#lists[list].isKnown;
  }

  #readList(list: TreeList): ListRead {
    const url = `${this.#terrain.root}/tree/${LISTS[list]}`;
    const readTiles = async () => {
      const text = await this.#reads.text(url);
      return text && new TileList(text);
    };
    const wait = new Promise<void>((settle) => {
      untilAnswered(readTiles, {
        clock: this.#clock,
        isWanted: () => !this.disposed,
        failed: () => settle(),
      })
        .then((tiles) => {
          if (tiles) this[list] = tiles;
          read.isKnown = true;
          settle();
        })
        .catch(() => {}); // nobody wants it any more
    });
    const read: ListRead = { isKnown: false, wait };
    return read;
  }

  treeHas(level: TreeLevel, key: string): boolean {
    return this.#treeBytes(level, key) !== undefined;
  }

  /** Whether the release has a tier for a cell, or for a quarter of one. */
  has(tier: string | null, key: string): boolean {
    if (!tier) return false;
    if (tier === 'd10') return this.treeHas('d10', key);
    const tiles = TILES[tier];
    if (tiles) return tiles.keys(key).every((each) => this.treeHas(tiles.level, each));
    return this.#file(tier, key) !== undefined;
  }

  bytes(tier: string, key: string): number {
    if (tier !== 'mid60') return this.#file(tier, key)?.bytes ?? 0;
    return quartersOf(key).reduce((sum, each) => sum + (this.#treeBytes('q60', each) ?? 0), 0);
  }

  /** Files are cached for a year: one that was baked anew has another address. */
  ver(tier: string, key: string): string {
    const version = this.#file(tier, key)?.v;
    return version ? `?v=${version}` : '';
  }

  /** The finest tier that has a quarter. */
  detailTier(quarter: string): string | null {
    const { index } = this.#terrain;
    let best: string | null = null;
    let most = -1;
    for (const tier of Object.keys(index ?? {})) {
      const file = tier.startsWith('detail') && (this.#file(tier, quarter) as DetailFile);
      if (!file) continue;
      const fromSpacing =
        (file.res_m && file.res_m > 0 ? 1e6 / file.res_m : 0) + (tier === 'detail' ? 0.001 : 0);
      const rank = index?.grid?.[tier]?.samples ?? file.samples ?? fromSpacing;
      if (rank > most) [best, most] = [tier, rank];
    }
    return best;
  }

  /** One tier as it is stored, for callers that keep their own heights. */
  async heightsRaw(tier: string, key: string, label: string, options: NqRequest = {}) {
    return this.#raster(tier, key, label, options);
  }

  /** One read for all who ask, for as long as any of them wants it. */
  async heights(
    tier: string,
    key: string,
    label: string,
    options: NqRequest = {},
  ): Promise<HeightEntry> {
    const id = `${tier}/${key}`;
    const alive = this.#consumers.add(id, options.alive);
    try {
      return await this.heightCache.load(id, async () => {
        const { w, h, frames } = await this.#raster(tier, key, label, { ...options, alive });
        if (w !== h) throw new Error(`heights of ${w} x ${h} samples: ${id}`);
        return heightEntry(frames[0] as Uint16Array, w - 1);
      });
    } finally {
      this.#consumers.end(id);
    }
  }

  dispose(): void {
    this.disposed = true;
    this.heightCache.clear();
  }

  #file(tier: string, key: string): GridFile | undefined {
    const table = this.#terrain.index?.[tier as 'coarse'];
    return table && Object.hasOwn(table, key) ? table[key] : undefined;
  }

  #treeBytes(level: TreeLevel, key: string): number | undefined {
    return (level === 'd10' ? this.tree10 : this.tree)?.bytesOf(key);
  }

  #raster(tier: string, key: string, label: string, options: NqRequest): Promise<HeightRaster> {
    const tiles = TILES[tier];
    if (tiles) return this.#stitch(tiles.level, tiles.keys(key), tiles.side, label, options);
    if (tier === 'd10') return this.#node('d10', key, label, options);
    const url = `${this.#terrain.root}/${tier}/${key}.nq.gz${this.ver(tier, key)}`;
    return this.#read(url, this.bytes(tier, key), label, options);
  }

  #node(level: TreeLevel, key: string, label: string, options: NqRequest) {
    const url = `${this.#terrain.root}/tree/${level}/${key}.nq.gz`;
    return this.#read(url, this.#treeBytes(level, key) ?? 0, label, options);
  }

  #read(url: string, bytes: number, label: string, options: NqRequest) {
    const request: NqRequest = { ...options, out: 'codes', bytes, label };
    return this.#reads.raster(url, request) as Promise<HeightRaster>;
  }

  /** In batches, so that little is read for nothing once nobody wants it. */
  async #stitch(
    level: TreeLevel,
    keys: readonly string[],
    side: number,
    label: string,
    options: NqRequest,
  ): Promise<HeightRaster> {
    const nodes: HeightRaster[] = [];
    const own = options.side ? { ...options, side: (options.side - 1) / side + 1 } : options;
    for (let at = 0; at < keys.length; at += BATCH) {
      if (keys.length > BATCH && options.alive?.() === false) throw staleRead(keys[at]);
      const batch = keys.slice(at, at + BATCH);
      nodes.push(...(await Promise.all(batch.map((k) => this.#node(level, k, label, own)))));
    }
    return stitch(nodes, side);
  }
}

/** Puts `side` x `side` tiles, row by row, into one; an edge shared by two is the later one's. */
function stitch(nodes: readonly HeightRaster[], side: number): HeightRaster {
  const n = nodes[0].w;
  if (nodes.some(({ w, h }) => w !== n || h !== n)) throw new Error('height tiles of unlike sizes');
  const step = n - 1;
  const w = side * step + 1;
  const { filedW } = nodes[0];
  const count = nodes.every((node) => node.frames.length > 1) ? 2 : 1;
  const frames = Array.from({ length: count }, () => new Uint16Array(w * w));
  for (const [at, node] of nodes.entries()) {
    const corner = Math.floor(at / side) * step * w + (at % side) * step;
    for (const [frame, whole] of frames.entries()) {
      for (let row = 0; row < n; row++) {
        whole.set(node.frames[frame].subarray(row * n, (row + 1) * n), corner + row * w);
      }
    }
  }
  return { w, h: w, ...(filedW && { filedW: side * (filedW - 1) + 1 }), frames };
}

function heightEntry(codes: Uint16Array, N: number): HeightEntry {
  let lowest = Infinity;
  let highest = 0;
  for (let at = 0; at < codes.length; at++) {
    const code = codes[at];
    if (code === 0) continue;
    if (code < lowest) lowest = code;
    if (code > highest) highest = code;
  }
  return {
    u16: codes,
    N,
    zmin: highest && lowest * 0.1,
    zmax: highest * 0.1,
    dead: false,
    dispose() {
      this.dead = true;
    },
  };
}
