import { expect, labIn, test } from '../harness.ts';

test.for(['no-preference', 'reduce'] as const)(
  'names and signs share a canvas until a panel takes some of them away, with motion: %s',
  async (reducedMotion, { open }) => {
    const page = await open({ reducedMotion });
    const { drawFrame, seenUnder } = (await labIn(page)).load<
      typeof import('./map-sheets.page.ts')
    >('e2e/places/map-sheets.page.ts');
    await drawFrame();
    expect(await seenUnder('')).toEqual({ seen: [1, 1, 1], atOnce: 1, on: 1 });
    expect(await seenUnder('sheet-open')).toEqual({ seen: [0, 1, 0], atOnce: 3, on: 3 });
    expect(await seenUnder('reporting')).toEqual({ seen: [1, 0, 0], atOnce: 3, on: 3 });
    expect(await seenUnder('')).toEqual({ seen: [1, 1, 1], atOnce: 3, on: 1 });
    await drawFrame(true);
    expect(await seenUnder('')).toEqual({ seen: [1, 1, 1], atOnce: 2, on: 2 });
  },
);
