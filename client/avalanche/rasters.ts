// The layer's rasters as textures, each computed once: terrain by height tile, regions by cell.
import type { Texture } from 'three';
import { LRU } from '../core/net/lru.ts';
import type { GeoBox, WorldRect } from '../geo/rectangles.ts';
import type {
  AvyMode,
  AvyTerrainEntry,
  AvyTier,
  AvyWork,
  HeightMargin,
} from '../ground/avy-layer.ts';
import type { AvyRegionEntry } from '../ground/cells/cell-rasters.ts';
import { rg8NearestTexture } from '../ground/data-textures.ts';
import { neighbourPad } from './terrain/lattice.ts';
import { REG_N } from './worker/cell-regions.ts';
import type { Answers } from './worker/protocol.ts';
import type { AvyQueue, CallOptions } from './worker/queue.ts';
import type { AvyReply } from './worker/seat.ts';

/** How the heights of each tier are looked at. */
export const TIERS: Readonly<Record<AvyTier, AvyMode>> = {
  detail: 'decimate',
  d10: 'native',
  d15: 'native',
  fine: 'coarse',
};

/** Rows of a region raster that are computed in one piece while the page is idle. */
const IDLE_ROWS = 46;

type Alive = () => boolean;

/** False when the texture was not taken: nobody waits for it, or there is no room. */
export type Upload = (texture: Texture, priority: number, alive: Alive) => unknown;

const FOREGROUND = 0;
const IDLE = 2;

export interface RasterParts {
  readonly queue: AvyQueue;
  readonly upload: Upload | null;
  /** Resolves when the warning regions are known. */
  readonly ready: () => Promise<unknown>;
  /** Where the forecasts of mobile coverage lie; null for none. */
  readonly coverage: string | null;
  readonly terCap: number;
  readonly regCap: number;
}

class Unfinished extends Error {}

export class AvyRasters {
  readonly ter: LRU<AvyTerrainEntry>;
  readonly reg: LRU<AvyRegionEntry>;
  readonly #parts: RasterParts;
  /** Loads that only idle work has asked for. */
  readonly #idleLoads = new Map<string, Promise<object>>();

  constructor(parts: RasterParts) {
    this.#parts = parts;
    this.ter = new LRU(parts.terCap);
    this.reg = new LRU(parts.regCap);
  }

  terrain(
    key: string,
    tier: AvyTier,
    heights: { readonly u16: Uint16Array; readonly N: number } | null,
    rect: WorldRect,
    alive: Alive,
    margin?: HeightMargin | null,
    work?: AvyWork,
  ): Promise<AvyTerrainEntry | null> | null {
    const mode = TIERS[tier];
    if (!mode || !heights?.u16) return null;
    const { N } = heights;
    const load = async () => {
      const dx = margin?.dx ?? rect[2] / N;
      const dz = margin?.dz ?? rect[3] / N;
      const pn = margin ? neighbourPad(mode, dx, dz) : 0;
      const u16 = margin ? margin.block(pn) : Uint16Array.from(heights.u16);
      const rs = margin?.rows?.(pn) ?? null;
      const answer = await this.#ask<'terrain'>(
        { op: 'terrain', u16, N, dx, dz, mode, pn, rs },
        { alive, transfer: [u16.buffer], low: work?.low },
      );
      const { ter: u8, w, h, n, fn, fineY } = answer;
      const tex = await this.#bring(rg8NearestTexture(u8, w, h), alive, work);
      return owned({ tex, u8, w, h, n, fn, fineY, coarse: mode === 'coarse' });
    };
    return this.#load(this.ter, key, load, work);
  }

  region(
    cell: string,
    edges: GeoBox,
    alive: Alive,
    work?: AvyWork,
  ): Promise<AvyRegionEntry | null> {
    const load = async () => {
      await this.#parts.ready();
      const u8 = work?.low
        ? await this.#regionInPieces(edges, alive)
        : (await this.#rows(edges, 0, REG_N, { alive })).reg;
      return { u8, n: REG_N };
    };
    return this.#load(this.reg, cell, load, work);
  }

  clear(): void {
    this.#idleLoads.clear();
    this.ter.clear();
    this.reg.clear();
  }

  /** So that what the map waits for gets its turn in between. */
  async #regionInPieces(edges: GeoBox, alive: Alive): Promise<Uint8Array<ArrayBuffer>> {
    const whole = new Uint8Array(REG_N * REG_N * 4);
    for (let row0 = 0; row0 < REG_N; row0 += IDLE_ROWS) {
      if (!alive()) throw new Unfinished();
      const row1 = Math.min(REG_N, row0 + IDLE_ROWS);
      const { reg } = await this.#rows(edges, row0, row1, { alive, low: true });
      whole.set(reg, row0 * REG_N * 4);
    }
    return whole;
  }

  #rows([w, s, e, n]: GeoBox, row0: number, row1: number, options: CallOptions) {
    const cov = this.#parts.coverage;
    return this.#ask<'cell'>({ op: 'cell', w, s, e, n, size: REG_N, cov, row0, row1 }, options);
  }

  async #ask<Op extends keyof Answers>(
    work: Parameters<AvyQueue['call']>[0] & { readonly op: Op },
    options: CallOptions,
  ): Promise<Answers[Op]> {
    const reply: AvyReply = await this.#parts.queue.call(work, options);
    if ('error' in reply || 'cancelled' in reply || !options.alive?.()) throw new Unfinished();
    return reply as Answers[Op];
  }

  async #bring<Tex extends Texture>(texture: Tex, alive: Alive, work?: AvyWork): Promise<Tex> {
    const { upload } = this.#parts;
    const priority = work?.low ? IDLE : FOREGROUND;
    const isTaken = (await upload?.(texture, priority, alive)) !== false;
    if (isTaken && alive()) return texture;
    texture.dispose();
    throw new Unfinished();
  }

  /** A request that the map waits for never joins one that waits for idle time. */
  async #load<Entry extends object>(
    cache: LRU<Entry>,
    key: string,
    load: () => Promise<Entry>,
    work?: AvyWork,
  ): Promise<Entry | null> {
    const name = `${cache === (this.ter as object) ? 'ter' : 'reg'} ${key}`;
    const running = cache.pending.get(key);
    if (!work?.low && running && running === this.#idleLoads.get(name)) {
      cache.pending.delete(key);
      this.#idleLoads.delete(name);
    }
    const isNew = !cache.pending.has(key);
    const loading = cache.load(key, load);
    if (work?.low && isNew) this.#idleLoads.set(name, loading);
    try {
      return await loading;
    } catch {
      return null;
    } finally {
      if (this.#idleLoads.get(name) === loading) this.#idleLoads.delete(name);
    }
  }
}

/** An entry holds its texture and bytes, and nothing of whoever asked for it. */
function owned<Parts extends { readonly tex: Texture }>(parts: Parts) {
  const entry = {
    ...parts,
    dead: false,
    dispose() {
      entry.dead = true;
      parts.tex.userData.dead = true;
      parts.tex.dispose();
    },
  };
  return entry;
}
