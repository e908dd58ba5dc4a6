// Every panel, filled as its unit will fill it. To look at them oneself:
// PICTURES=folder GROUND=picture.png npm run page -- e2e/app/panels
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { PAGE_ELEMENTS } from '../../client/app/page-elements.ts';
import { answering, expect, labIn, test } from '../harness.ts';
import { sizeOf, WINDOWS } from '../windows.ts';

const { PICTURES, GROUND } = process.env;
const ground = GROUND
  ? `url(data:image/png;base64,${readFileSync(GROUND, 'base64')})`
  : 'linear-gradient(#7aa7d8, #e8eef6 40%, #fff)';

const phone = { isMobile: true, hasTouch: true };
test.for(WINDOWS)('at $size in $locale nothing is covered or cut', async (window, { open }) => {
  const page = await open({ ...window, viewport: sizeOf(window), reducedMotion: 'reduce' });
  const example = (await labIn(page)).load<typeof import('./example.page.ts')>(
    'e2e/app/example.page.ts',
  );
  const show = async (panel?: string) => {
    await example.show(ground, panel);
    if (PICTURES) {
      await page.screenshot({ path: join(PICTURES, `${panel ?? 'map'}-${window.size}.png`) });
    }
  };
  const faults: string[] = [];

  for (const panel of [undefined, 'sheetSpot']) {
    await show(panel);
    faults.push(
      ...(await page.evaluate(() => {
        const apart =
          'body:not(.menu-open) #menuBtn, #searchBtn, .status, #legend, #bar, #layerMenu, #mapctl, #ctlLayers, #ctlNorth, .sheet.open';
        const boxes = [...document.querySelectorAll(apart)]
          .filter((each) => each.checkVisibility({ visibilityProperty: true }))
          .map((each) => ({ id: each.id, ...each.getBoundingClientRect().toJSON() }));
        const covered = boxes.flatMap((a, at) =>
          boxes
            .slice(at + 1)
            .filter(
              (b) => a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom,
            )
            .map((b) => `${a.id} lies on ${b.id}`),
        );
        const cut = [...document.querySelectorAll('#bar, #bar button')]
          .filter((each) => each.textContent && each.checkVisibility())
          .filter((each) => each.scrollWidth > each.clientWidth)
          .map((each) => `"${each.textContent}" is cut`);
        return [...covered, ...cut];
      })),
    );
  }

  for (const panel of [...Object.keys(PAGE_ELEMENTS.sheets), 'search']) {
    await show(panel);
    faults.push(
      ...(await page.evaluate((id) => {
        const element = document.getElementById(id)!;
        const { left, top, right, bottom } = element.getBoundingClientRect();
        const isWhole = left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight;
        const isWide = [element, ...element.querySelectorAll('.sheet-body')].some(
          (each) => each.scrollWidth > each.clientWidth,
        );
        const isSeen = getComputedStyle(element).opacity === '1';
        return isWhole && isSeen && !isWide ? [] : [`${id} is not whole`];
      }, panel)),
    );
  }
  expect(faults).toEqual([]);
});

test('a spot leaves a phone a third of its window for the map', async ({ open }) => {
  const page = await open({ ...phone, locale: 'de', reducedMotion: 'reduce' });
  const example = (await labIn(page)).load<typeof import('./example.page.ts')>(
    'e2e/app/example.page.ts',
  );
  const shares: Record<string, number> = {};
  for (const size of ['360x640', '390x664', '390x844']) {
    const [width = 0, height = 0] = size.split('x').map(Number);
    await page.setViewportSize({ width, height });
    await example.show(ground, 'sheetSpot');
    if (PICTURES) await page.screenshot({ path: join(PICTURES, `spot-${size}.png`) });
    shares[size] = await page.evaluate(() => {
      const boxOf = (id: string) => document.getElementById(id)!.getBoundingClientRect();
      return (boxOf('sheetSpot').top - boxOf('top').bottom) / innerHeight;
    });
  }
  expect(Object.entries(shares).filter(([, share]) => share < 1 / 3)).toEqual([]);
}, 120_000);

test('in a column of layers, the headings below make way for an open box that grows', async ({
  site,
}) => {
  const page = await site('#snow,@46.97_11.1,d14k,v2', { viewport: { width: 820, height: 1180 } });
  await answering(page);
  const heading = (name: string) => page.locator('.layer-heading', { hasText: name });
  await heading('Snow').click();
  await page.locator('#layerSnow [data-layer="powder"]').click(); // its days come in
  await heading('Terrain').click({ timeout: 10_000 });
  await page.locator('#layerTerrain').waitFor();
}, 120_000);

test('names and signs make room for what is read over the map', async ({ open }) => {
  const page = await open({ reducedMotion: 'reduce' });
  const example = (await labIn(page)).load<typeof import('./example.page.ts')>(
    'e2e/app/example.page.ts',
  );
  const seen = async (panel?: string) => {
    await example.show(ground, panel);
    return page.evaluate(() =>
      [...document.querySelectorAll('.over-map')]
        .filter((each) => each.checkVisibility({ opacityProperty: true }))
        .map(({ id }) => id),
    );
  };
  const names = ['topoLabelCanvas', 'rangeCanvas', 'labels'];
  const signs = ['hutCanvas', 'parkCanvas', 'wcCanvas', 'transitCanvas'];
  expect({
    map: await seen(),
    drawer: await seen('sheetSpot'),
    sheet: await seen('sheetDates'),
    report: await seen('sheetReport'),
  }).toEqual({
    map: ['borderCanvas', ...names, 'ovCanvas', ...signs],
    drawer: ['borderCanvas', ...names, 'ovCanvas', ...signs],
    sheet: ['borderCanvas', 'ovCanvas'],
    report: ['borderCanvas', ...names],
  });
});

test.for(['en', 'de'])('in %s, the legend of each layer can be read', async (locale, { open }) => {
  const faults: string[] = [];
  for (const [options, sizes] of [
    [{}, ['1280x800', '1000x700', '820x1180']],
    [phone, ['390x844', '844x390']],
  ] as const) {
    const page = await open({ locale, reducedMotion: 'reduce', ...options });
    const example = (await labIn(page)).load<typeof import('./example.page.ts')>(
      'e2e/app/example.page.ts',
    );
    for (const size of sizes) {
      const [width = 0, height = 0] = size.split('x').map(Number);
      await page.setViewportSize({ width, height });
      await example.show(ground);
      faults.push(...(await example.legendFaults()).map((fault) => `${size} ${fault}`));
    }
  }
  expect(faults).toEqual([]);
});
