// A layer of lines on the ground, read in tiles around the look point while it is on. Each kind of lines derives
// from it: it has to say how a tile becomes lines, how each looks and what it is called, and may replace the
// other members up to `ropeOf`. The manager of the extras calls the rest.
import { fetchVec } from '../../core/net/downloads.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import type { IsLate } from '../../core/slices.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import type { RegionId } from '../../geo/regions.ts';
import { smoothstep } from '../../geo/smoothstep.ts';
import { Draped } from '../../ground/draped/draped.ts';
import type { DrapedPoly, DrapedPolyState } from '../../ground/draped-line.ts';
import { onRest } from '../../map/camera/on-rest.ts';
import type { CountedPose } from '../../map/camera/pose-moved.ts';
import {
  ARRIVAL_MS,
  type TileAddresses,
  TileFiles,
  type TileIndex,
  type TileReader,
} from '../files/tile-files.ts';
import { hasLeft, tilesAround } from '../files/wanted-tiles.ts';
import { type ChosenLines, LaidLines } from './laid-lines.ts';
import { factsOf, type LineFacts } from './line-facts.ts';
import type { DrawnLine } from './line-feature.ts';
import type { LineGround, LineLayerApi } from './line-layer-api.ts';
import type { LineStyle } from './line-style.ts';
import { type DrawnPath, isHidden, linesUnder } from './lines-under.ts';

export interface LineOverlayOptions<Line extends DrawnLine> extends Partial<TileAddresses> {
  /** Names the folder of its files, unless their addresses are given. */
  readonly kind: string;
  /** What the download indicator calls them. */
  readonly label: string;
  readonly api: LineLayerApi;
  /** The map extra whose files come first once a person switches it on; the kind unless given. */
  readonly extra?: string;
  /** CSS pixels of a line whose `wmul` is 1. */
  readonly width?: number;
  /** For layers that draw the same files. */
  readonly files?: TileFiles<readonly Line[]>;
  /** How dark the rim of the lines is, 0 to 1. */
  readonly rimAlpha?: number;
}

/** A line under a point of the screen. */
export interface LineHit<Line> {
  readonly feat: Line;
  /** Its place in `feats`, which holds until `feats` is another list. Keep the line, not this. */
  readonly index: number;
  /** CSS pixels. */
  readonly dist: number;
}

const REFRESH_MS = 220;
/** While tiles still come, the lines are laid out anew at most this often. */
const REBUILD_MS = 250;
/** Lines are gone a little before the ground under them fades into the haze. */
const FOG_NEAR = 0.85;
const FOG_FAR = 0.9;
const VISIBLE_ALPHA = 0.05;
/** Far ski areas would else be nothing but lines. */
const THIN_OUT = [5000, 20_000, 0.6] as const;
/** While somebody waits for lines, what fails is asked for again at once. */
const MOST_TRIES = 2;
/** Of the lines near a point, so many are tried for one that no mountain hides. */
const SIGHT_TESTS = 4;

export abstract class LineOverlay<Line extends DrawnLine = DrawnLine> implements TileReader {
  readonly kind: string;
  readonly api: LineLayerApi;
  readonly files: TileFiles<readonly Line[]>;
  readonly line: Draped;
  on = false;
  /** How far the layer has faded with the distance of the view, from 0 to 1. */
  alpha = 1;
  /** What is drawn. Another list whenever that changes, so that its identity tells. */
  feats: readonly Line[] = [];

  readonly #laidLines: LaidLines;
  /** Of what `feats` was made from; empty for a refresh that draws anew in any case. */
  #signature = '';
  #builtMs = Number.NEGATIVE_INFINITY;
  #cancelTimer: (() => void) | null = null;
  #dueMs = 0;
  /** The last refresh's view. */
  #last: CountedPose | null = null;
  readonly #followToRest: (view: CountedPose) => void;
  /** The last refresh's `sigExtra`. */
  #extra = '';
  /** Tiles around the last refresh's look point. */
  #wanted: ReadonlySet<string> = new Set();
  /** Tiles where the flight that is under way will end. */
  #ahead: ReadonlySet<string> = new Set();
  #isToldMissing = false;
  readonly #stopListening: () => void;

  constructor(options: LineOverlayOptions<Line>) {
    const { kind, label, api, extra = kind, width = 2.8, rimAlpha } = options;
    this.kind = kind;
    this.api = api;
    this.files =
      options.files ??
      new TileFiles({
        kind,
        label,
        extra,
        root: api.root,
        clock: api.clock,
        read: api.read ?? fetchVec,
        addresses: options,
        decode: (json, key, index) => this.decodeTile(json, key, index),
      });
    this.files.readers.add(this);
    this.line = new Draped(api.scene, {
      width,
      partial: true,
      askFrame: () => api.poke(),
      outlinePad: 2.6,
      outlineAlpha: rimAlpha,
      thinOut: THIN_OUT,
      fog: { ts: api.ts, near: FOG_NEAR, far: FOG_FAR },
    });
    this.#laidLines = new LaidLines(this.line, api, (ground, isLate) => this.laid(ground, isLate));
    this.#followToRest = onRest(api.clock, () => void this.refresh());
    this.#stopListening = whenOnline(() => this.files.retry());
  }

  // What each kind of lines says of itself.

  /** A tile's JSON as it came. Each line needs an id of its own and two points. */
  abstract decodeTile(json: unknown, key: string, index: TileIndex): readonly Line[];
  abstract styleOf(line: Line): LineStyle;
  /** What kind of thing the line is, in the reader's language. */
  abstract labelOf(line: Line): string;

  /** Metres around the look point within which tiles are wanted, with the camera `d` metres away. */
  reach(d: number): number {
    return Math.max(6000, Math.min(22_000, 1.1 * d));
  }

  /** What else the drawn lines depend on: asked in each frame, and they are chosen and styled anew when it changes. */
  sigExtra(_d: number): string {
    return '';
  }

  /** Which of the loaded lines to draw. */
  select(lines: readonly Line[], _d: number): readonly Line[] {
    return lines;
  }

  loadIndex(region: RegionId): Promise<TileIndex | null> {
    return this.files.loadIndex(region);
  }

  /** Keys of the index, in the order in which they are to be read. */
  wantedTiles({ boxes }: TileIndex, lon: number, lat: number, reachM: number): string[] {
    return tilesAround(boxes, lon, lat, reachM);
  }

  /** The pieces that are one with a drawn line, itself among them: they glow and are measured together. */
  partsOf(index: number): readonly number[] {
    return [index];
  }

  /** The drawn lines lie on new ground: what hangs on them follows, in slices. */
  protected *laid(_ground: LineGround, _isLate: IsLate): Generator<void, void> {}

  /** Nothing is drawn any more. */
  protected cleared(): void {}

  /** Where a line is drawn that does not lie on the ground, as it looks at this moment. */
  protected ropeOf(_index: number): DrawnPath | null {
    return null;
  }

  // What the manager of the extras calls.

  setOn(on: boolean): void {
    if (on === this.on) return;
    this.on = on;
    if (!on) {
      this.#clear();
      return;
    }
    // Whoever switches it on waits for no pause, and is told when that fails too.
    this.#isToldMissing = false;
    this.files.retry();
    this.schedule(0);
  }

  /** Before each drawn frame; the size in CSS pixels. `hide`: something else has the map for itself. */
  frame(w: number, h: number, pixelRatio: number, exag: number, hide = false): void {
    if (!this.on) return;
    this.line.frame(w, h, pixelRatio, exag);
    const { fade, target, viewDist } = this.api;
    const d = viewDist();
    this.alpha = hide ? 0 : 1 - smoothstep(d, fade.d0, fade.d1);
    this.line.setAlpha(this.alpha);
    if (hide || d >= fade.d1) return;
    const last = this.#last;
    const { x, z } = target();
    const view = { x, z, d };
    const isOther = !last || hasLeft(last, view, this.reach(last.d));
    if (isOther || this.sigExtra(d) !== this.#extra) this.schedule();
    this.#followToRest(view);
  }

  /** Shows some more of the lines that come into view; false once all of them are there. */
  showMore(): boolean {
    return this.on && this.line.showMore();
  }

  /** The ground under the lines may have changed. */
  redrape(): void {
    if (this.on && this.feats.length) this.#laidLines.redrape();
  }

  cutOwed(): boolean {
    return this.#laidLines.cutWanted && this.on && this.feats.length > 0;
  }

  /** Lays the lines close on the drawn ground, for so many milliseconds. Only while the camera rests. */
  cutSlice(budgetMs = 5): { done: boolean; changed: boolean } {
    return this.#laidLines.cutSlice(budgetMs);
  }

  /** A flight will end there, with the camera `d` metres away: its tiles may come meanwhile. */
  async prefetch(lon: number, lat: number, d: number): Promise<void> {
    const region = this.api.region();
    if (!this.on || !region || !(d < this.api.fade.d1)) return;
    const index = await this.loadIndex(region);
    if (!index || !this.on || region !== this.api.region()) return;
    const wanted = this.wantedTiles(index, lon, lat, this.reach(d));
    this.#ahead = new Set(wanted);
    for (const key of wanted) void this.files.loadTile(region, key, index);
  }

  /** Another range: forgets what was read for the last. */
  relocate(): void {
    this.files.relocate();
    this.#clear();
    this.#last = null;
    this.#isToldMissing = false;
    this.schedule(0);
  }

  /** Something of the layer is to be seen. */
  get visible(): boolean {
    return this.on && this.alpha > VISIBLE_ALPHA && this.feats.length > 0;
  }

  /** The line nearest to a point of the window, within a radius, that no mountain hides. */
  pick(x: number, y: number, radius: number): LineHit<Line> | null {
    if (!this.visible) return null;
    const { polys, shared } = this.line;
    const { res, exag, liftBase, liftDist } = shared;
    const view = {
      camera: this.api.camera,
      width: res.value.x,
      height: res.value.y,
      exag: exag.value,
      liftBase: liftBase.value,
      liftDist: liftDist.value,
    };
    const ropeOf = (index: number) => this.ropeOf(index);
    const ground = this.api.ts();
    const hit = linesUnder(polys, ropeOf, view, x, y, radius)
      .slice(0, SIGHT_TESTS)
      .find(({ index, at }) => {
        const line = polys[index] as DrapedPolyState;
        return !ground || !isHidden(line, at, view, ground);
      });
    return hit ? { ...hit, feat: this.feats[hit.index] as Line } : null;
  }

  /**
   * Each line of the tiles under the points, drawn already or not, and however far away the camera is; none while
   * the layer is off. Waits for tiles that are being read, but not longer than that.
   */
  async linesAt(points: readonly LonLat[], waitMs: number): Promise<readonly Line[]> {
    const region = this.api.region();
    if (!this.on || !region) return [];
    let giveUp = () => {};
    const late = new Promise<void>((resolve) => {
      giveUp = this.api.clock.after(waitMs, resolve);
    });
    const found = () => {
      const { index, tiles } = this.files;
      return index ? keysUnder(index, points).map((key) => tiles.get(key)) : [undefined];
    };
    const read = async () => {
      for (let tries = 0; tries < MOST_TRIES && found().includes(undefined); tries++) {
        this.files.retry();
        await this.readAt(points);
      }
    };
    await Promise.race([read(), late]);
    giveUp();
    const lines = found().flatMap((tile) => tile ?? []);
    return [...new Map(lines.map((line) => [line.id, line])).values()];
  }

  /** Reads the tiles under the points, also of a layer that is off. */
  async readAt(points: readonly LonLat[]): Promise<void> {
    const region = this.api.region();
    const index = region && (await this.loadIndex(region));
    if (!index) return;
    const keys = keysUnder(index, points);
    const reader = { schedule: () => {}, keeps: (key: string) => keys.includes(key) };
    this.files.readers.add(reader);
    try {
      await Promise.all(keys.map((key) => this.files.loadTile(region, key, index)));
    } finally {
      this.files.readers.delete(reader);
    }
  }

  /** By its place in `feats`; null for none there. */
  describe(index: number): LineFacts<Line> | null {
    const feat = this.feats[index];
    if (!feat) return null;
    const pieces = this.partsOf(index).flatMap((part) => {
      const [line, drawn] = [this.feats[part], this.line.polys[part]];
      return line && drawn ? [{ line, drawn }] : [];
    });
    return factsOf(feat, pieces, (x, z) => this.api.ts()?.finestResAt(x, z) || Infinity);
  }

  /** Lights a line with all its parts; -1 lights none. It goes out when `feats` is another list. */
  setHover(index: number): void {
    if (this.light(this.feats[index] ? index : -1)) this.api.poke();
  }

  /** True when it changed. */
  protected light(index: number): boolean {
    const parts = index < 0 ? [] : this.partsOf(index);
    return this.line.setHighlight(parts.length > 1 ? parts : index);
  }

  dispose(): void {
    this.on = false;
    this.#stopListening();
    this.#cancelTimer?.();
    this.#laidLines.clear();
    this.files.readers.delete(this);
    this.line.dispose();
  }

  // What the layer does by itself.

  /** Looks after that time, or sooner, what is wanted and what there is to draw. */
  schedule(waitMs = REFRESH_MS): void {
    const { clock } = this.api;
    const dueMs = clock.ticksMs() + waitMs;
    if (!this.on || (this.#cancelTimer && this.#dueMs <= dueMs)) return;
    this.#cancelTimer?.();
    this.#dueMs = dueMs;
    this.#cancelTimer = clock.after(waitMs, () => {
      this.#cancelTimer = null;
      void this.refresh();
    });
  }

  /** Chooses and styles the lines anew. */
  restyle(): void {
    this.#signature = '';
    this.schedule(0);
  }

  keeps(key: string): boolean {
    return this.on && (this.#wanted.has(key) || this.#ahead.has(key));
  }

  failed(): void {
    if (this.on && !this.#isToldMissing) this.api.tellMissing();
    this.#isToldMissing = true;
  }

  async refresh(): Promise<void> {
    const view = this.#viewNow();
    if (!view) return;
    const { region, lon, lat, d } = view;
    const index = await this.loadIndex(region);
    if (!index || !this.on || region !== this.api.region()) return;
    const wanted = this.wantedTiles(index, lon, lat, this.reach(d));
    this.#wanted = new Set(wanted);
    if (this.api.still()) this.#ahead = new Set();
    for (const key of wanted) void this.files.loadTile(region, key, index);
    const { tiles } = this.files;
    const loaded = wanted.filter((key) => tiles.has(key)).sort();
    this.#extra = this.sigExtra(d);
    const signature = [...loaded, this.#extra].join();
    if (signature === this.#signature) {
      this.redrape();
      return;
    }
    const restMs = this.#builtMs + REBUILD_MS - this.api.clock.ticksMs();
    const isMoreComing = wanted.some((key) => this.files.isPending(key));
    if (this.#laidLines.isBusy) this.#laidLines.hurry();
    if (this.#laidLines.isBusy || (this.feats.length && isMoreComing && restMs > 0)) {
      this.schedule(Math.max(ARRIVAL_MS, Math.min(restMs, REBUILD_MS)));
      return;
    }
    this.#signature = signature;
    this.#laidLines.draw((isLate) => this.#choose(loaded, d, isLate));
  }

  /** Null while the layer has nothing to draw, or no ground to draw it on: the next frame that has asks again. */
  #viewNow() {
    const { api } = this;
    this.#last = null;
    const [region, frame, d] = [api.region(), api.frame(), api.viewDist()];
    if (!this.on || !region || !frame || !api.ts() || d >= api.fade.d1) return null;
    const { x, z } = api.target();
    this.#last = { x, z, d };
    const [lon, lat] = frame.toGeo(x, z);
    return { region, lon, lat, d };
  }

  /** The loaded lines with their looks, each once, from the first tile that holds it. */
  *#choose(keys: readonly string[], d: number, isLate: IsLate): Generator<void, ChosenLines> {
    const byId = new Map<string, Line>();
    for (const key of keys) {
      for (const line of this.files.tiles.get(key) ?? []) {
        if (!byId.has(line.id)) byId.set(line.id, line);
      }
      if (isLate()) yield;
    }
    const lines = this.select([...byId.values()], d);
    const polys: DrapedPoly[] = [];
    for (const line of lines) {
      const { lon, lat } = line;
      polys.push({ ...this.styleOf(line), lon, lat });
      if (isLate()) yield;
    }
    const drawn = () => {
      this.feats = lines;
      this.#builtMs = this.api.clock.ticksMs();
    };
    return { polys, drawn };
  }

  #clear(): void {
    this.#laidLines.clear();
    this.feats = [];
    this.#signature = '';
    this.cleared();
    this.api.poke();
  }
}

function keysUnder({ boxes }: TileIndex, points: readonly LonLat[]): string[] {
  const isUnder = ([west, south, east, north]: GeoBox) =>
    points.some(([lon, lat]) => lon >= west && lon <= east && lat >= south && lat <= north);
  return [...boxes].flatMap(([key, box]) => (isUnder(box) ? [key] : []));
}
