// What the page around the map does for the saves on the phone.
import type { Frame } from '../../geo/frame.ts';
import type { Draped, DrapedOptions } from '../../ground/draped/draped.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { OfflineManifest, PlanRoots } from '../records.ts';
import type { NamedPlace } from './area/area-name.ts';

export interface OfflineHostApi {
  /** Where the map reads its files; without `terrain` until it has started. */
  ctx(): PlanRoots;
  /** Shows a tour on the map. */
  openTour(tour: Pick<OfflineManifest, 'tour' | 'name' | 'link' | 'pin'>): Promise<void>;
  /** Shows a drawn area. */
  openArea(area: Pick<OfflineManifest, 'center' | 'radius'>): void;
  toast(text: string, ms?: number): void;
  openSheet(id: string): void;
  closeSheet(id: string): void;
  /** The panel is one of the menu's from then on. */
  registerMenuPanel(id: string): void;
  /** The ground at a point of the window, in metres of the range's frame. */
  pick(x: number, y: number): { readonly x: number; readonly z: number } | null;
  toGeo(x: number, z: number): readonly [lon: number, lat: number];
  heightAt: HeightFunction;
  frame(): Frame | null;
  readonly canvas: HTMLCanvasElement;
  makeDraped(options: DrapedOptions): Draped;
  poke(): void;
  /** Nothing that the map on the screen needs is on its way any more, or it takes long. */
  whenSharp(): Promise<void>;
  places(): readonly NamedPlace[];
}
