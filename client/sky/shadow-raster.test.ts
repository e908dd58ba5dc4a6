/*
 * Runs the shadows over level ground with a renderer that only counts its draws, and checks how
 * much work a still view and a new hour cause. Each step updates the shadows, draws the scene and
 * moves the clock on by 50 ms, so gathering and its waits pass in the test's own time.
 */
import { Vector3, type WebGLRenderer } from 'three';
import { expect, test, vi } from 'vitest';
import { sharedUniforms } from '../ground/shader/terrain-uniforms.ts';
import type { MapTerrainScene } from '../map/scene/terrain-scene.ts';
import { levelAlps } from '../merc/fake-scene.ts';
import { createCastShadows } from './cast-shadows.ts';

function mapWithShadows() {
  const alps = levelAlps();
  const { runtime, frame, merc } = alps;
  const shared = sharedUniforms();
  const map = { drawn: 0, pokes: 0 };
  const renderer = {
    getRenderTarget: () => null,
    setRenderTarget: () => {},
    // A bake draws twice, the light and then its smoothing, so one bake adds 2.
    render: () => map.drawn++,
  };
  const shadows = createCastShadows({
    renderer: renderer as unknown as WebGLRenderer,
    coarse: true,
    clock: runtime,
    time: 720,
    date: () => '2027-01-20',
    poke: () => map.pokes++,
  });
  const target = new Vector3();
  [target.x, target.z] = frame.toWorld(11, 47);
  alps.lookDown(4000, 3000);
  return {
    shared,
    shadows,
    map,
    target,
    merc,
    /** So many steps of the loop; answers in how many of them the picture changed. */
    async step(times: number): Promise<number> {
      let changed = 0;
      for (let i = 0; i < times; i++) {
        const scene = merc as unknown as MapTerrainScene;
        const view = { scene, shared, frame, target, dist: 4000 };
        if (shadows.update(view)) changed++;
        alps.draw(false);
        await runtime.advance(50);
      }
      return changed;
    },
  };
}

test('a still view works out its shadows once, and each hour takes no more than the light', async () => {
  const { shadows, map, merc, step, shared } = mapWithShadows();
  await step(20);
  expect(map).toEqual({ drawn: 0, pokes: 0 });

  shadows.setOn(true);
  await step(1);
  // The raster's module arrives by a real import, which the test's clock does not drive.
  await vi.dynamicImportSettled();
  await step(100);
  expect(shared.csOn.value).toBe(1);
  const before = { ...map };
  expect(await step(50)).toBe(0);
  expect(map).toEqual(before);

  const tiles = merc.heightsRevision;
  shadows.setTime(800);
  expect(await step(20)).toBe(1);
  // The new minute changes the light's key but not the heights: one bake, and the single poke
  // comes from setTime, none from a gathering.
  expect(map).toEqual({ drawn: before.drawn + 2, pokes: before.pokes + 1 });
  expect(merc.heightsRevision).toBe(tiles);
});
