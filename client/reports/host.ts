// What field reports need of the map and the page around them. Points are metres of the range's frame, x east
// and z south.
import type { RegionId } from '../geo/regions.ts';
import type { GroundPoint, Resolution } from '../spot/spot-reading.ts';
import type { SquareMarker } from '../spot/square-marker.ts';
import type { TerrainReading } from './record/field-report.ts';

export interface ModelReading {
  /** Centimetres; null for no data. */
  readonly depthCm: number | null;
  /** Since last night; null also where the map shows another change. */
  readonly changeCm: number | null;
  /** Null while no snow is loaded there. */
  readonly res: Resolution | null;
  readonly product: string | null;
  /** The shown day, YYYY-MM-DD. */
  readonly date: string | null;
  readonly run: string | null;
}

export interface DayReading {
  readonly today: string;
  readonly shown: string | null;
  readonly shownIsToday: boolean;
  readonly todayPublished: boolean;
}

export interface ReportsHost extends Pick<SquareMarker, 'squareAt' | 'setHighlight'> {
  /** The ground under the cross: `frame`'s point from the start, until somebody moves the map. */
  target(): GroundPoint;
  geo(x: number, z: number): readonly [lon: number, lat: number];
  modelAt(x: number, z: number): ModelReading;
  /** `accM`: how far off the person may stand. Null where the terrain is not loaded. */
  terrainAt(x: number, z: number, accM: number): TerrainReading | null;
  day(): DayReading;
  region(): RegionId;
  /** The map serves the report alone, until `leave`. */
  enter(): void;
  leave(): void;
  openSheet(): void;
  closeSheet(): void;
  /** So many steps lead back to the form's first screen: the browser's back button takes them too. */
  keepSteps(count: number): void;
  /** Flies to the point. */
  frame(lon: number, lat: number): void;
  /** Takes off a layer that a new day or choice has put on. */
  hold(): void;
  showToday(): void;
  toast(text: string): void;
  /** The number of waiting reports has changed. */
  announce(): void;
}
