// The range's forecast cells as the map and the shell drive them.
import type { FieldEntry } from '../core/forecast-data.ts';
import type { WorldRect } from '../geo/rectangles.ts';
import type { AvyLayer } from '../ground/avy-layer.ts';
import type { HeightEntry } from '../ground/cell-rasters.ts';
import type { CellSource, SnowPictures, SourceCell } from '../ground/cell-source.ts';
import type { GroundQuestions } from '../ground/ground-questions.ts';
import type { CoverageRaster } from '../ground/imagery-registry.ts';
import type { TerrainIndex } from '../ground/terrain-index.ts';
import type { MeshUniforms, SharedUniforms } from '../ground/terrain-uniforms.ts';
import type { MapTerrainScene } from './terrain-scene.ts';

/** "farfill" is a fill block. */
export type HeightTier = 'coarse' | 'far' | 'farfill';

export interface MapCell extends SourceCell {
  readonly heights: HeightEntry | null;
  readonly tier: HeightTier | null;
  /** Being read. */
  readonly wantTier: HeightTier | null;
  /** Reads that failed since the last good one. */
  readonly failed: number;

  /** The newest request for this cell's fields: an answer to an older one is dropped. */
  fieldRequest?: object;
  /** Keys of the fields that the newest plan wants here. */
  fieldWish?: readonly [fieldA: string, fieldB: string | null] | null;

  /** True once the cell has these heights. */
  setTier(tier: HeightTier): Promise<boolean>;
  /** The shown day's snow, and that of the day a change is counted from. */
  setFields(a: FieldEntry | null, b: FieldEntry | null): void;
  setLandcover(want: boolean): void;
}

/** Which cells have land cover, and whom to credit. */
export interface LandcoverIndex {
  readonly cells: ReadonlySet<string>;
  readonly attribution: string;
}

export interface MapCellStore extends CellSource, GroundQuestions {
  readonly tiles: ReadonlyMap<string, MapCell>;
  readonly terrain: { index: TerrainIndex | null };
  snowTiles: SnowPictures | null;
  /** One set for all of the range's materials. */
  readonly shared: SharedUniforms;
  readonly surface: MapTerrainScene | null;
  /** Makes the cell when it is not there yet. */
  tile(cell: string): MapCell;
  drop(cell: string): void;
  /** What the terrain release has for a cell, and its size, 0 for none. */
  has(tier: HeightTier, cell: string): boolean;
  bytes(tier: HeightTier, cell: string): number;
  rect(cell: string): WorldRect;
  centre(cell: string): readonly [x: number, z: number];
  fieldInUse(field: FieldEntry): boolean;
  landcoverIndex(): Promise<LandcoverIndex | null>;
  bindSurface(scene: MapTerrainScene): void;
  setAvalanche(layer: AvyLayer | null): void;
  /** The ground's colours in winter, and where winter pictures exist. */
  setWinterTint(on: boolean): void;
  setWinterCoverage(coverage: CoverageRaster | null): void;
  /** Told of every new material of the ground. */
  onMaterial: ((uniforms: MeshUniforms, rect: WorldRect) => void) | null;
  /** Something drawn has changed. */
  changed(): void;
  /** Once a loop step; true when the frame must be drawn. */
  tick(now: number): boolean;
  dispose(): void;
}
