// The map for those who want answers and no scene library: plain numbers, arrays and records. World
// positions are metres of the range's frame, screen positions CSS pixels of the window.

import type { LayerId } from '../../core/map-layers.ts';
import type { WorldPoint } from '../../core/net/job-tag.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import type { FlightOptions } from '../camera/flight.ts';
import type { CameraPose, WantedPose } from '../camera/pose.ts';
import type { Background } from '../ports/background.ts';

export interface PickRay {
  readonly origin: WorldPoint;
  readonly dir: WorldPoint;
}

export interface DateOptions {
  /** Days that a change of snow is counted over. */
  readonly since?: number;
}

/** Passed on by the view as they are. */
export interface MapCommands {
  camera(): Omit<CameraPose, 'd'> & { readonly dist: number };
  setCamera(pose: WantedPose): void;
  /** Settles when no flight is under way any more, whoever ended it. */
  flyTo(pose: WantedPose, options?: FlightOptions): Promise<void>;
  setLayer(id: LayerId): void;
  setBackground(mode: Background, options?: { winter?: boolean }): void;
  setExaggeration(factor: number): void;
  /** A day without data changes nothing. */
  setDate(iso: string, options?: DateOptions): Promise<void>;
  /** Throws for an overlay that takes no plain data. */
  setOverlay(id: string, data: unknown): void;
  /** Where places lie on the screen; `h` is metres above the sea. */
  labelScreen(
    places: readonly (readonly [lon: number, lat: number, h?: number])[],
  ): [x: number, y: number, visible: boolean][];
}

export interface SettleOptions {
  /** Nothing has happened for so long. */
  readonly quietMs?: number;
  readonly timeoutMs?: number;
  /** Share of the near ground that may fall short, in percent. */
  readonly tolPct?: number;
}

/** The coverage report with how it was reached. */
export interface SettledReport {
  /** In time. */
  readonly settled: boolean;
  readonly settleMs: number;
  readonly verdict: object;
  readonly pass: boolean;
}

/** What a renderer answers. Numbers are not finite where there is no ground. */
export interface MapAdapter extends Partial<MapCommands> {
  readonly name: string;
  intersect(origin: WorldPoint, dir: WorldPoint, fine: boolean): GroundHit | null;
  heightAt(x: number, z: number): number;
  finestHeightAt(x: number, z: number): number;
  finestResAt(x: number, z: number): number;
  screenRay(x: number, y: number): PickRay | null;
  toGeo(x: number, z: number): readonly [lon: number, lat: number];
  report(options?: object): object | null;
  settle(options?: SettleOptions): Promise<SettledReport>;
  stats?(): Readonly<Record<string, unknown>> | null;
}

export interface FrameNews {
  /** The frame's time. */
  readonly t: number;
  readonly moved: boolean;
}

export interface MapView extends MapCommands {
  readonly renderer: string;
  pickRay(ray: PickRay, options?: { fine?: boolean }): GroundHit | null;
  pickScreen(
    x: number,
    y: number,
  ): (GroundHit & { readonly lon: number; readonly lat: number }) | null;
  /** Metres: the ground's height, the finest one loaded, and the spacing of that. */
  heightAt(x: number, z: number): number | null;
  finestHeightAt(x: number, z: number): number | null;
  finestResAt(x: number, z: number): number | null;
  /** After every frame drawn; the answer ends that. */
  onFrame(drawn: (frame: FrameNews) => void): () => void;
  report(options?: object): object | null;
  settled(options?: SettleOptions): Promise<SettledReport>;
  stats(): Readonly<Record<string, unknown>> & { readonly renderer: unknown };
}
