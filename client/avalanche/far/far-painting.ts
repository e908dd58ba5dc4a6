// Gives the ground beyond the computed slopes the danger levels of its regions.
import { forPeriod, vectorOf } from '../../bulletins/conditions/vector.ts';
import type { ConditionsVector } from '../../bulletins/conditions-document.ts';
import type { Bulletin } from '../../bulletins/day-file.ts';
import { ratingBulletin } from '../../bulletins/region-bulletin.ts';
import type { Frame } from '../../geo/frame.ts';
import { isLeaving, LAYER_AVALANCHE } from '../../ground/shader/layer-codes.ts';
import type { SharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import type { AvyLayer } from '../layer.ts';
import { packFar } from './far-raster.ts';
import { buildLut } from './far-table.ts';
import { FarTexture, type Upload } from './far-texture.ts';
import { OV_BOX } from './region-raster.ts';

/** Far colours stay until their cover has faded out. It may first wait for the new one. */
const LEAVING_MS = 400;

export interface FarPaintingParts {
  readonly layer: AvyLayer;
  /** Widest texture. */
  readonly maxW: number;
  readonly upload: Upload;
  readonly after: (ms: number, callback: () => void) => () => void;
  readonly onChange: () => void;
}

type Ground = Pick<
  SharedUniforms,
  'avyFar' | 'avyFarDim' | 'avyFarRect' | 'avyFarK' | 'prevMode' | 'prevMix'
>;

export class FarPainting {
  readonly #parts: FarPaintingParts;
  /** What the ground wears. */
  #texture = unknownGround();
  /** Worn once it has been sent. */
  #regions: FarTexture | null = null;
  #isReading = false;
  #isOn = false;
  #ground: { readonly shared: Ground; readonly frame: Frame } | null = null;
  #cancelLeaving: (() => void) | undefined;
  /** What the colours were made from. */
  #painted: readonly unknown[] = [];

  constructor(parts: FarPaintingParts) {
    this.#parts = parts;
  }

  /** Each range has a ground of its own. */
  bind(shared: Ground, frame: Frame): void {
    this.#ground = { shared, frame };
    this.#write();
  }

  show(isOn: boolean): void {
    this.#cancelLeaving?.();
    this.#cancelLeaving = undefined;
    if (isOn) {
      this.#isOn = true;
      void this.#read();
      this.repaint();
      this.#write();
      return;
    }
    this.#leave();
  }

  #leave(): void {
    this.#cancelLeaving = this.#parts.after(LEAVING_MS, () => {
      if (this.#ground && isLeaving(this.#ground.shared, LAYER_AVALANCHE)) {
        this.#leave();
        return;
      }
      this.#isOn = false;
      this.#write();
    });
  }

  /**
   * The day, its half or its bulletins may have changed: the texture is large, so only then is it sent. New colours
   * wait until they are on show.
   */
  repaint(): void {
    const { layer } = this.#parts;
    const { ids, days } = layer;
    if (!ids || !this.#isOn) return;
    if (!this.#regions) {
      // They may have come after a failure.
      void this.#read();
      return;
    }
    const { daily, periodShown: period } = days;
    const sources = [ids, daily, period];
    if (sources.every((source, i) => source === this.#painted[i])) return;
    this.#painted = sources;
    // Many regions share a bulletin.
    const read = new Map<Bulletin, ConditionsVector>();
    const idOf = (k: number) => ids[k + 1] ?? '';
    const conditionsOf = (k: number) => {
      const bulletin = ratingBulletin(daily, idOf(k));
      if (!bulletin) return null;
      const conditions = read.get(bulletin) ?? forPeriod(vectorOf(bulletin), period);
      read.set(bulletin, conditions);
      return conditions;
    };
    const table = buildLut(ids.length - 1, conditionsOf, (k) => layer.treelineOf(idOf(k)));
    const { tex } = this.#regions;
    this.#regions.setLut(table);
    if (this.isRead) void this.#parts.upload(() => tex).then(this.#parts.onChange);
    this.#parts.onChange();
  }

  /** After the browser has restored a lost graphics context. */
  resetGL(): void {
    this.#regions?.resetGL();
  }

  /** Whether it is known where the regions lie. */
  get isRead(): boolean {
    return this.#texture === this.#regions;
  }

  /** Whose colour far ground wears at a point of the world; 0 for nobody's. */
  regionNumberAt(x: number, z: number): number {
    if (!this.#ground || !this.isRead) return 0;
    const { x: x0, y: z0, z: width, w: depth } = this.#ground.shared.avyFarRect.value;
    return this.#texture.numberAt((x - x0) / width, (z - z0) / depth);
  }

  dispose(): void {
    this.#cancelLeaving?.();
    this.#texture.dispose();
  }

  async #read(): Promise<void> {
    if (this.#regions || this.#isReading) return;
    this.#isReading = true;
    const raster = await this.#parts.layer.farRaster(this.#parts.maxW);
    this.#isReading = false;
    if (!raster) return;
    this.#regions = new FarTexture(raster);
    this.repaint();
    await this.#regions.send(this.#parts.upload);
    this.#texture.dispose();
    this.#texture = this.#regions;
    this.#write();
  }

  #write(): void {
    if (!this.#ground) return;
    const { shared, frame } = this.#ground;
    shared.avyFarK.value.x = this.#isOn ? 1 : 0;
    const [west, south, east, north] = OV_BOX;
    const [x0, z0] = frame.toWorld(west, north);
    const [x1, z1] = frame.toWorld(east, south);
    shared.avyFar.value = this.#texture.tex;
    shared.avyFarDim.value.set(...this.#texture.dim());
    shared.avyFarRect.value.set(x0, z0, x1 - x0, z1 - z0);
    this.#parts.onChange();
  }
}

/**
 * One region that nobody rates, until all are known: bare ground would pass for safe, from afar too, where
 * only regions have a colour.
 */
function unknownGround(): FarTexture {
  const texture = new FarTexture(packFar({ idx: Uint16Array.of(1), w: 1, h: 1 }, 1));
  texture.setLut(buildLut(1, () => null));
  return texture;
}
