// What the page gives the viewer of tracks.
import type { Scene } from 'three';
import type { Clock } from '../../core/runtime.ts';
import type { Frame } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { LineSource } from '../../route/line/sample-line.ts';
import type { RouteAction, RouteActionOptions } from '../../snowtemp/route-action.ts';
import type { ProfileStrip } from '../strip/profile-strip.ts';
import type { StripOptions } from '../strip/strip-options.ts';

export interface MapGround {
  readonly ts: CellStore | null;
  readonly frame: Frame | null;
}

export interface GpxViewerHost
  extends Required<Pick<StripOptions, 'fmtSnow' | 'since' | 'pending'>> {
  readonly scene: Scene;
  readonly clock: Pick<Clock, 'after' | 'nextFrame' | 'ticksMs'>;
  ground(): MapGround;
  poke(): void;
  toast(text: string, ms?: number): void;
  /** Whether a forecast lies there, in any range. */
  covered(lon: number, lat: number): boolean;
  regionFor(lon: number): RegionId;
  region(): RegionId | null;
  switchRegion(id: RegionId): Promise<unknown>;
  /** A track that can be shown takes the profile, and so the place of a tour on show. */
  opens(): void;
  flyTo(lon: number, lat: number, options: { readonly dist: number }): void;
  /** How many times farther away a track is seen whole than where nothing lies over the map. */
  farther(): number;
  /** Moves the look point there. */
  follow(lon: number, lat: number): void;
  cursor(at: LonLat | null): void;
  source(): LineSource & Required<Pick<LineSource, 'sampleAt'>>;
  readonly info: HTMLElement;
  /** What can be done with a track. */
  readonly actions: readonly HTMLElement[];
  strip(): ProfileStrip;
  routeTemp(
    host: HTMLElement,
    getGeometry: RouteActionOptions['getGeometry'],
  ): Promise<RouteAction>;
}
