import type { BrowserContextOptions, Page } from 'playwright-core';
import { expect, labIn, test } from '../harness.ts';

type Point = [x: number, y: number, z: number];

/** Looks north at ground that lies 1000 m high, from 5 km and 53 degrees from straight down. */
const EYE: Point = [0, 4000, 4000];
const LOOK: Point = [0, 1000, 0];

async function start(
  open: (options: BrowserContextOptions) => Promise<Page>,
  prepare?: () => void,
) {
  const blank = await open({ viewport: { width: 800, height: 600 }, hasTouch: !prepare });
  if (prepare) await blank.addInitScript(prepare);
  const { page, load } = await labIn(blank);
  const map = load<typeof import('./gestures.page.ts')>('e2e/map/gestures.page.ts');
  await map.look(EYE, LOOK);
  return { page, map };
}

const apart = (a: Point | null, b: Point | null) =>
  a && b ? Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]) : Number.NaN;

test('the wheel zooms toward the ground under the cursor, and comes to rest', async ({ open }) => {
  const { map } = await start(open);
  const at = { clientX: 520, clientY: 400 };
  const before = await map.groundAt(520, 400);
  expect(await map.wheel({ ...at, deltaY: -100 })).toBe(false);
  await map.wheel({ ...at, deltaY: -1, deltaMode: 2 });
  const { dist, frames } = await map.pass(1200);
  expect(dist).toBeCloseTo(5000 * Math.exp(-0.06 * 2.5), 0);
  expect(frames).toBe(0);
  expect(apart(before, await map.groundAt(520, 400))).toBeLessThan(0.1);

  await map.look(EYE, LOOK);
  await map.wheel({ ...at, deltaY: -100 });
  await map.wheel({ ...at, deltaY: 3, deltaMode: 1 });
  expect((await map.pass(1200)).dist).toBeCloseTo(5000 * Math.exp(0.06 * 0.99), 0);
  await map.look(EYE, LOOK);
  await map.wheel({ ...at, deltaY: -300, ctrlKey: true });
  expect((await map.pass(1200)).dist).toBeCloseTo(5000 * Math.exp(-0.6), 0);
});

test('zooming down to the ground stays above it', async ({ open }) => {
  const { map } = await start(open);
  for (let turn = 0; turn < 60; turn++) {
    await map.wheel({ clientX: 400, clientY: 300, deltaY: -150 });
    await map.pass(100);
  }
  const { dist, tilt, target } = await map.pass(1000);
  expect(target[1] + dist * Math.cos((tilt * Math.PI) / 180)).toBeGreaterThan(1027.9);
});

test('a double tap glides halfway to the tapped ground', async ({ open }) => {
  const { map } = await start(open);
  await map.fly();
  const tapped = await map.groundAt(300, 380);
  const before = await map.state();
  expect(await map.call('doubleTapZoom', 300, 380)).toBe(true);
  const after = await map.pass(360);
  expect(after).toMatchObject({ dist: 2500, bearing: 0, tilt: before.tilt, frames: 0 });
  expect(apart(tapped, after.target as Point)).toBeLessThan(0.01);
  expect(after.events).toEqual(['jump', 'pass']);

  await map.look([0, 1500, 4000], [0, 1500, 0]);
  expect(await map.call('doubleTapZoom', 300, 20)).toBe(false);
});

test('the look point stays on the ground when the relief rises under a move', async ({ open }) => {
  const { map } = await start(open);
  const moves = [
    () => map.call('doubleTapZoom', 300, 380),
    () => map.wheel({ clientX: 520, clientY: 400, deltaY: -300, ctrlKey: true }),
  ];
  for (const move of moves) {
    await map.raiseRelief(0);
    await move();
    await map.pass(100);
    await map.raiseRelief(0.7);
    await map.pass(300);
    await map.raiseRelief(1);
    expect((await map.state()).target[1]).toBeCloseTo(1000);
  }
});

test('a press or a key lets go of a glide and a zoom', async ({ open }) => {
  const { map, page } = await start(open);
  await map.call('captureHome');
  await page.mouse.move(400, 300);
  for (const move of [
    () => map.call('doubleTapZoom', 300, 380),
    () => map.wheel({ clientX: 520, clientY: 400, deltaY: -150 }),
  ]) {
    await move();
    const { target } = await map.pass(100);
    await page.mouse.down();
    expect((await map.pass(400)).target).toEqual(target);
    await page.mouse.up();
  }

  await map.call('doubleTapZoom', 300, 380);
  await map.pass(100);
  expect(await map.call('camKey', 'reset')).toBe(true);
  expect(await map.pass(400)).toMatchObject({ dist: 5000, target: LOOK, frames: 0 });
  expect((await map.state()).events).toContain('relief for 5000');
});

test('keys move, turn, tilt and zoom', async ({ open }) => {
  const { map } = await start(open);
  expect(await map.call('camKey', 'reset')).toBe(false);
  const { tilt } = await map.state();
  const cases = [
    [['pan-forward'], { target: [0, 1000, -400] }],
    [['pan-right', 'pan-right', 'pan-left'], { target: [400, 1000, 0] }],
    [['yaw-left', 'yaw-left'], { bearing: -30, target: LOOK }],
    [['yaw-right'], { bearing: 15 }],
    [['tilt-up'], { tilt: tilt + 6, dist: 5000 }],
    [['tilt-down'], { tilt: tilt - 6, bearing: 0 }],
    [['zoom-in'], { dist: 4100 }],
    [['zoom-out'], { dist: 6100 }],
  ] as const;
  for (const [actions, expected] of cases) {
    await map.look(EYE, LOOK);
    for (const action of actions) expect(await map.call('camKey', action)).toBe(true);
    expect(await map.pass(1000), actions[0]).toMatchObject({ ...expected, frames: 0 });
  }
});

test('a second tap that drags zooms about its place, and turns', async ({ open }) => {
  const { map } = await start(open);
  const tapped = await map.groundAt(700, 500);
  await map.call('dragZoomStart', 700, 500);
  await map.call('dragZoom', Math.log(2));
  expect((await map.state()).dist).toBeCloseTo(2500, 0);
  expect(apart(tapped, await map.groundAt(700, 500))).toBeLessThan(0.1);
  const { bearing } = await map.state();
  await map.call('dragYawStart');
  await map.call('dragYaw', Math.PI / 2);
  expect((await map.state()).bearing - bearing).toBeCloseTo(-90);
});

test('two fingers hold the ground between them, or tilt; the one that stays goes on panning', async ({
  open,
}) => {
  const { map, page } = await start(open);
  const session = await page.context().newCDPSession(page);
  type Finger = [x: number, y: number, id?: number];
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: Finger[]) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([x, y, id], at) => ({ x, y, id: id ?? at })),
    });
  /** The browser hands out a finger's last move with the next frame. */
  const seen = async () => {
    await page.evaluate(() => new Promise((next) => requestAnimationFrame(() => setTimeout(next))));
    return map.state();
  };
  await touch('touchStart', [300, 350]);
  await touch('touchStart', [300, 350], [500, 350]);
  await touch('touchMove', [350, 350], [450, 350]); // the browser keeps the first few pixels
  const before = await seen();
  const held = await map.groundAt(400, 350);
  await map.layoutReads();
  for (let px = 1; px <= 50; px++) await touch('touchMove', [350 - px, 350], [450 + px, 350]);
  const pinched = await seen();
  expect(await map.layoutReads()).toBe(0);
  expect(pinched.dist / before.dist).toBeCloseTo(0.5, 2);
  expect(apart(held, await map.groundAt(400, 350))).toBeLessThan(5);

  // Clockwise on the screen: the map turns along, so the view turns the other way. Not for the first 10
  // degrees.
  for (let deg = 1; deg <= 30; deg++) {
    const [x, y] = [100 * Math.cos((deg * Math.PI) / 180), 100 * Math.sin((deg * Math.PI) / 180)];
    await touch('touchMove', [400 - x, 350 - y], [400 + x, 350 + y]);
  }
  const twisted = await seen();
  expect(twisted.bearing - pinched.bearing).toBeCloseTo(-19, 0);
  expect(apart(held, await map.groundAt(400, 350))).toBeLessThan(5);

  await touch('touchEnd');
  await touch('touchStart', [350, 270], [450, 270]);
  await map.layoutReads();
  for (let y = 300; y <= 340; y++) await touch('touchMove', [350, y], [450, y]);
  const tilted = await seen();
  expect(await map.layoutReads()).toBe(0);
  expect(tilted.tilt - twisted.tilt).toBeLessThan(-10);
  expect(tilted.tilt - twisted.tilt).toBeGreaterThan(-12.1);
  expect(tilted.dist).toBeCloseTo(twisted.dist, 0);
  expect(tilted.bearing).toBeCloseTo(twisted.bearing, 0);

  await touch('touchStart', [350, 340], [450, 340], [600, 200]);
  await touch('touchMove', [300, 340], [500, 340], [600, 200]);
  expect(await seen()).toEqual(tilted);
  await touch('touchEnd', [300, 340]);
  await touch('touchMove', [501, 340, 1], [601, 200, 2]);
  expect(await seen()).toEqual(tilted);
  await touch('touchEnd');

  await touch('touchStart', [300, 350], [500, 350]);
  await touch('touchMove', [300, 350], [540, 330]);
  await touch('touchMove', [300, 350], [600, 250]);
  const resting = await seen();
  expect(resting.tilt).toBeCloseTo(tilted.tilt, 3);
  expect(resting.bearing).toBeCloseTo(tilted.bearing, 3);
  await touch('touchEnd', [600, 250, 1]);
  const left = await map.groundAt(300, 350);
  await touch('touchMove', [350, 400]);
  await seen();
  expect(apart(left, await map.groundAt(350, 400))).toBeLessThan(5);
  await touch('touchEnd');
});

test('the map follows a twist on a Mac trackpad', async ({ open }) => {
  const { map, page } = await start(open, () => {
    Object.defineProperty(Navigator.prototype, 'platform', { value: 'MacIntel' });
    Object.assign(window, { ongesturechange: null });
  });
  await page.evaluate(() => {
    const tell = (type: string, scale: number, rotation: number) => {
      const event = new Event(type, { bubbles: true, cancelable: true });
      document.querySelector('canvas')?.dispatchEvent(Object.assign(event, { scale, rotation }));
    };
    tell('gesturestart', 1, 0);
    tell('gesturechange', 1.25, 10);
    tell('gesturechange', 2, 20);
  });
  expect(await map.state()).toMatchObject({ dist: 2500, bearing: -20, target: LOOK });
});
