// The ground of one mountain range: its forecast cells, the uniforms that all terrain materials share,
// and every question about the ground. The terrain scene, once bound, answers for what is drawn.
import type { IUniform, ShaderMaterial, Texture } from 'three';
import type { Clock } from '../../core/runtime.ts';
import {
  cellIndex,
  cellKey,
  cellKeyAt,
  cellRect,
  type Frame,
  rectBetween,
} from '../../geo/frame.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import {
  type AvyLayer,
  type AvyReadout,
  type AvyTerrainEntry,
  NO_AVY_LAYER,
  type SpotTerrain,
} from '../avy-layer.ts';
import { coverageTexture, halfTexture } from '../data-textures.ts';
import type { DrawnGround, GroundHit, GroundQuestions, GroundRay } from '../ground-questions.ts';
import { softBorder } from '../pictures/coverage-mask.ts';
import type { CoverageRaster } from '../pictures/imagery-registry.ts';
import { EMPTY_F16, EMPTY_R8 } from '../placeholders.ts';
import { definesOf, noFeatures, syncFeatures } from '../shader/features.ts';
import { type OverviewMaterial, placeMesh, tileMaterial } from '../shader/overview-material.ts';
import { type MeshUniforms, sharedUniforms } from '../shader/terrain-uniforms.ts';
import { UniformFades } from '../shader/uniform-fades.ts';
import type { Upload } from '../upload-queue.ts';
import type { AvyRegionEntry } from './cell-rasters.ts';
import type { CellSource, SnowPictures } from './cell-source.ts';
import { type CellOwner, CellTile, regionEdges } from './cell-tile.ts';
import { forecastBorder } from './forecast-border.ts';
import { classAt, type LandcoverReads, LandcoverRelease } from './landcover-release.ts';
import type { TerrainIndex } from './terrain-index.ts';
import { type GroundReads, TerrainRelease } from './terrain-release.ts';

const FADE_MS = 220;

export interface CellStoreOptions {
  readonly reads: GroundReads & LandcoverReads;
  readonly clock: Pick<Clock, 'after' | 'ticksMs'>;
  readonly heightCache?: number;
  readonly landcoverCache?: number;
  readonly fadeMs?: number;
  /** Draws a frame. */
  readonly onChange?: () => void;
  /** Lets the frame loop run on while something fades. */
  readonly poke?: () => void;
  /** For pictures that are drawn on the store's materials. */
  readonly upload?: Upload;
}

export class CellStore implements CellSource, CellOwner, GroundQuestions {
  readonly frame: Frame;
  readonly terrain: { readonly root: string; index: TerrainIndex | null };
  readonly release: TerrainRelease;
  readonly landCover: LandcoverRelease;
  readonly upload: Upload | null;
  readonly shared = sharedUniforms();
  readonly tiles = new Map<string, CellTile>();
  readonly tilesByInt = new Map<number, CellTile>();
  readonly waste = { tierSuperseded: 0, tierSupersededBytes: 0 };
  /** What the terrain's materials are compiled with now. */
  readonly features = noFeatures();
  surface: DrawnGround | null = null;
  avy: AvyLayer = NO_AVY_LAYER;
  avyTerInUse: ((raster: AvyTerrainEntry) => boolean) | null = null;
  snowTiles: SnowPictures | null = null;
  /** Told of every new terrain material; the overview image lays its finer level on it. */
  onMaterial: ((uniforms: MeshUniforms, rect: WorldRect) => void) | null = null;
  fieldsRev = 0;
  fieldEpoch = 0;
  /** Moves with every change to what is drawn. */
  drawnRev = 0;
  disposed = false;
  readonly #options: CellStoreOptions;
  readonly #fades: UniformFades;
  readonly #materials = new Set<ShaderMaterial>();
  #winterCov: Texture | null = null;
  #border: Texture | null = null;
  /** The index that the border was made from. */
  #borderOf: TerrainIndex | null = null;

  constructor(frame: Frame, terrain: CellStore['terrain'], options: CellStoreOptions) {
    const { reads, clock } = options;
    this.frame = frame;
    this.terrain = terrain;
    this.upload = options.upload ?? null;
    this.#options = options;
    this.#fades = new UniformFades(options.fadeMs ?? FADE_MS);
    this.release = new TerrainRelease(terrain, reads, clock, options.heightCache);
    this.landCover = new LandcoverRelease(
      terrain.root,
      frame,
      reads,
      clock,
      options.landcoverCache,
    );
  }

  bindSurface(scene: DrawnGround): void {
    this.surface = scene;
    this.changed();
  }

  changed(): void {
    this.#options.onChange?.();
    this.drawnRev++;
  }

  // Frames and materials.

  animate(uniform: IUniform<number>, to = 1, done?: () => void, from?: number): void {
    this.#fades.start(uniform, to, this.#options.clock.ticksMs(), done, from);
    if (this.#fades.size) (this.#options.poke ?? this.#options.onChange)?.();
  }

  /** Once a loop step; true when the frame must be drawn. */
  tick(nowMs: number): boolean {
    const isRecompiled = this.syncShaderFeatures();
    this.#syncBorder();
    return this.#fades.step(nowMs) || isRecompiled;
  }

  /** For a mesh of the overview terrain. */
  material(intervals: number, rect: WorldRect): OverviewMaterial {
    const material = tileMaterial(this.shared, null, intervals, rect);
    this.onMaterial?.(material.uniforms, rect);
    this._track(material);
    return material;
  }

  /** Takes over a material that another range's store has made. */
  adopt(material: OverviewMaterial, rect: WorldRect): void {
    placeMesh(Object.assign(material.uniforms, this.shared), rect);
    this.onMaterial?.(material.uniforms, rect);
    this._track(material).needsUpdate = true;
  }

  /** Keeps a material's optional samplers in step with what is shown. */
  _track(material: ShaderMaterial): ShaderMaterial {
    this.#materials.add(material);
    material.defines = definesOf(this.features);
    material.addEventListener('dispose', this.#forget);
    return material;
  }

  readonly #forget = ({ target }: { target: ShaderMaterial }) => this.#materials.delete(target);

  syncShaderFeatures(): boolean {
    if (!syncFeatures(this.features, this.shared)) return false;
    for (const material of this.#materials) {
      material.defines = definesOf(this.features);
      material.needsUpdate = true;
    }
    return true;
  }

  /** The index may come late, or be replaced. */
  #syncBorder(): void {
    const { index } = this.terrain;
    if (index === this.#borderOf) return;
    this.#borderOf = index;
    const { borderTex, borderRect, borderOn } = this.shared;
    const border = forecastBorder(this.frame, Object.keys(index?.coarse ?? {}));
    this.#border?.dispose();
    this.#border = border && halfTexture(border.halves, border.w, border.h);
    if (border) borderRect.value.set(...border.rect);
    borderTex.value = this.#border ?? EMPTY_F16;
    borderOn.value = border ? 1 : 0;
  }

  // Cells.

  rect(cell: string): WorldRect {
    const box = this.#fillBlock(cell)?.bbox;
    return box ? rectBetween(this.frame, ...box) : cellRect(this.frame, cell);
  }

  centre(cell: string): readonly [x: number, z: number] {
    const [x, z, width, depth] = this.rect(cell);
    return [x + width / 2, z + depth / 2];
  }

  #fillBlock(cell: string) {
    const blocks = this.terrain.index?.farfill;
    return blocks && Object.hasOwn(blocks, cell) ? blocks[cell] : undefined;
  }

  /** Makes the cell when it is not there yet. */
  tile(cell: string): CellTile {
    const held = this.tiles.get(cell);
    if (held) return held;
    const tile = new CellTile(this, cell);
    this.tiles.set(cell, tile);
    for (const id of [cell, ...(this.#fillBlock(cell)?.cells ?? [])]) {
      this.tilesByInt.set(cellKey(id), tile);
    }
    return tile;
  }

  drop(cell: string): void {
    const tile = this.tiles.get(cell);
    if (!tile) return;
    this.tiles.delete(cell);
    for (const id of [cell, ...(this.#fillBlock(cell)?.cells ?? [])]) {
      const key = cellKey(id);
      if (this.tilesByInt.get(key) === tile) this.tilesByInt.delete(key);
    }
    this.fieldsRev++;
    tile.dispose();
  }

  /** For another day or time span. Ground may still draw the snow of cells that are long gone. */
  clearFields(): void {
    for (const tile of this.tiles.values()) {
      tile.fieldRequest = undefined;
      tile.setFields(null, null);
    }
    this.fieldEpoch++;
    this.fieldsRev++;
  }

  /** Asked for every sample of a readout: it makes no text and no object. */
  tileAt(x: number, z: number): CellTile | null {
    const { lon0, lat0, kx, ky } = this.frame;
    const key = cellKeyAt(cellIndex(lon0 + x / kx), cellIndex(lat0 - z / ky));
    return this.tilesByInt.get(key) ?? null;
  }

  // The drawn ground. Before a scene is bound, the cells' coarse heights answer what they can.

  intersect(ray: GroundRay, exaggeration = this.shared.exag.value): GroundHit | null {
    return this.surface?.intersect(ray, exaggeration) ?? null;
  }

  heightAt(x: number, z: number): number {
    return this.surface ? this.surface.heightAt(x, z) : this.#coarseHeightAt(x, z);
  }

  finestHeightAt(x: number, z: number): number {
    return this.surface ? this.surface.finestHeightAt(x, z) : this.#coarseHeightAt(x, z);
  }

  sightHeightAt(x: number, z: number): number {
    return this.surface?.sightHeightAt?.(x, z) ?? this.heightAt(x, z);
  }

  #coarseHeightAt(x: number, z: number): number {
    return this.tileAt(x, z)?.heightAt(x, z) ?? Number.NaN;
  }

  finestResAt(x: number, z: number): number {
    if (this.surface) return this.surface.finestResAt(x, z);
    const tile = this.tileAt(x, z);
    if (!tile?.heights || Number.isNaN(tile.heightAt(x, z))) return Number.NaN;
    const [, , width, depth] = tile.rect;
    return Math.max(width, depth) / tile.heights.N;
  }

  availableResAt(x: number, z: number): number {
    return this.surface?.availableResAt?.(x, z) ?? Number.NaN;
  }

  slopeReachAt(x: number, z: number): number {
    return this.surface?.slopeReachAt?.(x, z) ?? Number.NaN;
  }

  slopeAspectAt(x: number, z: number) {
    return this.surface?.slopeAspectAt?.(x, z);
  }

  drawnHeightAt(x: number, z: number): number {
    return this.surface ? this.surface.finestHeightAt(x, z) : Number.NaN;
  }

  drawnStepAt(x: number, z: number): number {
    return this.surface ? this.surface.drawnStepAt(x, z) : Number.NaN;
  }

  drawnSpacingAt(x: number, z: number) {
    return this.surface?.drawnSpacingAt?.(x, z) ?? null;
  }

  // Land cover.

  landcoverAt(x: number, z: number): number {
    const tile = this.tileAt(x, z);
    return tile?.lc ? classAt(tile.lc, tile.rect, x, z) : -1;
  }

  landcoverAtAny(x: number, z: number, loaded?: () => void): number {
    const held = this.landcoverAt(x, z);
    return held >= 0 ? held : this.landCover.classAnywhere(x, z, loaded);
  }

  // Avalanche danger.

  /** The layer outlives the range, and is wired to each new one. */
  setAvalanche(layer: AvyLayer | null): void {
    this.avy = layer ?? NO_AVY_LAYER;
    if (!layer) return;
    layer.uniform = this.shared.avyBul;
    layer.uniform.value = layer.bulTex;
    layer.ter.inUse = (raster) => this.avyTerInUse?.(raster) ?? false;
    layer.reg.inUse = (raster) => [...this.tiles.values()].some(({ avyReg }) => avyReg === raster);
  }

  avalancheAt(x: number, z: number, spot?: SpotTerrain | null): AvyReadout | null {
    return this.surface?.avalancheAt?.(x, z, spot) ?? null;
  }

  ensureSpotRegion(x: number, z: number, ready: () => void): AvyRegionEntry | null {
    const { avy } = this;
    const tile = this.tileAt(x, z);
    // A fill block is wider than the raster of the cell that it is named after.
    if (avy === NO_AVY_LAYER || !tile || this.#fillBlock(tile.cell)) return null;
    if (tile.avyReg) return tile.avyReg;
    const held = avy.reg.get(tile.cell);
    if (held) return held;
    if (tile._spotAvyRegP) {
      void tile._spotAvyRegP.then(ready);
      return null;
    }
    const read = avy.region(tile.cell, regionEdges(tile.cell), () => !tile.disposed);
    tile._spotAvyRegP = read.then((region) => {
      tile._spotAvyRegP = null;
      if (region && !tile.disposed) ready();
    });
    return null;
  }

  // Winter.

  setWinterTint(on: boolean): void {
    const { winterOn } = this.shared;
    if (on === winterOn.value > 0) return;
    winterOn.value = on ? 1 : 0;
    this.changed();
  }

  /** Where winter pictures exist. */
  setWinterCoverage(coverage: CoverageRaster | null): void {
    const { winterCov, covRect, covOn } = this.shared;
    const previous = this.#winterCov;
    this.#winterCov = null;
    if (coverage && coverage.w > 0 && coverage.h > 0) {
      const { mask, w, h, bbox } = coverage;
      this.#winterCov = coverageTexture(softBorder(mask, w, h), w, h);
      covRect.value.set(...rectBetween(this.frame, ...bbox));
    }
    winterCov.value = this.#winterCov ?? EMPTY_R8;
    covOn.value = this.#winterCov ? 1 : 0;
    previous?.dispose();
    this.changed();
  }

  /** After the scene. Materials, the avalanche layer and the snow pictures have other owners. */
  dispose(): void {
    this.disposed = true;
    // Those that live on would keep the whole store.
    for (const material of this.#materials) {
      material.removeEventListener('dispose', this.#forget);
    }
    this.#materials.clear();
    for (const tile of this.tiles.values()) tile.dispose();
    this.tiles.clear();
    this.tilesByInt.clear();
    this.release.dispose();
    this.landCover.dispose();
    this.#fades.clear();
    this.#winterCov?.dispose();
    this.#winterCov = null;
    this.#border?.dispose();
    this.#border = null;
    this.surface = null;
  }
}
