// A map for tests of layers of lines: sloping ground in the first range, and files that the test publishes.
import { PerspectiveCamera, Scene } from 'three';
import { type FakeRuntime, fakeRuntime } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import { staleError } from '../../core/net/scheduler.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import type { LineGround, LineLayerApi } from './line-layer-api.ts';

/**
 * A test steers it by changing `view`, `files` or `heightAt` in place: they are read anew at each
 * call.
 */
export interface FakeLineApi extends LineLayerApi {
  readonly clock: FakeRuntime;
  readonly files: Map<string, unknown>;
  /** Every address that was asked for, in order. */
  readonly asked: string[];
  /** Of the ground, which may be replaced. */
  heightAt(x: number, z: number): number;
  /**
   * `LaidLines` tells changed ground by this number. Replacing `heightAt` alone goes unnoticed
   * there, as `ts` keeps returning the same object.
   */
  readonly ground: { surface: { surfaceRevision: number } };
  readonly view: { lon: number; lat: number; d: number; region: RegionId; isOnline: boolean };
}

export function fakeLineApi(at: readonly [lon: number, lat: number], d = 3000): FakeLineApi {
  const view = { lon: at[0], lat: at[1], d, region: 'alps' as RegionId, isOnline: true };
  const files = new Map<string, unknown>();
  const asked: string[] = [];
  const frame = () => new Frame(REGIONS[view.region].frame);
  // Made once, so that `frame` returns the same object for a region each time, also after
  // switching there and back.
  const frames = { alps: frame(), pyrenees: new Frame(REGIONS.pyrenees.frame) };
  const ground = {
    surface: { surfaceRevision: 1 },
    shared: {},
    // Goes through `api` at the time of the call, so a replaced `heightAt` counts; `api` is only
    // assigned further down.
    finestHeightAt: (x: number, z: number) => api.heightAt(x, z),
    sightHeightAt: (x: number, z: number) => api.heightAt(x, z),
    drawnStepAt: () => 20,
    finestResAt: () => 10,
  };
  const api: FakeLineApi = {
    scene: new Scene(),
    camera: new PerspectiveCamera(50, 1, 1, 1e6),
    clock: fakeRuntime(),
    root: '.',
    files,
    asked,
    view,
    ground,
    heightAt: () => 2000,
    ts: () => ground as unknown as LineGround,
    frame: () => frames[view.region],
    region: () => view.region,
    target() {
      const [x, z] = frames[view.region].toWorld(view.lon, view.lat);
      return { x, z };
    },
    viewDist: () => view.d,
    fade: { d0: 20_000, d1: 26_000 },
    poke: () => {},
    tellMissing: () => {},
    still: () => true,
    // Does nothing, so a cut that `LaidLines` owes stays in `cutWanted` until the test itself
    // calls `cutSlice`.
    cutNow: () => {},
    async read(url, _, { alive } = {}) {
      // The order matters to tests that count `asked`: a dropped request leaves no trace there,
      // while one that fails offline or with 404 does.
      if (alive?.() === false) throw staleError('dropped', url);
      asked.push(url);
      if (!view.isOnline) throw new TypeError('no network');
      if (!files.has(url)) throw statusError(404, url);
      return files.get(url);
    },
  };
  return api;
}
