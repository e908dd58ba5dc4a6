// The avalanche layer on the page's side: one for the page's life, made when somebody first wants it.
// It puts together its workers, its rasters and the day's bulletins, as a table that colours regions.
import { DataTexture, FloatType, RGBAFormat, type Texture } from 'three';
import { TREELINE } from '../bulletins/danger/danger-scale.ts';
import { OUTLINES_FILE } from '../bulletins/danger/region-index.ts';
import { bulletinTable, type TableSummary } from '../bulletins/inputs/bulletin-table.ts';
import { FLAG } from '../bulletins/inputs-row.ts';
import type { Period } from '../bulletins/selected-state.ts';
import { failWords, whenOnline } from '../core/net/netcache.ts';
import type { AvyMode, AvyTier, AvyWork, AvyLayer as GroundAvyLayer } from '../ground/avy-layer.ts';
import { AFTER_RETRY_MS, type BulletinDay, type BulletinDayParts } from './day/bulletin-day.ts';
import { AvyRasters, TIERS, type Upload } from './rasters.ts';
import { type AvyPlace, AvyReader } from './readout.ts';
import { WALL_DEG } from './terrain/features.ts';
import type { Answers } from './worker/protocol.ts';
import { AvyQueue } from './worker/queue.ts';
import type { AvyReply, AvyWorkerPort } from './worker/seat.ts';

/** Outlines that could not be read are asked for again after this long. */
const OUTLINES_AGAIN_MS = 60_000;

/**
 * What ground shows that nobody rates, or not yet: its steepness. Bare ground would pass for the lowest
 * risk. Column 0 has it too, for ground outside of every region.
 */
const TERRAIN_ONLY_ROW = [1, 0, 0, FLAG.TERRAIN_ONLY];

export interface AvyLayerParts extends Pick<BulletinDayParts, 'nowMs' | 'setTimer'> {
  /** The bulletin that it colours. Stays with its owner. */
  readonly days: BulletinDay;
  /** Where the bulletins lie: absolute, without a slash at the end. */
  readonly base: string;
  /** Where the forecasts of mobile coverage lie: absolute, with a slash at the end; null for none. */
  readonly coverage: string | null;
  readonly spawn: () => AvyWorkerPort;
  readonly upload?: Upload | null;
  /** Something on the screen may look different. */
  readonly onChange?: (() => void) | null;
  /** Something that a readout shows has come. */
  readonly onData?: (() => void) | null;
  /** The reader's language. */
  readonly lang: string;
  readonly terCap?: number;
  readonly regCap?: number;
}

export interface DaySummary extends TableSummary {
  /** Nothing is rated: colours tell the steepness alone. */
  readonly terrainOnly?: true;
}

type Alive = () => boolean;

export interface NamedRegion {
  readonly id: string;
  /** In the reader's language, if there is one. */
  readonly name: string;
}

export class AvyLayer implements GroundAvyLayer {
  readonly wallDeg = WALL_DEG;
  readonly days: BulletinDay;
  readonly onData: (() => void) | null;
  readonly reader: AvyReader;
  ids: readonly (string | null)[] | null = null;
  #names: Answers['regions']['names'] = [];
  #treelines: ReadonlyMap<string | null, number> = new Map();
  /** What the last table found; null while a day is still being read. */
  summary: DaySummary | null = null;
  /** Why the outlines could not be read, for a person; empty while nothing is wrong. */
  errorWords = '';
  bulTex: Texture = tableTexture(Float32Array.from(TERRAIN_ONLY_ROW), 1);
  uniform: { value: Texture } = { value: this.bulTex };
  readonly #parts: AvyLayerParts;
  readonly #queue: AvyQueue;
  readonly #rasters: AvyRasters;
  readonly #stopListening: readonly (() => void)[];
  #ready: Promise<unknown> = Promise.resolve();
  #outlinesFailedMs = 0;
  #isDisposed = false;

  constructor(parts: AvyLayerParts) {
    const { coverage, spawn, nowMs, upload = null } = parts;
    this.#parts = parts;
    this.onData = parts.onData ?? null;
    this.reader = new AvyReader(this, parts.lang);
    this.#queue = new AvyQueue({
      spawn,
      nowMs,
      outlinesUrl: this.#outlinesUrl,
      ids: () => this.ids,
      onChange: () => parts.onChange?.(),
    });
    this.#rasters = new AvyRasters({
      queue: this.#queue,
      upload,
      coverage,
      ready: () => this.#ready,
      terCap: parts.terCap ?? 140,
      regCap: parts.regCap ?? 160,
    });
    this.days = parts.days;
    this.loadRegions();
    this.#stopListening = [
      this.days.listen((news) => (news === 'issue' ? this.rebuild() : this.onData?.())),
      whenOnline(() => {
        this.#outlinesFailedMs = 0;
        if (!this.ids) this.loadRegions();
      }),
    ];
  }

  get ter() {
    return this.#rasters.ter;
  }

  get reg() {
    return this.#rasters.reg;
  }

  get status(): 'loading' | 'ok' | 'error' {
    if (!this.ids && this.errorWords) return 'error';
    return this.days.state.loading ? 'loading' : 'ok';
  }

  /** Jobs that the map waits for. */
  get pending(): number {
    return this.#queue.pending;
  }

  get #outlinesUrl(): string {
    return `${this.#parts.base}/${OUTLINES_FILE}`;
  }

  setDay(iso: string | null): boolean {
    return this.days.setDay(iso);
  }

  /** Asks for the day again when there may be news; true when it does. */
  refreshDay(): boolean {
    const { nowMs } = this.#parts;
    const isLate =
      this.#outlinesFailedMs > 0 && nowMs() - this.#outlinesFailedMs > OUTLINES_AGAIN_MS;
    if (!this.ids && isLate && !this.#isDisposed) this.loadRegions();
    return this.days.refreshDay();
  }

  setPeriod(period: Period | null): boolean {
    return this.days.setPeriod(period);
  }

  setIdlePaused(isPaused: boolean): void {
    this.#queue.setIdlePaused(isPaused);
  }

  supports(tier: string): tier is AvyTier {
    return Object.hasOwn(TIERS, tier);
  }

  at(...place: Parameters<AvyReader['at']>): AvyPlace | null {
    return this.reader.at(...place);
  }

  regionOf(regionNumber: number): NamedRegion | null {
    const id = this.ids?.[regionNumber];
    const names = this.#names[regionNumber] ?? {};
    return id ? { id, name: names[this.#parts.lang] ?? names.en ?? id } : null;
  }

  /** Metres: what the bulletins' "treeline" means in a region. */
  treelineOf(id: string): number {
    return this.#treelines.get(id) ?? TREELINE;
  }

  cliffBelow(...place: Parameters<AvyReader['cliffBelow']>) {
    return this.reader.cliffBelow(...place);
  }

  region(...cell: Parameters<AvyRasters['region']>) {
    return this.#rasters.region(...cell);
  }

  terrain(...tile: Parameters<AvyRasters['terrain']>) {
    return this.#rasters.terrain(...tile);
  }

  async terrainRaw(
    u16: Uint16Array<ArrayBuffer>,
    N: number,
    dx: number,
    dz: number,
    mode: AvyMode,
    pn = 0,
    rs: Float32Array<ArrayBuffer> | null = null,
    { alive, low = true }: AvyWork & { readonly alive?: Alive } = {},
  ): Promise<Answers['terrain'] | null> {
    const work = { op: 'terrain', u16, N, dx, dz, mode, pn, rs } as const;
    const reply = await this.#queue.call(work, { alive, low, transfer: [u16.buffer] });
    return answered<'terrain'>(reply);
  }

  async assembleTerrain(
    tiles: readonly (Uint8Array | null)[],
    m: number,
    outSize: number,
    { alive, low = true }: AvyWork & { readonly alive?: Alive } = {},
  ): Promise<Answers['assemble'] | null> {
    if (!tiles.length || !(m > 0) || !(outSize > 0)) return null;
    const copies = tiles.map((tile) => tile && Uint8Array.from(tile));
    const transfer = copies.flatMap((tile) => (tile ? [tile.buffer] : []));
    const work = { op: 'assemble', tiles: copies, m, outSize } as const;
    return answered<'assemble'>(await this.#queue.call(work, { alive, low, transfer }));
  }

  /** Where the regions lie over both ranges, for far ground. */
  async farRaster(maxW: number): Promise<Answers['far'] | null> {
    await this.#ready.catch(() => {});
    // Cells wait for the network, and this colours the ground around them too.
    return answered<'far'>(await this.#queue.call({ op: 'far', maxW }, { front: true }));
  }

  loadRegions(): void {
    this.#outlinesFailedMs = 0;
    const url = this.#outlinesUrl;
    const load = this.#queue.call({ op: 'regions', url }, { front: true }).then((reply) => {
      const regions = answered<'regions'>(reply);
      if (regions) {
        this.ids = regions.ids;
        this.#names = regions.names;
        this.#treelines = new Map(regions.ids.map((id, k) => [id, regions.treelines[k]]));
        this.errorWords = '';
        this.rebuild();
        return;
      }
      if (this.#ready === load && !this.#isDisposed) this.#noOutlines(reply);
      throw new Error('no outlines');
    });
    this.#ready = load;
    // Whoever needs them waits for it, and hears of it there.
    load.catch(() => {});
  }

  /** Builds the day's table anew. */
  rebuild(): void {
    this.reader.forget();
    if (this.ids) {
      const { daily, state, periodShown } = this.days;
      const period = periodShown ?? this.days.period();
      const regionTl = (id: string) => this.treelineOf(id);
      const { table, summary } = bulletinTable(daily, this.ids, { period, regionTl });
      const terrainOnly = summary.rated === 0 && !state.loading;
      for (let k = 0; k < this.ids.length; k++) {
        if (!(table[4 * k] > 0)) table.set(TERRAIN_ONLY_ROW, 4 * k);
      }
      this.bulTex.dispose();
      this.bulTex = tableTexture(table, this.ids.length);
      this.uniform.value = this.bulTex;
      this.summary = state.loading ? null : { ...summary, ...(terrainOnly && { terrainOnly }) };
      this.#parts.onChange?.();
    }
    this.onData?.();
  }

  dispose(): void {
    this.#isDisposed = true;
    for (const stop of this.#stopListening) stop();
    this.#queue.dispose();
    this.#rasters.clear();
    this.bulTex.dispose();
  }

  #noOutlines(reply: AvyReply): void {
    const { nowMs, setTimer } = this.#parts;
    this.#outlinesFailedMs = nowMs();
    setTimer(() => this.refreshDay(), OUTLINES_AGAIN_MS + AFTER_RETRY_MS);
    this.errorWords = ('words' in reply && reply.words) || failWords(null);
    this.#parts.onChange?.();
    this.onData?.();
  }
}

/** The answer, unless the job was dropped or failed. */
const answered = <Op extends keyof Answers>(reply: AvyReply): Answers[Op] | null =>
  'error' in reply || 'cancelled' in reply ? null : (reply as Answers[Op]);

/** A column a region: numbers that are read one by one. */
function tableTexture(table: Float32Array<ArrayBuffer>, width: number): DataTexture {
  const texture = new DataTexture(table, width, table.length / (4 * width), RGBAFormat, FloatType);
  texture.needsUpdate = true;
  return texture;
}
