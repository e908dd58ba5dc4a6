import { Scene } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { Frame } from '../../geo/frame.ts';
import type { LineSource } from '../../route/line/sample-line.ts';
import type { MeasurePanel } from './measure-panel.ts';
import { createMeasure, type MeasureHost } from './measure-tool.ts';
import { measureLine, slopePieces } from './measured-line.ts';

const point = (lon: number, x: number) => ({ lon, lat: 47, x, z: 0 });
/** Ground that was read at 5 m, rising by a tenth of its way east. */
const ts = { finestResAt: () => 5 };
const source: LineSource = {
  heightAt: (lon) => 2000 + (lon - 11) * 7600,
  slopeAt: (lon) => (lon < 11.005 ? 20 : 70),
  valueAt: () => ({ depth: 1.2, change: 0 }),
};

test('measures a straight line at the resolution of its ground, which it tells, with at most 800 samples', () => {
  const near = measureLine(point(11, 0), point(11.01, 760), ts, source);
  expect(near.line.L).toBeCloseTo(760, -1);
  expect(near.step).toBe(5);
  expect([near.ha, near.hb].map(Math.round)).toEqual([2000, 2076]);
  expect(near.mean).toBeCloseTo(5.7, 1);
  expect(near.sum.depthMax).toBeCloseTo(1.2);

  const far = measureLine(point(11, 0), point(11.2, 15_200), ts, source);
  expect(far.line.s.length).toBeLessThanOrEqual(800);

  const fromAfar = { finestResAt: (x: number) => (x ? 52 : 5) };
  expect(measureLine(point(11, 0), point(11.01, 760), fromAfar, source).step).toBe(52);
});

test('knows neither difference nor pitch while an end has no ground', () => {
  const heightAt = (lon: number) => (lon > 11.009 ? Number.NaN : 2000);
  const { hb, mean, sum } = measureLine(point(11, 0), point(11.01, 760), ts, { heightAt });
  expect([hb, mean]).toEqual([Number.NaN, Number.NaN]);
  expect(sum.coverage).toBeLessThan(1);
});

test('colours a line by its slopes: white, then the violet of a wall, joined without a gap', () => {
  const { line } = measureLine(point(11, 0), point(11.01, 760), ts, source);
  const pieces = slopePieces(line);
  expect(pieces.map(({ color }) => color)).toEqual([0xffffff, 0xb04dff]);
  const [gentle, wall] = pieces;
  expect(Array.from(gentle!.lon).at(-1)).toBe(Array.from(wall!.lon)[0]);
});

/** A line under the pointer, over ground that is drawn from heights so far apart. */
function pointAt(
  source: LineSource,
  spacingM: number,
  filed?: Parameters<typeof createMeasure>[1],
) {
  const clock = fakeRuntime();
  const frame = new Frame({ lon0: 11, lat0: 47, latRef: 46.5 });
  const spacings = { finestResAt: () => spacingM, availableResAt: () => 5 };
  const ground = { frame, ts: { ...spacings, finestHeightAt: () => 2000, shared: {} } };
  const canvas = { addEventListener: vi.fn() };
  const render = vi.fn<MeasurePanel['render']>();
  const host = {
    scene: new Scene(),
    canvas,
    clock,
    ground: () => ground,
    panel: { render },
    phone: () => true,
    touched: () => false,
    poke() {},
    pick: () => ({ x: 760, z: 0 }),
    source: () => source,
  };
  const tool = createMeasure(host as unknown as MeasureHost, filed);
  tool.start({ x: 0, z: 0 });
  canvas.addEventListener.mock.lastCall![1]({ pointerType: 'mouse' });
  return { clock, tool, told: () => render.mock.lastCall![0].res };
}

test('tells the snow of a line that still follows the pointer once it has come', async () => {
  let depth = Number.NaN;
  const snow = { heightAt: () => 2000, valueAt: () => ({ depth, change: 0 }) };
  const { clock, tool, told } = pointAt(snow, 5);
  expect(told()?.sum.depthMax).toBeNaN();
  depth = 1.5;
  tool.redrape(false);
  await clock.advance(1500);
  expect(told()?.sum.depthMax).toBe(1.5);
});

test('measures a line that is seen from afar on the finest ground', async () => {
  const { clock, told } = pointAt({ heightAt: () => 2000 }, 200, {
    ensureUnder: async () => true,
    forget() {},
    resAt: () => 10,
    sampleAt: () => ({ h: 2100, slope_deg: 40, aspect_deg: 0 }),
  });
  expect(told()).toMatchObject({ ha: 2000, step: 200 });
  await clock.advance(1500);
  expect(told()).toMatchObject({ ha: 2100, step: 10, sum: { terrainMax: 40 } });
});
