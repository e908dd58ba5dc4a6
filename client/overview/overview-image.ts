// The day's snow over a whole range in one picture, which the ground's own shader colours: the legend
// holds from the globe down to a slope. For a change of depth the picture of an earlier day lies beside.
import type { ReadMeta } from '../core/net/fetches.ts';
import type { Clock } from '../core/runtime.ts';
import type { Frame } from '../geo/frame.ts';
import { nodeKeyOf, worldRect } from '../geo/overview-geo.ts';
import type { RegionId } from '../geo/regions.ts';
import type { CellStore } from '../ground/cells/cell-store.ts';
import { EMPTY_RGBA } from '../ground/placeholders.ts';
import type { MeshUniforms } from '../ground/shader/terrain-uniforms.ts';
import type { Upload } from '../ground/upload-queue.ts';
import type { ImageUniforms, OverviewImage } from '../map/ports/overview.ts';
import {
  dmaxOf,
  folderOf,
  type OverviewDayIndex,
  type PictureFile,
  type RangePicture,
  sameBounds,
} from './day-index.ts';
import { type DayPicture, dayPicture } from './day-picture.ts';
import { imageUniforms } from './image-uniforms.ts';
import { SharpPictures } from './sharp-pictures.ts';

export interface ImageReads {
  json(url: string): Promise<unknown>;
  bitmap(url: string, bytes: number, label: string, meta?: ReadMeta): Promise<ImageBitmap>;
}

export interface OverviewImageOptions {
  readonly dataRoot: string | null;
  readonly region: RegionId;
  readonly l1Cap?: number;
  /** Beside the range on the screen, with uniforms of its own. */
  readonly own?: boolean;
  readonly upload: Upload;
  readonly clock: Pick<Clock, 'after'>;
  readonly reads: ImageReads;
}

/** A day's entry, with the folder of its files. */
interface DayEntry {
  readonly index: OverviewDayIndex;
  readonly folder: string;
  readonly range: RangePicture;
}

/** An earlier day as the change since then needs it. */
interface Base {
  readonly path: string;
  readonly picture: DayPicture;
}

/** Asked for by its path; a later one replaces it. */
interface Request {
  readonly path: string;
  readonly promise: Promise<boolean>;
}

const TEXEL_M = 250;

export class RangeImage implements OverviewImage {
  texelM = TEXEL_M;
  stats: OverviewImage['stats'] = null;
  standsIn = false;
  onL1: (() => void) | null = null;
  readonly region: RegionId;
  readonly l1Cap: number;
  U: ImageUniforms;
  #store: CellStore;
  #frame: Frame;
  #isOwn: boolean;
  #sharp: SharpPictures;
  readonly #options: OverviewImageOptions;
  #root: string | null;
  #picture: DayPicture | null = null;
  #day: DayEntry | null = null;
  #base: Base | null = null;
  /** The shown day in whole centimetres, by its address: another window needs only its other day. */
  #precise: (DayPicture & { readonly key: string }) | null = null;
  #dayRequest: Request | null = null;
  /** Of the day that has no picture, or none that could be read. */
  #lostPath: string | null | undefined;
  #baseRequest: Request | null = null;
  #dayGeneration = 0;
  #baseGeneration = 0;

  constructor(store: CellStore, frame: Frame, options: OverviewImageOptions) {
    const { region, l1Cap = 40, own = false } = options;
    this.#store = store;
    this.#frame = frame;
    this.#options = options;
    this.#root = options.dataRoot;
    this.#isOwn = own;
    this.region = region;
    this.l1Cap = l1Cap;
    this.U = imageUniforms(store.shared, own);
    this.#sharp = this.#makeSharp();
    if (!own) store.onMaterial = this.#dressNew;
  }

  #makeSharp(): SharpPictures {
    return new SharpPictures({
      store: this.#store,
      frame: this.#frame,
      cap: this.l1Cap,
      read: (url, file, isWanted) => this.#read(url, file, 'snow detail', isWanted),
      changed: () => this.onL1?.(),
      clock: this.#options.clock,
    });
  }

  get hasDay(): boolean {
    return this.#dayRequest !== null && !this.U.ovNone.value;
  }

  get hasBase(): boolean {
    return this.#baseRequest !== null && this.hasDay;
  }

  get l1(): OverviewImage['l1'] {
    return this.#sharp.list;
  }

  /** What is drawn stays until the next day is asked for. */
  setDataRoot(root: string): void {
    if (root === this.#root && !this.standsIn) return;
    this.#root = root;
    this.standsIn = false;
    this.#dayGeneration++;
    this.#baseGeneration++;
    this.#dayRequest = null;
    this.#baseRequest = null;
  }

  setDay(path: string | null | undefined): Promise<boolean> {
    if (path && this.#dayRequest?.path === path) return this.#dayRequest.promise;
    // Also one that is still being read would be counted up to the old day.
    void this.setBase(null);
    const promise = this.#showDay(path || null);
    // Or the range would brighten, and its legend have a scale, for as long as each further try takes.
    this.U.ovNone.value = Number(path === this.#lostPath);
    this.#lostPath = undefined;
    this.#dayRequest = path ? { path, promise } : null;
    const generation = this.#dayGeneration;
    const end = (isThere: boolean) => {
      if (isThere || generation !== this.#dayGeneration) return;
      this.#dayRequest = null;
      this.#lostPath = path;
      this.U.ovNone.value = 1;
      this.#store.changed();
    };
    promise.then(end, () => end(false));
    return promise;
  }

  setBase(path: string | null | undefined): Promise<boolean> {
    if (path && this.#baseRequest?.path === path) return this.#baseRequest.promise;
    if (!path && !this.#baseRequest && !this.#base) return Promise.resolve(false);
    const promise = this.#showBase(path || null);
    const request = path ? { path, promise } : null;
    this.#baseRequest = request;
    promise.catch(() => {
      if (this.#baseRequest === request) this.#baseRequest = null;
    });
    return promise;
  }

  l1Use(uniforms: MeshUniforms, key: string, order?: number): void {
    this.#sharp.use(uniforms, key, order);
  }

  l1Pump(): void {
    this.#sharp.pump();
  }

  moveTo(store: CellStore, frame: Frame, own: boolean): void {
    this.#sharp.replace(null);
    this.#store = store;
    this.#frame = frame;
    this.#isOwn = own;
    const U = imageUniforms(store.shared, own);
    const { ovTex, ovOn, ovNone, ovDmax, ovTexB, ovOnB, ovDmaxB, ovTexPA, ovPrec } = this.U;
    U.ovNone.value = ovNone.value;
    U.ovTex.value = ovTex.value;
    U.ovDmax.value = ovDmax.value;
    U.ovTexB.value = ovTexB.value;
    U.ovDmaxB.value = ovDmaxB.value;
    U.ovTexPA.value = ovTexPA.value;
    U.ovPrec.value = ovPrec.value;
    this.U = U;
    this.#sharp = this.#makeSharp();
    if (!own) store.onMaterial = this.#dressNew;
    if (!this.#day) return;
    U.ovRect.value.set(...worldRect(frame, this.#day.range.bounds));
    // What was fading in goes on from there.
    store.animate(U.ovOn, 1, undefined, ovOn.value);
    const isChangeShown = this.#base && this.#baseRequest?.path === this.#base.path;
    if (isChangeShown) store.animate(U.ovOnB, 1, undefined, ovOnB.value);
    this.#listSharp(this.#day);
  }

  dispose(): void {
    this.#dayGeneration++;
    this.#baseGeneration++;
    this.#dayRequest = null;
    this.#baseRequest = null;
    this.#sharp.replace(null);
    this.#dropBase();
    this.#dropPrecise();
    this.#wipe();
    this.U.ovTex.value = EMPTY_RGBA;
    this.#picture?.dispose();
    this.#picture = null;
    if (this.#store.onMaterial === this.#dressNew) this.#store.onMaterial = null;
  }

  /** A new mesh is born in the sharpest picture that is there. */
  readonly #dressNew: NonNullable<CellStore['onMaterial']> = (uniforms, [x, z, w, h]) => {
    this.#sharp.wear(uniforms, nodeKeyOf(this.#frame, x + w / 2, z + h / 2), false);
  };

  /** No day's snow ever stands under another day's name, and a fade that still runs would bring it back. */
  #wipe(): void {
    this.#store.animate(this.U.ovOn, 0, undefined, 0);
    this.#day = null;
    this.stats = null;
    this.#store.changed();
  }

  async #showDay(path: string | null): Promise<boolean> {
    const generation = ++this.#dayGeneration;
    const isWanted = () => generation === this.#dayGeneration;
    this.#wipe();
    this.#sharp.replace(null);
    const day = path && (await this.#entry(path));
    if (!day || !isWanted()) return false;
    const { index, folder, range } = day;
    const picture = await this.#read(folder + range.file, range, 'overview', isWanted);
    if (!picture) return false;

    const previous = this.#picture;
    this.#picture = picture;
    this.#day = day;
    this.stats = range.stats ?? null;
    this.texelM = range.texel_m ?? TEXEL_M;
    this.#dropPrecise();
    this.U.ovTex.value = picture.texture;
    this.U.ovRect.value.set(...worldRect(this.#frame, range.bounds));
    this.U.ovDmax.value = dmaxOf(index);
    this.U.ovNone.value = 0;
    this.#store.animate(this.U.ovOn, 1, undefined, 0);
    previous?.dispose();
    this.#store.changed();
    this.#listSharp(day);
    return true;
  }

  #listSharp({ folder, range }: DayEntry): void {
    const nodes = !this.#isOwn && range.l1?.nodes;
    this.#sharp.replace(nodes ? { folder, nodes } : null);
    if (nodes) this.onL1?.();
  }

  async #showBase(path: string | null): Promise<boolean> {
    const generation = ++this.#baseGeneration;
    const isWanted = () => generation === this.#baseGeneration;
    // Nor does a change over one window stand under the name of another.
    this.#store.animate(this.U.ovOnB, 0, undefined, 0);
    const base = path && (await this.#entry(path));
    if (!isWanted()) return false;
    if (base) await this.#dayRequest?.promise.catch(() => false);
    if (!isWanted()) return false;
    const day = this.#day;
    if (!path || !base || !day || !sameBounds(base.range.bounds, day.range.bounds)) {
      this.#dropBase();
      this.#baseRequest = null;
      return false;
    }

    const { index, folder, range } = base;
    const exact = day.range.precise && range.precise;
    const shown = exact ? await this.#preciseDay(day, isWanted) : null;
    if (exact && !shown) return false;
    const file = exact || range;
    const label = exact ? 'powder overview' : 'overview';
    const picture = await this.#read(folder + file.file, file, label, isWanted, Boolean(exact));
    if (!picture) return false;

    const previous = this.#base;
    this.#base = { path, picture };
    this.U.ovTexPA.value = shown?.texture ?? EMPTY_RGBA;
    this.U.ovPrec.value = shown ? 1 : 0;
    this.U.ovTexB.value = picture.texture;
    this.U.ovDmaxB.value = dmaxOf(index);
    this.#store.animate(this.U.ovOnB, 1, undefined, 0);
    previous?.picture.dispose();
    this.#store.changed();
    return true;
  }

  /** Kept for the next window of the same day. */
  async #preciseDay({ folder, range }: DayEntry, isWanted: () => boolean) {
    const file = range.precise!;
    const key = folder + file.file;
    if (this.#precise?.key === key) return this.#precise;
    const picture = await this.#read(key, file, 'powder overview', isWanted, true);
    if (!picture) return null;
    this.#dropPrecise();
    this.#precise = { ...picture, key };
    return this.#precise;
  }

  /** Null for a day without this range. */
  async #entry(path: string): Promise<DayEntry | null> {
    const url = `${this.#root}/${path}`;
    const index = (await this.#options.reads.json(url)) as OverviewDayIndex;
    const range = index.regions[this.#options.region];
    return range ? { index, range, folder: folderOf(url) } : null;
  }

  async #read(
    url: string,
    { bytes = 0 }: PictureFile,
    label: string,
    isWanted: () => boolean,
    isExact = false,
  ): Promise<DayPicture | null> {
    const meta: ReadMeta = {};
    const bitmap = await this.#options.reads.bitmap(url, bytes, label, meta);
    if (!isWanted()) {
      bitmap.close();
      return null;
    }
    this.standsIn ||= meta.fromSWCache === true;
    const picture = dayPicture(bitmap, isExact);
    const isThere = await this.#options.upload(picture.texture, isWanted);
    if (isThere && isWanted()) return picture;
    picture.dispose();
    if (isWanted()) throw new Error(`not uploaded: ${url}`);
    return null;
  }

  #dropBase(): void {
    this.#store.animate(this.U.ovOnB, 0, undefined, 0);
    this.U.ovPrec.value = 0;
    this.U.ovTexB.value = EMPTY_RGBA;
    this.#base?.picture.dispose();
    this.#base = null;
    this.#store.changed();
  }

  #dropPrecise(): void {
    this.U.ovTexPA.value = EMPTY_RGBA;
    this.U.ovPrec.value = 0;
    this.#precise?.dispose();
    this.#precise = null;
  }
}
