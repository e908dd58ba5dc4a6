// A layer of lines on the ground, read in tiles around the look point while it is on. Each kind of lines derives
// from it: it has to say how a tile becomes lines, how each looks and what it is called, and may replace the
// other members up to `isBlack`. The manager of the extras calls the rest.
import { fetchVec } from '../../core/net/downloads.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import type { RegionId } from '../../geo/regions.ts';
import { smoothstep } from '../../geo/smoothstep.ts';
import { Draped } from '../../ground/draped/draped.ts';
import { type CountedPose, poseMoved } from '../../map/camera/pose-moved.ts';
import type { DrawnLine } from './line-feature.ts';
import {
  type LineAddresses,
  LineFiles,
  type LineLayerIndex,
  type LineReader,
} from './line-files.ts';
import type { LineGround, LineLayerApi } from './line-layer-api.ts';
import type { LineStyle } from './line-style.ts';
import { tilesAround } from './wanted-tiles.ts';

export interface LineOverlayOptions<Line extends DrawnLine> extends Partial<LineAddresses> {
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
  readonly files?: LineFiles<readonly Line[]>;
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

/** Metres. Heights are NaN while the ground there has not come. */
export interface LineFacts<Line> {
  readonly feat: Line;
  /** Of all pieces that it is mapped in, and how many they are. */
  readonly length: number;
  readonly pieces: number;
  readonly top: number;
  readonly bottom: number;
  readonly drop: number;
}

const REFRESH_MS = 220;
/** Lines are gone a little before the ground under them fades into the haze. */
const FOG_NEAR = 0.85;
const FOG_FAR = 0.9;
const VISIBLE_ALPHA = 0.05;

export abstract class LineOverlay<Line extends DrawnLine = DrawnLine> implements LineReader {
  readonly kind: string;
  readonly api: LineLayerApi;
  readonly files: LineFiles<readonly Line[]>;
  readonly line: Draped;
  on = false;
  /** How far the layer has faded with the distance of the view, from 0 to 1. */
  alpha = 1;
  /** What is drawn. Another list whenever that changes, so that its identity tells. */
  feats: readonly Line[] = [];
  /** A surface cut of the drawn lines is owed. */
  cutWanted = false;

  /** Of what `feats` was made from; empty for a refresh that draws anew in any case. */
  #signature = '';
  #cancelTimer: (() => void) | null = null;
  /** The last refresh's view. */
  #last: CountedPose | null = null;
  #counted: CountedPose | null = null;
  #wasMoving = false;

  constructor(options: LineOverlayOptions<Line>) {
    const { kind, label, api, extra = kind, width = 2.8, rimAlpha } = options;
    const folder = `places/overlays/${kind}`;
    this.kind = kind;
    this.api = api;
    this.files =
      options.files ??
      new LineFiles({
        kind,
        label,
        extra,
        root: api.root,
        clock: api.clock,
        read: fetchVec,
        addresses: {
          indexUrl: (region) => `${folder}/${region}/index.json`,
          tileUrl: (region, key) => `${folder}/${region}/${key}.json`,
          ...options,
        },
        decode: (json, key, index) => this.decodeTile(json, key, index),
      });
    this.files.readers.add(this);
    this.line = new Draped(api.scene, {
      width,
      partial: true,
      outlinePad: 2.6,
      outlineAlpha: rimAlpha,
      fog: { ts: api.ts, near: FOG_NEAR, far: FOG_FAR },
    });
    whenOnline(() => this.files.retry());
  }

  // What each kind of lines says of itself.

  /** A tile's JSON as it came. Each line needs an id of its own and two points. */
  abstract decodeTile(json: unknown, key: string, index: LineLayerIndex): readonly Line[];
  abstract styleOf(line: Line): LineStyle;
  /** What kind of thing the line is, in the reader's language. */
  abstract labelOf(line: Line): string;

  /** Metres around the look point within which tiles are wanted, with the camera `d` metres away. */
  reach(d: number): number {
    return Math.max(6000, Math.min(22_000, 1.1 * d));
  }

  /** What else the drawn lines depend on: they are chosen and styled anew when this text changes. */
  sigExtra(_d: number): string {
    return '';
  }

  /** Which of the loaded lines to draw. */
  select(lines: readonly Line[], _d: number): readonly Line[] {
    return lines;
  }

  loadIndex(region: RegionId): Promise<LineLayerIndex | null> {
    return this.files.loadIndex(region);
  }

  /** Keys of the index, in the order in which they are to be read. */
  wantedTiles({ boxes }: LineLayerIndex, lon: number, lat: number, reachM: number): string[] {
    return tilesAround(boxes, lon, lat, reachM);
  }

  /** The pieces that are one with a drawn line, itself among them: they glow and are measured together. */
  partsOf(index: number): readonly number[] {
    return [index];
  }

  /** The drawn lines lie on new ground. */
  protected laid(_ground: LineGround): void {}

  /** As "#rrggbb". */
  colourOf(line: Line): string {
    return `#${this.styleOf(line).color.toString(16).padStart(6, '0')}`;
  }

  /** So dark that a sample of its colour needs a light rim. */
  isBlack(line: Line): boolean {
    return this.styleOf(line).halo ?? false;
  }

  // What the manager of the extras calls.

  setOn(on: boolean): void {
    if (on === this.on) return;
    this.on = on;
    if (on) this.schedule(0);
    else this.#clear();
  }

  /** Before each drawn frame; the size in CSS pixels. `hide`: something else has the map for itself. */
  frame(w: number, h: number, pixelRatio: number, exag: number, hide = false): void {
    this.line.frame(w, h, pixelRatio, exag);
    if (!this.on) return;
    const { fade, target, viewDist } = this.api;
    const d = viewDist();
    this.alpha = hide ? 0 : 1 - smoothstep(d, fade.d0, fade.d1);
    this.line.setAlpha(this.alpha);
    if (hide || d >= fade.d1) return;
    const { x, z } = target();
    const pose = { x, z, d };
    const isMoving = poseMoved(this.#counted, pose);
    if (isMoving) this.#counted = pose;
    const hasSettled = this.#wasMoving && !isMoving;
    this.#wasMoving = isMoving;
    if (!this.#hasLeft(pose)) return;
    // Frames of a view at rest, such as those for ground that comes, put nothing off.
    if (hasSettled) this.schedule(0);
    else if (isMoving || !this.#cancelTimer) this.schedule();
  }

  /** The ground under the lines has changed. */
  redrape(): void {
    const ground = this.api.ts();
    if (!this.on || !this.feats.length || !ground) return;
    if (!this.line.redrape((x, z) => ground.finestHeightAt(x, z))) return;
    this.laid(ground);
    this.api.poke();
  }

  cutOwed(): boolean {
    return this.cutWanted && this.on && this.feats.length > 0;
  }

  /** Lays the lines close on the drawn ground, for so many milliseconds. Only while the camera rests. */
  cutSlice(_budgetMs = 5): { done: boolean; changed: boolean } {
    return { done: true, changed: false };
  }

  /** A flight will end there, with the camera `d` metres away: its tiles may come meanwhile. */
  async prefetch(lon: number, lat: number, d: number): Promise<void> {
    const region = this.api.region();
    if (!this.on || !region || !(d < this.api.fade.d1)) return;
    const index = await this.loadIndex(region);
    if (!index || !this.on || region !== this.api.region()) return;
    for (const key of this.wantedTiles(index, lon, lat, this.reach(d))) {
      void this.files.loadTile(region, key, index);
    }
  }

  /** Another range: forgets what was read for the last. */
  relocate(): void {
    this.files.relocate();
    this.#clear();
    this.#last = null;
    this.schedule(0);
  }

  /** Something of the layer is to be seen. */
  get visible(): boolean {
    return this.on && this.alpha > VISIBLE_ALPHA && this.feats.length > 0;
  }

  /** The line nearest to a point of the window, within a radius, that no mountain hides. */
  pick(_x: number, _y: number, _radius: number): LineHit<Line> | null {
    return null;
  }

  /** By its place in `feats`; null for none there. */
  describe(_index: number): LineFacts<Line> | null {
    return null;
  }

  /** Lights a line with all its parts; -1 lights none. */
  setHover(_index: number): void {}

  dispose(): void {
    this.#cancelTimer?.();
    this.files.readers.delete(this);
    this.line.dispose();
  }

  // What the layer does by itself.

  /** Looks soon what is wanted and what there is to draw. The last call counts. */
  schedule(waitMs = REFRESH_MS): void {
    if (!this.on) return;
    this.#cancelTimer?.();
    this.#cancelTimer = this.api.clock.after(waitMs, () => {
      this.#cancelTimer = null;
      void this.refresh();
    });
  }

  /** Chooses and styles the lines anew. */
  restyle(): void {
    this.#signature = '';
    this.schedule(0);
  }

  async refresh(): Promise<void> {
    const view = this.#viewNow();
    if (!view) return;
    const { region, lon, lat, d } = view;
    const index = await this.loadIndex(region);
    if (!index || !this.on || region !== this.api.region()) return;
    const wanted = this.wantedTiles(index, lon, lat, this.reach(d));
    for (const key of wanted) void this.files.loadTile(region, key, index);
    const { tiles } = this.files;
    const loaded = wanted.filter((key) => tiles.has(key)).sort();
    const signature = [...loaded, this.sigExtra(d)].join();
    if (signature === this.#signature) return;
    this.#signature = signature;
    const lines = new Map<string, Line>();
    for (const line of loaded.flatMap((key) => tiles.get(key) ?? [])) {
      if (!lines.has(line.id)) lines.set(line.id, line);
    }
    this.#draw(this.select([...lines.values()], d));
  }

  /** Null while the layer has nothing to draw, or no ground to draw it on. */
  #viewNow() {
    const { api } = this;
    const [region, frame, d] = [api.region(), api.frame(), api.viewDist()];
    if (!this.on || !region || !frame || !api.ts() || d >= api.fade.d1) return null;
    const { x, z } = api.target();
    this.#last = { x, z, d };
    const [lon, lat] = frame.toGeo(x, z);
    return { region, lon, lat, d };
  }

  #draw(lines: readonly Line[]): void {
    const [ground, frame] = [this.api.ts(), this.api.frame()];
    if (!ground || !frame) return;
    this.feats = lines;
    this.line.setData(
      lines.map((line) => ({ lon: line.lon, lat: line.lat, ...this.styleOf(line) })),
    );
    this.line.place(frame, (x, z) => ground.finestHeightAt(x, z));
    this.laid(ground);
    this.api.poke();
  }

  #hasLeft({ x, z, d }: CountedPose): boolean {
    const last = this.#last;
    return (
      !last ||
      Math.hypot(x - last.x, z - last.z) > 0.2 * this.reach(last.d) ||
      d > 1.6 * last.d ||
      d < last.d / 1.6
    );
  }

  #clear(): void {
    this.line.clear();
    this.feats = [];
    this.#signature = '';
    this.cutWanted = false;
    this.api.poke();
  }
}
