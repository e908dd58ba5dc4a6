/*
 * The controls, the filter popover and the rows are tried here in a real browser, against the
 * samples of the page module. A test loads that module by its path, calls one of its show
 * functions, and then acts by mouse, keyboard or accessible name. For the controls it compares the
 * texts from reports(), and since each call empties them, an expectation covers only what has
 * happened since the call before. The steps of the first test build on each other: values and
 * focus carry over from one to the next.
 */
import type { Page } from 'playwright-core';
import { expect, labIn, test } from '../harness.ts';

/**
 * Only the type is imported, so the page module, which needs a document, does not run in the
 * test's own process.
 */
type Controls = typeof import('./controls.page.ts');
const PATH = 'e2e/finder/controls.page.ts';

/** Where a point of an element lies, from its left and top as shares of its size. */
async function pointOf(page: Page, selector: string, x: number, y: number, nth = 0) {
  // An element that is not visible has no box, and the next line would then throw. The box is
  // measured from the viewport, as the mouse positions are.
  const box = (await page.locator(selector).nth(nth).boundingBox())!;
  return [box.x + x * box.width, box.y + y * box.height] as const;
}

test('the controls answer fingers, keys and screen readers', async ({ open }) => {
  const page = await open({ viewport: { width: 1100, height: 900 } });
  const lab = await labIn(page);
  const { showControls, reports } = lab.load<Controls>(PATH);
  await showControls();

  // Over three petals in one sweep: all take what the first one took.
  const rose = '.rose > svg';
  // Index 1 is the rose without a value. The three points lie over north, north-east and east.
  await page.mouse.move(...(await pointOf(page, rose, 0.5, 0.2, 1)));
  await page.mouse.down();
  await page.mouse.move(...(await pointOf(page, rose, 0.7, 0.3, 1)));
  await page.mouse.move(...(await pointOf(page, rose, 0.8, 0.5, 1)));
  await page.mouse.up();
  // Each petal that is reached reports the whole rose, and the release reports it once more as
  // done.
  expect(await reports()).toEqual([
    'empty rose 1,0,0,0,0,0,0,0',
    'empty rose 1,1,0,0,0,0,0,0',
    'empty rose 1,1,1,0,0,0,0,0',
    'empty rose done 1,1,1,0,0,0,0,0',
  ]);
  // A press in the middle clears all petals.
  await page.mouse.click(...(await pointOf(page, rose, 0.5, 0.5, 1)));
  expect((await reports()).at(-1)).toBe('empty rose done 0,0,0,0,0,0,0,0');

  const north = page.getByRole('button', { name: /^north: ideal, regional new snow \(cm\) 14$/ });
  await north.focus();
  // From north, one step to the left wraps around to north-west. Enter then raises that petal from
  // 1 to 2, which is the last number below.
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('Enter');
  const flagged = /^north-east: fine, regional new snow \(cm\) 11, bulletin problem aspect$/;
  expect(await page.getByRole('button', { name: flagged }).count()).toBe(1);
  expect(await page.locator('.rose').first().locator('g[tabindex="0"]').count()).toBe(2);
  expect((await reports()).at(-1)).toBe('rose done 2,1,0,0,0,0,0,2');

  // A bare click event without any pointer movement before it, as assistive software may send it.
  // South is the fifth number, and goes from 0 to 1.
  await page.getByRole('button', { name: 'south: off' }).first().dispatchEvent('click');
  expect((await reports()).at(-1)).toBe('rose done 2,1,0,0,1,0,0,2');

  // A thumb that is grabbed beside its middle does not jump.
  const upper = page.getByRole('slider', { name: 'Vert maximum' }).first();
  const { x, y, width, height } = (await upper.boundingBox())!;
  // Three pixels inside the right edge. Had the thumb jumped to the pointer, a new value would be
  // reported, not just "done" with the old one.
  await page.mouse.move(x + width - 3, y + height / 2);
  await page.mouse.down();
  await page.mouse.up();
  expect(await reports()).toEqual(['vert done 600,1200']);
  // The press has left the focus on the thumb. With Shift a key moves it by ten steps of 50, from
  // 1200 to 700.
  await page.keyboard.press('Shift+ArrowLeft');
  expect(await reports()).toEqual(['vert 600,700', 'vert done 600,700']);
  expect(await upper.getAttribute('aria-valuetext')).toBe('700 m');

  // "Any" opens both numbers; Escape leaves all as it was, and stays in the panel.
  const any = page.getByRole('button', { name: 'Any' }).first();
  await any.click();
  await page.keyboard.press('Escape');
  expect(await reports()).toEqual([]);
  await any.click();
  // The comma is accepted as a thousands separator. The upper number was not touched and becomes
  // the end of the scale, 2400.
  await page.keyboard.type('1,200');
  await page.keyboard.press('Enter');
  expect(await reports()).toEqual(['any 1200,2400', 'any done 1200,2400']);
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('1,200 m');

  // From one number to the other, which is there only while somebody types.
  await page.getByRole('button', { name: '1,200 m' }).click();
  await page.keyboard.type('0');
  // Leaving the first field by a click has to keep its 0 and still open the second one.
  await page.getByRole('button', { name: '2,400 m' }).first().click();
  await page.keyboard.type('900');
  await page.keyboard.press('Enter');
  expect((await reports()).at(-1)).toBe('any done 0,900');

  // Without "exact", "0 m" would also match names such as "700 m".
  await page.getByRole('button', { name: '0 m', exact: true }).click();
  await page.keyboard.type('800');
  // Tab leads straight from the lower field to the upper one, and 800 is kept on the way.
  await page.keyboard.press('Tab');
  await page.keyboard.type('1100');
  await page.keyboard.press('Enter');
  expect((await reports()).at(-1)).toBe('any done 800,1100');

  // Heights run up the page.
  await page.mouse.click(...(await pointOf(page, '.band > .column', 0.7, 0.01)));
  expect(await reports()).toEqual(['band 1800,3500', 'band done 1800,3500']);
  // The click has also focused that end; PageDown lowers it by 500.
  await page.keyboard.press('PageDown');
  expect((await reports()).at(-1)).toBe('band done 1800,3000');
});

test.for([
  ['a wide screen', false, 'INPUT'],
  ['a phone, without its keyboard', true, 'BUTTON'],
] as const)(
  'keys stay in an open filter, and come back to its tile: %s',
  async ([, isPhone, first], { lab }) => {
    const { page } = lab;
    await lab.load<Controls>(PATH).showFilter(isPhone);
    const tile = page.getByRole('button', { name: 'Aspects' });
    await tile.press('Enter');
    expect(await page.evaluate(() => document.activeElement?.tagName)).toBe(first);
    const texts: (string | null)[] = [];
    // Each stop must find a focused element inside the popover within a second. Focus that slips
    // out makes textContent fail, so the loop itself proves that keys stay in.
    for (let stops = 0; stops < 8; stops++) {
      await page.keyboard.press('Tab');
      texts.push(await page.locator('.pop :focus').textContent({ timeout: 1000 }));
    }
    expect(texts).toContain('Done'); // past the drawing
    await page.getByRole('button', { name: 'close' }).press('Enter');
    expect(await tile.evaluate((element) => element === document.activeElement)).toBe(true);
  },
);

test('a row tells all its cells to who cannot see the heads', async ({ open }) => {
  const page = await open({ viewport: { width: 800, height: 600 } });
  const lab = await labIn(page);
  await lab.load<Controls>(PATH).showRows(740);
  const [first, second] = await page.getByRole('option').all();
  // The heads are outside the options, so each cell has to bring its own label and unit.
  expect(await first!.ariaSnapshot()).toMatch(/Climb 1,920 m.*Effort 7.5 h/);
  expect(await second!.getAttribute('aria-selected')).toBe('true');
  const tops = await page
    .locator('.tg-row')
    .first()
    .locator('.c')
    .evaluateAll((cells) => cells.map((cell) => cell.getBoundingClientRect().top));
  // One distinct top for all cells means that nothing has wrapped onto a second line at this
  // width.
  expect(new Set(tops).size).toBe(1);
});
