/*
 * Checks the view object that callers get, first over a small adapter with a plane for ground,
 * then over the scene's own adapter with a stub context. The plane's answers follow from simple
 * sums, so the expected values can be worked out by hand. The stub context has no scene built,
 * which leaves questions about ground and reports without an answer, while its busy flag and the
 * fake runtime's time drive the waiting.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { MapContext } from '../map-context.ts';
import { createMapView } from './create-map-view.ts';
import type { MapAdapter } from './mapview.ts';
import { createView } from './scene-adapter.ts';

/** Level ground at 800 m for x up to 100, under rays that point down. */
const flat = {
  name: 'merc',
  // The hit lies straight below the ray's origin, whatever its slope, which holds for the vertical
  // rays used here.
  intersect: ([x, , z], [, down]) => (down < 0 && x <= 100 ? { x, z, h: 800 } : null),
  // NaN means no ground on the adapter's side; the view must turn it into null, as it must the
  // Infinity below.
  heightAt: (x) => (x <= 100 ? 800 : Number.NaN),
  finestHeightAt: () => 801,
  finestResAt: () => Infinity,
  // Pixels serve directly as world x and z, and a negative y has no ray at all.
  screenRay: (x, y) => (y < 0 ? null : { origin: [x, 5000, y], dir: [0, -1, 0] }),
  toGeo: (x, z) => [x / 10, z / 10],
  report: () => null,
} as Partial<MapAdapter> as MapAdapter;

test('questions have an answer or null', () => {
  const view = createMapView(flat);
  expect(view.pickScreen(50, 20)).toEqual({ x: 50, z: 20, h: 800, lon: 5, lat: 2 });
  // Two ways to null: the first ray misses the ground past x = 100, the second pixel has no ray.
  expect([view.pickScreen(500, 20), view.pickScreen(50, -1)]).toEqual([null, null]);
  expect(view.pickRay({ origin: [0, 0, 0], dir: [0, 1, 0] })).toBeNull();
  expect([view.heightAt(1, 1), view.heightAt(101, 1), view.finestResAt(1, 1)]).toEqual([
    800,
    null,
    null,
  ]);
  expect(view.stats()).toEqual({ renderer: 'merc' });
  expect(() => view.setLayer('snow')).toThrow('mapview.setLayer: not implemented');
});

test('a frame reaches each subscriber once, whatever the others do', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const view = createMapView(flat);
  const heard: string[] = [];
  const twice = () => heard.push('twice');
  view.onFrame(twice);
  // Subscribing the same function again adds no second call, and this one `stop` ends it
  // altogether: 'twice' is heard in the first frame only.
  const stop = view.onFrame(twice);
  const stopOnce = view.onFrame(() => {
    heard.push('once');
    // Unsubscribing and then throwing in the middle of a delivery must not keep the frame from the
    // subscriber after it.
    stopOnce();
    throw new Error('broken');
  });
  view.onFrame(({ t, moved }) => heard.push(`${t} ${moved}`));
  view.deliverFrame({ t: 1, moved: true });
  expect(log).toHaveBeenCalledWith('mapview onFrame', new Error('broken'));
  stop();
  view.deliverFrame({ t: 2, moved: false });
  expect(heard).toEqual(['twice', 'once', '1 true', '2 false']);
  log.mockRestore();
});

function fakeMap() {
  const runtime = fakeRuntime();
  const S = { lodBusy: 0, merc: null, frame: null, exag: 1, exagUser: 1 };
  const ctx = {
    env: { S, runtime, season: { mode: 'topo' }, mapOv: { cutting: () => false } },
    camera: { fov: 46 },
    controls: { target: {} },
    canvas: { height: 100 },
    lodTimer: null,
    fly: null,
    viewDistance: () => 1000,
    farDetailFor: () => false,
  } as unknown as MapContext;
  return { ...createView(ctx), S, runtime };
}

test('before a range is built the map has no ground, and says so', () => {
  const { view } = fakeMap();
  expect([view.heightAt(0, 0), view.pickRay({ origin: [0, 9, 0], dir: [0, -1, 0] })]).toEqual([
    null,
    null,
  ]);
  expect([view.report(), view.stats()]).toEqual([null, { renderer: 'merc' }]);
});

test('plain data goes to the overlay that takes it', () => {
  const { view, registerOverlay } = fakeMap();
  const taken: unknown[] = [];
  registerOverlay('cursor', (data) => taken.push(data));
  view.setOverlay('cursor', [11, 47]);
  view.setOverlay('cursor', null);
  expect(taken).toEqual([[11, 47], null]);
  expect(() => view.setOverlay('pistes', [])).toThrow(
    "mapview.setOverlay: no overlay 'pistes' takes plain data",
  );
});

// Quiet has to last 1500 ms after the work ends, so 2000 busy gives 3500. A timeout is answered
// 100 ms past its limit: 5000 gives 5100, and 0 gives 100.
test.each([
  ['at rest', 0, {}, { settled: true, settleMs: 1500 }],
  ['busy for a while', 2000, {}, { settled: true, settleMs: 3500 }],
  ['busy for ever', Infinity, { timeoutMs: 5000 }, { settled: false, settleMs: 5100 }],
  ['no time to wait', 0, { timeoutMs: 0 }, { settled: false, settleMs: 100 }],
])('a map %s is waited for', async (_, busyMs, options, expected) => {
  const { view, S, runtime } = fakeMap();
  if (busyMs) S.lodBusy = 1;
  if (busyMs < Infinity) runtime.after(busyMs, () => (S.lodBusy = 0));
  // Awaited only after time has been advanced: awaiting it here would block the line that moves
  // the time on.
  const settled = view.settled(options);
  await runtime.advance(10_000);
  // Even a settled map does not pass, since without a scene there is no report to judge.
  expect(await settled).toEqual({
    ...expected,
    pass: false,
    verdict: { pass: false, reason: 'no report' },
  });
});
