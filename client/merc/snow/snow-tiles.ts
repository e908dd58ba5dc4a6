// Snow pictures that were published ready-made for the scene's tiles: for measurements, with `snowtiles=1` in the address.
// Only the picture: every number that people read comes from the forecast's own cells, and so does the picture where a
// tile is missing.
import type { Clock } from '../../core/runtime.ts';
import { key } from '../../geo/mercator.ts';
import type { PicturedDay, SnowDay, SnowPictures } from '../../ground/cells/cell-source.ts';
import { FIELD_SIZE, HALF_NODATA } from '../node-fields.ts';
import { fetchPackedTile, type Halves } from './packed-tile.ts';

const SNOW_ZMIN = 7;
/** Deeper nodes show a part of a tile of this level. */
const SNOW_ZMAX = 13;
const FAIL_RETRY_MS = 15_000;
/** Past the time itself, so that the tile may be asked for then. */
const RETRY_MARGIN_MS = 5;
const MAX_TILES = 768;

interface PublishedDay extends SnowDay {
  readonly base: string;
}

/** The part of a tile that a node covers: its corner and side in texels. */
export interface SnowTileSource {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  readonly ox: number;
  readonly oy: number;
  readonly n: number;
}

interface DisplayManifest {
  readonly kind?: string;
  readonly layout?: string;
  readonly tiles?: Readonly<Record<string, unknown>>;
  readonly packs?: Readonly<Record<string, { url: string }>>;
}

type Tile = { readonly u16: Halves } | { readonly failedMs: number } | 'loading';

export interface SnowTilesOptions {
  /** Null when the day has none. */
  readonly fetchJSON: (url: string) => Promise<unknown>;
  readonly loadTile: (url: string) => Promise<Halves>;
  readonly loadPackedRange?: typeof fetchPackedTile;
  readonly clock: Pick<Clock, 'after' | 'ticksMs'>;
  readonly onChange?: () => void;
  readonly maxTiles?: number;
}

export function snowSource(z: number, x: number, y: number): SnowTileSource | null {
  if (z < SNOW_ZMIN) return null;
  if (z <= SNOW_ZMAX) return { z, x, y, ox: 0, oy: 0, n: FIELD_SIZE };
  const parts = 2 ** (z - SNOW_ZMAX);
  const n = FIELD_SIZE / parts;
  if (n < 1) return null;
  return {
    z: SNOW_ZMAX,
    x: Math.floor(x / parts),
    y: Math.floor(y / parts),
    ox: (x % parts) * n,
    oy: (y % parts) * n,
    n,
  };
}

/** A square of a tile at full size; the whole tile is not copied. */
export function extractSub(u16: Halves, ox: number, oy: number, n: number): Halves {
  if (n === FIELD_SIZE) return u16;
  const out = new Uint16Array(FIELD_SIZE * FIELD_SIZE);
  const share = n / FIELD_SIZE;
  for (let y = 0, at = 0; y < FIELD_SIZE; y++) {
    const row = (oy + Math.floor(y * share)) * FIELD_SIZE + ox;
    for (let x = 0; x < FIELD_SIZE; x++, at++) out[at] = u16[row + Math.floor(x * share)];
  }
  return out;
}

let noData: Halves | undefined;

function isUsable(manifest: unknown): manifest is DisplayManifest & { tiles: object } {
  const { kind, tiles, layout } = (manifest ?? {}) as DisplayManifest;
  const isKnown = layout === undefined || layout === 'packed-v1';
  return kind === 'merc-display' && typeof tiles === 'object' && tiles !== null && isKnown;
}

export class SnowTiles implements SnowPictures {
  rev = 0;
  days: { readonly A: PublishedDay | null; readonly B: PublishedDay | null } = { A: null, B: null };
  readonly stats = { tilesLoaded: 0, tilesFailed: 0, manifests: 0, missingManifests: 0, hits: 0 };
  /** By address, the least recently used first. */
  readonly tiles = new Map<string, Tile>();
  readonly #options: SnowTilesOptions;
  /** By day; null for none, or none yet. */
  readonly #manifests = new Map<string, DisplayManifest | null>();
  readonly #retries = new Map<string, () => void>();
  #disposed = false;

  constructor(options: SnowTilesOptions) {
    this.#options = options;
  }

  static dayOf(root?: string, date?: string, run?: string): PublishedDay | null {
    if (!root || !date || !run) return null;
    return { key: [root, date, run].join('|'), base: `${root}/merc/dezorozer_30m/${date}/${run}` };
  }

  showDays(dataRoot: string | null, day: PicturedDay | null, base: PicturedDay | null): void {
    // Snow that stations have corrected has no ready-made pictures.
    const published = (each: PicturedDay | null) =>
      each?.fine && !each.fine.root
        ? SnowTiles.dayOf(dataRoot ?? undefined, each.date, each.fine.run)
        : null;
    const [a, b] = [published(day), published(base)];
    // Two days are subtracted on a grid that both have, and only the cells can average one.
    const isWhole = !base || (a && b);
    this.setDays(isWhole ? a : null, isWhole ? b : null);
  }

  /** Null for a day whose snow the cells draw. */
  setDays(a: PublishedDay | null, b: PublishedDay | null): void {
    if (a?.key === this.days.A?.key && b?.key === this.days.B?.key) return;
    this.days = { A: a, B: b };
    for (const day of [a, b]) if (day && !this.#manifests.has(day.key)) void this.#findDay(day);
    this.rev++;
  }

  nodeField(which: 'A' | 'B', z: number, x: number, y: number) {
    const day = this.days[which];
    const source = snowSource(z, x, y);
    const manifest = day && this.#manifests.get(day.key);
    if (!day || !source || !manifest?.tiles) return null;
    const { ox, oy, n } = source;
    const name = key(source.z, source.x, source.y);
    const part = n < FIELD_SIZE ? `@${ox},${oy},${n}` : '';
    const sig = `snow|${day.key}|${name}${part}`;
    if (!Object.hasOwn(manifest.tiles, name)) {
      noData ??= new Uint16Array(FIELD_SIZE * FIELD_SIZE).fill(HALF_NODATA);
      return { sig, u16: noData };
    }
    const tile = this.#tileOf(day, manifest, name, source.z);
    if (!tile) return null;
    return {
      sig,
      /** Cut only when it is read: every pass asks for the signature of every node. */
      get u16() {
        return extractSub(tile, ox, oy, n);
      },
    };
  }

  dispose(): void {
    this.#disposed = true;
    this.tiles.clear();
    this.#manifests.clear();
    this.days = { A: null, B: null };
    for (const cancel of this.#retries.values()) cancel();
    this.#retries.clear();
  }

  #changed(): void {
    this.rev++;
    if (!this.#disposed) this.#options.onChange?.();
  }

  /** Once for each day: a set that could not be read stays unused. */
  async #findDay(day: PublishedDay): Promise<void> {
    this.#manifests.set(day.key, null);
    const manifest = await this.#options.fetchJSON(`${day.base}/manifest.json`).catch(() => null);
    if (this.#disposed) return;
    if (isUsable(manifest)) {
      this.#manifests.set(day.key, manifest);
      this.stats.manifests++;
    } else this.stats.missingManifests++;
    this.#changed();
  }

  #tileOf(
    { base }: PublishedDay,
    { layout, tiles, packs }: DisplayManifest,
    name: string,
    z: number,
  ): Halves | null {
    const { loadTile, loadPackedRange = fetchPackedTile, clock } = this.#options;
    let address = `${base}/${name}.nq.gz`;
    let load = () => loadTile(address);
    if (layout) {
      const range = tiles?.[name];
      const pack = packs?.[z];
      if (!Array.isArray(range) || range.length !== 2 || !pack) return null;
      const [offset, length] = range;
      const url = `${base}/${pack.url}`;
      address = `${url}#${offset},${length}`;
      load = () => loadPackedRange(url, offset, length);
    }
    const tile = this.tiles.get(address);
    if (tile === 'loading') return null;
    if (tile && 'u16' in tile) {
      this.tiles.delete(address);
      this.tiles.set(address, tile);
      this.stats.hits++;
      return tile.u16;
    }
    if (!tile || clock.ticksMs() - tile.failedMs >= FAIL_RETRY_MS) void this.#load(address, load);
    return null;
  }

  async #load(address: string, load: () => Promise<Halves>): Promise<void> {
    this.tiles.delete(address);
    this.tiles.set(address, 'loading');
    this.#retries.get(address)?.();
    this.#retries.delete(address);
    try {
      const u16 = await load();
      if (this.#disposed) return;
      if (u16.length !== FIELD_SIZE * FIELD_SIZE) {
        throw new Error(`snow tile ${address}: not 128 x 128`);
      }
      this.tiles.set(address, { u16 });
      this.stats.tilesLoaded++;
    } catch (error) {
      if (this.#disposed) return;
      // Nobody wanted it any more: it is asked for again when somebody does.
      if ((error as { stale?: boolean }).stale) this.tiles.delete(address);
      else this.#fail(address);
    }
    const { maxTiles = MAX_TILES } = this.#options;
    for (const oldest of this.tiles.keys()) {
      if (this.tiles.size <= maxTiles) break;
      this.tiles.delete(oldest);
    }
    this.#changed();
  }

  /** A still camera asks for nothing by itself: it is woken when the tile may be tried again. */
  #fail(address: string): void {
    const { clock } = this.#options;
    this.tiles.set(address, { failedMs: clock.ticksMs() });
    this.stats.tilesFailed++;
    const wake = () => {
      this.#retries.delete(address);
      const tile = this.tiles.get(address);
      if (tile && tile !== 'loading' && 'failedMs' in tile) this.#changed();
    };
    this.#retries.set(address, clock.after(FAIL_RETRY_MS + RETRY_MARGIN_MS, wake));
  }
}
