/*
 * Checks how contour numbers get their places, first on the ground and then on the screen.
 * `coneMap` builds ground whose contour lines are circles, so what `createAnchors` chooses can be
 * checked by arithmetic; tests change its target, switches or revision and call `refresh` again.
 * `CellChoice` and `levelBetween` are also tried alone. Later tests give anchors to `placeNumbers`
 * under a fixed camera, where `draw` hands the numbers of one call to the next through `mem`, as
 * successive frames do.
 */
import { PerspectiveCamera, Vector3 } from 'three';
import { beforeEach, expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { Clock } from '../../core/runtime.ts';
import { SAMPLES, SEG } from '../../geo/mercator.ts';
import type { AppState } from '../../map/app-state.ts';
import type { MercNode } from '../../merc/node/node.ts';
import { CONTOUR_LIFT_M } from '../../shading/contours.ts';
import { createAnchors } from './anchors.ts';
import { CellChoice } from './choose.ts';
import { type ContourAnchor, type DrawnNumber, noNumbers } from './number-state.ts';
import { type NumberFrame, placeNumbers } from './place-numbers.ts';
import { readingAngle, stabilizePose } from './pose.ts';
import { levelBetween } from './scan.ts';

const SIDE_M = 12_000;

/** Two nodes side by side, whose ground is a cone: 3000 m where they meet, falling by half its distance. */
function coneMap(clock: Clock = fakeRuntime()) {
  // At 2000 m from the summit the ground is 2000 m high. Beyond the two nodes the height is
  // missing, which is NaN.
  const heightAt = (x: number, z: number) =>
    Math.abs(x) < SIDE_M && Math.abs(z) < SIDE_M / 2 ? 3000 - Math.hypot(x, z) / 2 : Number.NaN;
  const node = (x0: number, dead = false) =>
    ({
      rect: [x0, -SIDE_M / 2, SIDE_M, SIDE_M],
      leaving: false,
      hSrc: { dead },
    }) as never as MercNode;
  const nodes = [node(-SIDE_M), node(0)];
  // Rows stand closer toward the south, as they do in a Mercator tile.
  const rows = Float64Array.from({ length: SAMPLES }, (_, j) => {
    // The added term is zero at both ends, so the rows still span -6000 to 6000 m. Midway it moves
    // a row 0.05 * 0.25 * 12,000 = 150 m south.
    const v = j / SEG;
    return SIDE_M * (v - 0.5 + 0.05 * v * (1 - v));
  });
  const merc = {
    surfaceRevision: 1,
    nodes: new Map(nodes.map((each, i) => [String(i), each])),
    nodeAt: (x: number) => nodes[x < 0 ? 0 : 1],
    nodeRowZ: () => rows,
    // Looks the row up again from `v`, since a height must belong to the same `z` that `nodeRowZ`
    // reports.
    nodeSurfaceAt: ({ rect: [x0] }: MercNode, u: number, v: number) =>
      heightAt(x0 + u * SIDE_M, rows[Math.round(v * SEG)]),
  };
  const S = { merc, ts: { finestHeightAt: heightAt } } as never as AppState;
  const camera = new PerspectiveCamera(50, 1.6, 5, 1e6);
  camera.position.set(0, 9000, 0.1);
  const target = new Vector3(0, 2000, 0);
  const state = noNumbers();
  const given = { isOn: true, isPhone: false, pokes: 0 };
  const anchors = createAnchors(
    {
      getScene: () => S,
      camera,
      getTarget: () => target,
      isOn: () => given.isOn,
      isPhone: () => given.isPhone,
      size: () => [1280, 800],
      clock,
      labels: { poke: () => void given.pokes++ },
    },
    state,
  );
  return { anchors, state, heightAt, merc, camera, target, given };
}

test('numbers stand on their lines, read along them, and keep apart', () => {
  const { anchors, heightAt, state } = coneMap();
  const built = anchors.refresh();
  expect(built.length).toBeGreaterThan(10);
  for (const { x, z, v, tx, tz } of built) {
    expect(v % 250).toBeCloseTo(0);
    expect(Math.abs(heightAt(x, z) - CONTOUR_LIFT_M - v)).toBeLessThan(0.001);
    // Across the way to the summit, and eastward.
    expect(Math.abs(tx * x + tz * z) / Math.hypot(x, z)).toBeLessThan(0.01);
    expect(tx).toBeGreaterThanOrEqual(0);
    // The filter finds the number itself too, hence one. Within 1.6 cells `CellChoice` leaves out
    // a second number of the same level.
    const near = built.filter(
      (other) => other.v === v && Math.hypot(other.x - x, other.z - z) < 1.6 * state.cellM,
    );
    expect(near).toHaveLength(1);
  }
});

test('places are chosen anew only where the view or the ground has changed', () => {
  const { anchors, target, merc, given, camera } = coneMap();
  const builds = () => {
    anchors.refresh();
    return anchors.stats.builds;
  };
  expect(builds()).toBe(1);
  target.x += 20;
  expect(builds()).toBe(1);
  target.x += 3000;
  expect(builds()).toBe(2);
  merc.surfaceRevision++;
  expect(builds()).toBe(3);
  given.isOn = false;
  expect(anchors.refresh()).toEqual([]);
  expect(builds()).toBe(4);
  given.isOn = true;
  // Now 68 km away, too far for numbers. Switched off and too far share the empty key, so the
  // emptied list comes back without another build.
  camera.position.y = 70_000;
  expect(anchors.refresh()).toEqual([]);
});

test('a choice that takes long lets frames pass, and old places stay until it is complete', async () => {
  const time = fakeRuntime();
  let workMs = 0;
  // Every look at the clock takes a millisecond, so the choice uses up its slice and has to go on
  // later.
  const { anchors, target, given, state } = coneMap({ ...time, ticksMs: () => workMs++ });
  const inOneGo = coneMap().anchors.refresh();
  expect(anchors.refresh()).toEqual([]);
  await time.advance(0);
  expect(anchors.refresh()).toEqual(inOneGo);
  expect(given.pokes).toBe(1);

  target.x += 3000;
  expect(anchors.refresh()).toEqual(inOneGo);
  // Back before the other place is done: only the last one counts.
  target.x -= 3000;
  anchors.refresh();
  await time.advance(0);
  expect(state.anchors).toEqual(inOneGo);
  // The build for the other place was cancelled before its end, so it never poked.
  expect(given.pokes).toBe(2);

  target.x += 3000;
  anchors.refresh();
  given.isOn = false;
  expect(anchors.refresh()).toEqual([]);
  await time.advance(0);
  expect(state.anchors).toEqual([]);
});

// Six anchors for each number that may show: 6 * 7 on a phone, 6 * 15 elsewhere.
test.each([
  [true, 42],
  [false, 90],
])('a close view has a limit (phone: %s), and takes what is nearest', (isPhone, most) => {
  const { anchors, given, camera } = coneMap();
  given.isPhone = isPhone;
  camera.position.y = 4500;
  const places = anchors.refresh();
  expect(places).toHaveLength(most);
  const offM = places.map(({ x, z }) => Math.hypot(x, z));
  expect(offM).toEqual(offM.toSorted((a, b) => a - b));
});

// From 1090 to 1310 m three levels are crossed, and the highest is the answer from either side.
test.each([
  [1010, 1090, undefined],
  [1090, 1110, 1100],
  [1310, 1090, 1300],
])('between %i and %i m lies the level %s', (a, b, level) => {
  expect(levelBetween(a, b, 100)).toBe(level);
  expect(levelBetween(b, a, 100)).toBe(level);
});

test('a cell prefers a number that stands there, then an index line, then its middle', () => {
  const choose = (heldNumbers: { x: number; z: number; v: number }[]) => {
    const choice = new CellChoice({ cellM: 100, indexM: 500, heldNumbers });
    choice.keep({ x: 50, z: 50, v: 600 });
    choice.keep({ x: 90, z: 90, v: 1000 });
    choice.keep({ x: 80, z: 80, v: 1500 });
    choice.keep({ x: 5, z: 5, v: 700 });
    return choice.candidates().map(({ v }) => v);
  };
  expect(choose([])).toEqual([1500]);
  // The old number is 7 m away, within a quarter of a cell, which takes 80,000 off the score. From
  // 40, 40 it is 49 m and does not count.
  expect(choose([{ x: 10, z: 10, v: 700 }])).toEqual([700]);
  expect(choose([{ x: 40, z: 40, v: 700 }])).toEqual([1500]);
});

test('one line carries no row of numbers', () => {
  const choice = new CellChoice({ cellM: 100, indexM: 100, heldNumbers: [] });
  // One level needs 160 m between numbers: 200 is only 150 m from 50 and goes, while 370 is far
  // enough. Other levels are not compared.
  for (const x of [50, 200, 370]) choice.keep({ x: x, z: 50, v: 1000 });
  choice.keep({ x: 250, z: 150, v: 1100 });
  expect(choice.candidates().map(({ x }) => x)).toEqual([50, 250, 370]);
});

// Placing on the screen: a level map of one metre a pixel, seen from straight above.
const [W, H] = [1000, 600];
/**
 * An angle of 90 degrees from 300 m up shows 600 m of ground on 600 pixels, so a place at x, z
 * appears at 500 + x, 300 + z.
 */
const camera = new PerspectiveCamera(90, W / H, 5, 10_000);
camera.position.set(0, 300, 0);
// The usual upward axis would lie along a view straight down and give no direction. With this one
// north is at the top.
camera.up.set(0, 0, -1);
camera.lookAt(0, 0, 0);
camera.updateMatrixWorld();
camera.updateProjectionMatrix();

/**
 * With `fade` at 0.25 a number needs four frames to come or go. `apartPx` is the painter's 0.75 *
 * 190 for a screen that is no phone's.
 */
const frame: NumberFrame = {
  camera,
  w: W,
  h: H,
  ratio: 1,
  exag: 0,
  stepM: 20,
  fade: 0.25,
  still: 'moving',
  apartPx: 142.5,
  insetTop: 50,
  insetBottom: 0,
  taken: [],
  halfWidth: () => 12,
  sightOf: () => 1,
};

const anchor = (x: number, z: number, more: Partial<ContourAnchor> = {}): ContourAnchor => ({
  x,
  z,
  v: 2000,
  tx: 1,
  tz: 0,
  gx: 0,
  gz: 0.5,
  rank: 1,
  testedRevision: 0,
  isOnLine: true,
  sightKey: '',
  sight: 1,
  ...more,
});

let mem: readonly DrawnNumber[] = [];
beforeEach(() => {
  mem = [];
});

/** Opacities by level, and whether another frame is needed. */
function draw(anchors: ContourAnchor[], given: Partial<NumberFrame> = {}) {
  const { numbers, isFading } = placeNumbers(anchors, mem, 100, { ...frame, ...given });
  mem = numbers;
  return [Object.fromEntries(numbers.map(({ v, a }) => [v, a])), isFading];
}

test('a number comes, stays, follows its place and goes', () => {
  const here = [anchor(100, 0)];
  expect(draw(here)).toEqual([{ 2000: 0.25 }, true]);
  for (let i = 0; i < 2; i++) draw(here);
  expect(draw(here)).toEqual([{ 2000: 1 }, false]);
  expect(mem[0].pose).toMatchObject({ sx: expect.closeTo(600), sy: expect.closeTo(300) });
  // The place is 60 m further on, but the level is the same, so it counts as the same number and
  // keeps its opacity.
  expect(draw([anchor(160, 0)])).toEqual([{ 2000: 1 }, false]);
  expect(draw([])).toEqual([{ 2000: 0.75 }, true]);
  for (let i = 0; i < 2; i++) draw([]);
  expect(draw([])).toEqual([{}, false]);
});

test('of two that are too near, the one that stood there stays, then the higher rank', () => {
  // They stand 140 pixels apart, less than the 142.5 required; at 143 both fit.
  const [low, high] = [anchor(0, 0, { v: 1000, rank: 0.5 }), anchor(140, 0, { v: 2000 })];
  expect(draw([low, high])[0]).toEqual({ 2000: 0.25 });
  mem = [];
  draw([low]);
  expect(draw([low, high])[0]).toEqual({ 1000: 0.5 });
  expect(draw([low, { ...high, x: 143 }])[0]).toEqual({ 1000: 0.75, 2000: 0.25 });
});

// The bar ends at 50 and the first number's middle is at 60, too close for its height. The second
// reaches from 500 to 512, over a name that begins at 510. The last would stand at 1020 in a
// window of 1000.
test.each<[string, ContourAnchor, Partial<NumberFrame>]>([
  ['under the top bar', anchor(0, -240), {}],
  ['on a place name', anchor(0, 0), { taken: [[510, 300, 600, 320]] }],
  ['behind a ridge', anchor(0, 0), { sightOf: () => 0.4 }],
  ['on a line that runs up the screen', anchor(0, 0, { tx: 0.6, tz: -0.8 }), {}],
  ['on a slope turned away', anchor(400, 0, { gx: -2, gz: 0 }), { exag: 1e-9 + 0.1 }],
  ['where a step along the line looks short', anchor(0, 0), { stepM: 6 }],
  ['outside the window', anchor(520, 0), {}],
])('no number shows %s', (_, place, given) => {
  expect(draw([place], given)).toEqual([{}, false]);
});

test("the window's edge may cut a number", () => {
  // Its middle is at 995, still inside, while the text reaches to 1007.
  expect(draw([anchor(495, 0)])[0]).toEqual({ 2000: 0.25 });
});

test('numbers read from left to right and rest with the camera', () => {
  // A direction to the left is turned round: 1, 0.1 has the angle atan(0.1) = 0.0997.
  expect(readingAngle(-1, -0.1)).toBeCloseTo(0.0997);
  const last = { sx: 10, sy: 20, angle: 0.1 };
  const next = { sx: 10.2, sy: 20.1, angle: 0.105 };
  // `very` gives back the last pose itself and `moving` the new one. `nearly` rounds: 0.105 * 256
  // = 26.88 becomes 27 / 256.
  expect(stabilizePose(next, last, 'very', 2)).toBe(last);
  expect(stabilizePose(next, last, 'nearly', 2)).toEqual({ sx: 10, sy: 20, angle: 27 / 256 });
  expect(stabilizePose(next, last, 'moving', 2)).toBe(next);
});
