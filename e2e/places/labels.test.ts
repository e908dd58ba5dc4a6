// PICTURES=folder keeps a picture of each view.
import { join } from 'node:path';
import { expect, labIn, test } from '../harness.ts';
import type { Look, Shown } from './labels.page.ts';

const { PICTURES } = process.env;
const DESKTOP = { viewport: { width: 1280, height: 800 } };
const TILTED: Look = { x: 0, z: 0, d: 14_000, tilt: 68 };
const FLAT: Look = { x: 0, z: 0, d: 40_000, tilt: 0, flat: 1 };

const LOOKS: [name: string, look: Look][] = [
  ['tilted', TILTED],
  ['turned', { x: 0, z: 0, d: 24_000, tilt: 55, bearing: 40 }],
  ['flat', FLAT],
];

const covered = (shown: readonly Shown[]) =>
  shown.flatMap((a, at) =>
    shown
      .slice(at + 1)
      .filter(
        ({ box: [left, top, right, bottom] }) =>
          a.box[0] < right && left < a.box[2] && a.box[1] < bottom && top < a.box[3],
      )
      .map((b) => `${a.name} and ${b.name}`),
  );

test('names stand clear of each other, and a resting map writes nothing', async ({ open }) => {
  const page = await open(DESKTOP);
  const lab = (await labIn(page)).load<typeof import('./labels.page.ts')>(
    'e2e/places/labels.page.ts',
  );
  await lab.fill();
  for (const [name, look] of LOOKS) {
    const { shown, writes } = await lab.rest(look);
    if (PICTURES) await page.screenshot({ path: join(PICTURES, `labels-${name}.png`) });
    expect(shown.length, name).toBeGreaterThan(20);
    expect({ writes, covered: covered(shown) }, name).toEqual({ writes: 0, covered: [] });
  }
  const { shown } = await lab.rest(FLAT);
  const [left, top, right, bottom] = shown[3].box;
  expect(await lab.hover((left + right) / 2, (top + bottom) / 2)).toBe(shown[3].name);
});

test('names keep their places while the camera trembles, pans and turns', async ({ open }) => {
  const lab = (await labIn(await open(DESKTOP))).load<typeof import('./labels.page.ts')>(
    'e2e/places/labels.page.ts',
  );
  await lab.fill();
  const names = (shown: readonly Shown[]) => shown.map(({ id }) => id);

  const { shown } = await lab.rest(TILTED);
  const trembling = Array.from({ length: 20 }, (_, i) => ({
    ...TILTED,
    x: i % 2 ? 3 : -3,
    bearing: i % 3 ? 0.02 : -0.02,
  }));
  for (const frame of await lab.move(trembling)) expect(names(frame)).toEqual(names(shown));

  // On the flat map the same names come back, though others were let in on the way.
  const before = (await lab.rest(FLAT)).shown;
  const there = Array.from({ length: 30 }, (_, i) => ({ ...FLAT, x: 300 * i }));
  const frames = await lab.move([...there, ...there.toReversed()]);
  expect(names(frames.at(-1) ?? [])).toEqual(names(before));
});

test('names are told where they are drawn once the view rests, and a moving one writes nothing', async ({
  open,
}) => {
  const page = await open(DESKTOP);
  const lab = (await labIn(page)).load<typeof import('./labels.page.ts')>(
    'e2e/places/labels.page.ts',
  );
  await lab.fill();
  const { shown } = await lab.rest(TILTED);
  const drawn = shown.map(({ name, box: [left, top] }) => ({
    name,
    left: Math.round(left),
    top: Math.round(top),
  }));
  await expect.poll(lab.told).toEqual(drawn);
  // Forced colours would write them over the drawn ones.
  await page.emulateMedia({ forcedColors: 'active' });
  const ink = await page
    .locator('.lbl')
    .first()
    .evaluate((name) => getComputedStyle(name).color);
  expect(ink).toBe('rgba(0, 0, 0, 0)');
  const turning = Array.from({ length: 20 }, (_, i) => ({ ...TILTED, bearing: i }));
  expect(await lab.writesOf(turning)).toBe(0);
});

test('a range is lettered along its axis from left to right, from either side', async ({
  open,
}) => {
  const lab = (await labIn(await open(DESKTOP))).load<typeof import('./labels.page.ts')>(
    'e2e/places/labels.page.ts',
  );
  await lab.fill();
  for (const bearing of [0, 180]) {
    await lab.rest({ ...FLAT, bearing });
    const [{ text, glyphs }] = await lab.curves();
    expect(text).toBe('RAMOLER ALPEN');
    const xs = glyphs.map(({ x }) => x);
    expect(xs).toEqual(xs.toSorted((a, b) => a - b));
    expect(await lab.inkedShare()).toBeGreaterThan(0.002);
  }
  // From far above the letters would crowd together.
  await lab.rest({ ...FLAT, d: 250_000 });
  expect(await lab.curves()).toEqual([]);
  expect(await lab.inkedShare()).toBe(0);
});
