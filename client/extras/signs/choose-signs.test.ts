/*
 * Checks which signs a `SignChooser` places, and where, with a real camera and `SignRoom` over
 * made-up ground. `sign` turns a position in the window into a place on the ground, `frameOf`
 * builds the frame seen from above, and `chooserOf` returns the keys of the placed signs as one
 * string to compare.
 */
import { PerspectiveCamera } from 'three';
import { expect, test } from 'vitest';
import { cameraPV } from '../../ground/readouts/line-of-sight.ts';
import type { ScreenBox } from '../../map/ports/glass.ts';
import { SignChooser, type SignRules } from './choose-signs.ts';
import type { SignFrame } from './sign-frame.ts';
import type { PlacedSign, Sign } from './sign-layer.ts';
import { SignRoom } from './sign-room.ts';

/**
 * At 90 degrees, a level 1000 m below the eye is 2000 m wide, which makes two metres for each of
 * the 1000 pixels. `sign` counts on both numbers.
 */
const SIDE = 1000;
/** The camera looks straight down from there: a pixel is two metres of the ground, which is 0 m high. */
const EYE_M = 1000 + 8;

const RULES: SignRules<Sign> = { reachOf: () => 5000, radiusOf: () => 10, areaPx2: 40_000 };

/** Where it stands in the window, in pixels. */
const sign = (_k: string, px: number, py: number, sc = 0): Sign => ({
  lon: 0,
  lat: 0,
  _k,
  sc,
  x: 2 * (px - SIDE / 2),
  z: 2 * (py - SIDE / 2),
});

interface View {
  viewM?: number;
  panels?: ScreenBox[];
  names?: number[];
  heightAt?: (x: number, z: number) => number;
}

/**
 * Whatever a view leaves out gets in no sign's way: flat ground at 0 m, no panels, no names, and
 * fog that begins far beyond the scene.
 */
function frameOf({ viewM = 1000, panels = [], names = [], heightAt = () => 0 }: View): SignFrame {
  const camera = new PerspectiveCamera(90, 1, 1, 10_000);
  camera.position.set(0, EYE_M, 0);
  // The default up runs along the line of sight here and can't settle how the window is turned.
  // With -Z up, a greater z lies further down the window, as `sign` assumes.
  camera.up.set(0, 0, -1);
  camera.lookAt(0, 0, 0);
  // No renderer runs here that would bring the matrices up to date after the camera was moved.
  camera.updateMatrixWorld();
  const ground = { finestHeightAt: heightAt, sightHeightAt: heightAt };
  return {
    w: SIDE,
    h: SIDE,
    viewM,
    exag: 1,
    fogNear: 1e6,
    fogFar: 2e6,
    relief: 1,
    revision: 1,
    eye: camera.position,
    pv: cameraPV(camera),
    ground: ground as unknown as SignFrame['ground'],
    room: new SignRoom(panels, names, 0, SIDE),
  };
}

/**
 * The chooser and its list live on from call to call, so the order of calls within a test matters:
 * what showed before can decide what shows next.
 */
function chooserOf(rules: Partial<SignRules<Sign>> = {}) {
  const chooser = new SignChooser({ ...RULES, ...rules });
  const placed: PlacedSign[] = [];
  return (signs: readonly Sign[], view: View = {}, selected: string | null = null): string => {
    chooser.choose(signs, frameOf(view), selected, false, placed);
    return placed.map(({ s }) => s._k).join(' ');
  };
}

// x is -400 m, which lands on pixel 300 only for a point 8 m above the ground. On the ground
// itself it would be about 301.6, too far off for this check.
test('a sign stands where its place is in the window', () => {
  const placed: PlacedSign[] = [];
  new SignChooser(RULES).choose([sign('a', 300, 700)], frameOf({}), null, false, placed);
  const { sx, sy } = placed[0] as PlacedSign;
  expect([sx, sy]).toEqual([expect.closeTo(300, 3), expect.closeTo(700, 3)]);
});

test('a mast ends on the name that stands at its foot', () => {
  const placed: PlacedSign[] = [];
  const chooser = new SignChooser({ ...RULES, hasMast: true });
  const signs = [sign('a', 300, 700), sign('b', 500, 700), sign('c', 700, 700)];
  const frame = frameOf({ names: [290, 690, 350, 710] });
  frame.room.takeCaption(490, 695, 550, 715); // of a hut beside it
  chooser.choose(signs, frame, null, false, placed);
  // The first mast ends at the upper edge of the name, 690, the second at that of the caption,
  // 695. The third has neither at its foot and reaches its own place at 700.
  expect(placed.map(({ sy, mastPx }) => Math.round(sy + mastPx))).toEqual([690, 695, 700]);
});

test('of signs that stand too close the more important shows, else the one that is there already', () => {
  const choose = chooserOf();
  const [a, b, c] = [sign('a', 500, 500, 1), sign('b', 540, 500, 1), sign('c', 560, 500, 2)];
  expect(choose([a, b])).toBe('a');
  expect(choose([b])).toBe('b');
  // `a` won this same pair at first. Now `b` stays, as it was showing after the call before.
  expect(choose([a, b])).toBe('b');
  expect(choose([a, b, c])).toBe('c');
  // Being selected outweighs the higher `sc` of `c`, and also that `c` was there already.
  expect(choose([a, b, c], {}, 'a')).toBe('a');
});

// The sign at 560 with its radius of 10 begins at 550: a box up to 555 touches it, one up to 548
// does not. It is roughly 1000 m from the eye, so beyond a reach of 5 but well within a
// `firmWithin` of 10,000.
test.each<[string, View, Partial<SignRules<Sign>>, string]>([
  ['under a panel', { panels: [[540, 540, 555, 555]] }, {}, ''],
  ['beside a panel', { panels: [[540, 540, 548, 548]] }, {}, 'a'],
  ['under a name', { names: [540, 540, 555, 555] }, {}, ''],
  [
    'close by, where the name makes way',
    { names: [540, 540, 555, 555] },
    { firmWithin: () => 1e4 },
    'a',
  ],
  ['behind a mountain', { heightAt: (x, z) => (Math.hypot(x, z) > 100 ? 0 : 1500) }, {}, ''],
  ['on ground that has not come', { heightAt: () => Number.NaN }, {}, ''],
  ['out of reach', {}, { reachOf: () => 5 }, ''],
  [
    'in a view from too far away',
    { viewM: 2000 },
    { gates: { farthestM: 8000, of: () => 2000 } },
    '',
  ],
])('a sign %s', (_, view, rules, expected) => {
  expect(chooserOf(rules)([sign('a', 560, 560)], view)).toBe(expected);
});

// Each thing in `hidden` would do to hide the sign: a panel over the whole window, a mountain in
// between, and a view past the gate of 2000. The reach of 5 is too short as well.
test('the sign of the open card shows wherever its ground is known', () => {
  const hidden: View = {
    viewM: 7000,
    panels: [[0, 0, SIDE, SIDE]],
    heightAt: (x, z) => (Math.hypot(x, z) > 100 ? 0 : 1500),
  };
  const gates = { farthestM: 8000, of: () => 2000 };
  const choose = chooserOf({ reachOf: () => 5, gates });
  const signs = [sign('a', 560, 560)];
  expect(choose(signs, hidden, 'a')).toBe('a');
  // Being selected lifts the sign's own gate but not `farthestM`: at 7000 it shows, at exactly
  // 8000 it is gone.
  expect(choose(signs, { ...hidden, viewM: 8000 }, 'a')).toBe('');
  // A new object with the same key, so that nothing kept on the first one can answer for ground
  // that is unknown here.
  const elsewhere = [sign('a', 560, 560)];
  expect(choose(elsewhere, { ...hidden, heightAt: () => Number.NaN }, 'a')).toBe('');
});
