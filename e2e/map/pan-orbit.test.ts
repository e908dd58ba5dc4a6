/*
 * Steers a map over a plain slope with mouse, fingers and keys, and reads the outcome back as
 * ground points and camera state. Each test opens its own page and loads the page module there.
 * Input goes through the browser, but flights and glides advance only when a test asks for frames,
 * so the order of look, input and frames decides what an expectation sees.
 */
import type { Page } from 'playwright-core';
import { expect, labIn, test } from '../harness.ts';

const WINDOW = { viewport: { width: 800, height: 600 }, hasTouch: true };

async function mapIn(page: Page) {
  const lab = await labIn(page);
  return lab.load<typeof import('./pan-orbit.page.ts')>('e2e/map/pan-orbit.page.ts');
}

/**
 * A precision of -1.5 allows a difference of 10^1.5 / 2, about 16 m. A null place becomes
 * undefined, which null does not equal, so a drag that misses the ground both times still fails.
 */
const near = (place: number[] | null) => place?.map((metres) => expect.closeTo(metres, -1.5));

test('a drag holds the ground that it grabbed, and a turn the ground under it', async ({
  open,
}) => {
  const page = await open(WINDOW);
  const map = await mapIn(page);
  const { mouse } = page;
  for (const [dist, tilt] of [
    [8000, 70],
    [22_000, 40],
    [90_000, 6],
  ] as const) {
    await map.look(dist, tilt, 30);
    // Changes that the new distance sets going get 1920 ms to finish, so that the ground does not
    // move by itself once it is grabbed.
    await map.frames(120);
    const grabbed = await map.groundAt(300, 420);
    await mouse.move(300, 420);
    await mouse.down();
    await mouse.move(420, 300, { steps: 5 });
    // The button is still down, so these frames show the hold and not a glide.
    await map.frames(3);
    expect(await map.groundAt(420, 300)).toEqual(near(grabbed));
    await mouse.up();
    const { isDragging, isGliding } = await map.state();
    expect({ isDragging, isGliding }).toEqual({ isDragging: false, isGliding: false });
  }

  await map.look(8000, 60);
  const pivot = await map.groundAt(300, 420);
  await mouse.move(300, 420);
  await mouse.down({ button: 'right' });
  await mouse.move(360, 420, { steps: 3 });
  const turned = await map.state();
  // Sixty pixels to the right turn the map by 36 degrees, 0.6 a pixel.
  expect(turned).toMatchObject({ az: 36, tilt: 60, dist: 8000 });
  expect(await map.groundAt(300, 420)).toEqual(near(pivot));
  // Far outside the window on purpose: the captured pointer still reports, and the tilt runs into
  // its upper end, then its lower one.
  await mouse.move(360, -5000);
  expect((await map.state()).tilt).toBeGreaterThan(86);
  await mouse.move(360, 5000);
  expect((await map.state()).tilt).toBeCloseTo(1.1, 1);
  await mouse.up({ button: 'right' });
});

test.for(['left', 'right'] as const)(
  'a press with the %s button ends a flight where it is, and loads for the view there',
  async (button, { open }) => {
    const page = await open(WINDOW);
    const map = await mapIn(page);
    await map.look(8000, 60);
    await map.flyEast();
    // After 800 ms the flight is still under way, which the next line makes sure of.
    await map.frames(50);
    expect((await map.state()).isFlying).toBe(true);
    const before = await map.state();
    await page.mouse.move(400, 300);
    await page.mouse.down({ button });
    await page.mouse.up({ button });
    const stopped = await map.state();
    expect(stopped).toMatchObject({ isFlying: false, target: before.target });
    // Compared with the count just before the press, so loads from earlier in the flight do not
    // matter.
    expect(stopped.passes).toBe(before.passes + 1);
    await map.frames(20);
    // Only x and z must hold, since the height of the target may still settle.
    expect((await map.state()).target.filter((_, axis) => axis !== 1)).toEqual(
      before.target.filter((_, axis) => axis !== 1),
    );
  },
);

test('while the map lies down, keys tilt it as far as ever', async ({ open }) => {
  const map = await mapIn(await open(WINDOW));
  // One key press adds 6 degrees to the 40 set below, which gives 46 at the two nearer distances.
  // At 60 km the map has lain down, and the tilt ends at 5.7.
  for (const [dist, tilted] of [
    [8000, 46],
    [22_000, 46],
    [60_000, 5.7],
  ] as const) {
    await map.look(dist, 40);
    await map.frames(120);
    await map.camKey('tilt-up');
    await map.frames(60);
    expect((await map.state()).tilt).toBe(tilted);
  }
});

test('a flight that begins under a drag takes the map out of the hand', async ({ open }) => {
  const page = await open(WINDOW);
  const map = await mapIn(page);
  for (const button of ['left', 'right'] as const) {
    await map.look(8000, 60);
    await page.mouse.move(400, 300);
    await page.mouse.down({ button });
    await page.mouse.move(420, 300);
    await map.flyEast();
    // 130 frames are 2080 ms, enough for the flight to land while the button stays down.
    await map.frames(130);
    const landed = await map.state();
    expect(landed.isFlying).toBe(false);
    // With the button still down, this move would drag the map if the hand had kept its hold.
    await page.mouse.move(430, 300);
    expect(await map.state()).toEqual(landed);
    await page.mouse.up({ button });
  }
});

test('a finger that lets go in motion leaves the map gliding, until the next press', async ({
  open,
}) => {
  const page = await open(WINDOW);
  const map = await mapIn(page);
  // Raw protocol events let the test set the time of each touch and put down several fingers.
  const session = await page.context().newCDPSession(page);
  // Fingers keep their own time, however busy the machine is.
  let atS = Date.now() / 1000;
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: [number, number][]) => {
    atS += 0.016;
    return session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([x, y], id) => ({ x, y, id })),
      timestamp: atS,
    });
  };
  const swipe = async () => {
    await touch('touchStart', [300, 300]);
    // Five moves of 20 pixels, 16 ms apart by the touch clock, make a steady 1.25 pixels a
    // millisecond.
    for (let x = 320; x <= 400; x += 20) {
      await map.frames(1);
      await touch('touchMove', [x, 300]);
      // The browser hands moves over with its next frame.
      await page.evaluate(() => new Promise(requestAnimationFrame));
    }
  };

  await map.look(8000, 60);
  await swipe();
  // With the 16 ms that touch() adds, the finger rests for 96 ms before it lifts, and its speed no
  // longer counts.
  atS += 0.08;
  await touch('touchEnd');
  expect((await map.state()).isGliding).toBe(false);

  await swipe();
  await touch('touchEnd');
  const released = await map.state();
  await map.frames(10);
  const gliding = await map.state();
  expect([released.isGliding, gliding.isGliding]).toEqual([true, true]);
  // The finger went right, so the ground follows it east and the target moves west, to a smaller
  // x.
  expect(gliding.target[0]).toBeLessThan((released.target[0] ?? 0) - 100);
  await touch('touchStart', [300, 300]);
  expect(await map.state()).toMatchObject({ isGliding: false, isDragging: true, touches: 1 });
  // The list names every finger that is down, so the first one is repeated beside the second.
  await touch('touchStart', [300, 300], [500, 300]);
  expect(await map.state()).toMatchObject({ isDragging: false, touches: 2 });
  await touch('touchEnd');

  await swipe();
  await touch('touchEnd');
  // Nobody touches the map for 3.2 s, so this glide has to run out by itself.
  await map.frames(200);
  expect((await map.state()).isGliding).toBe(false);
});
