/*
 * The list is tried on its own here: the shared tours above it, the ways out of an empty list, and
 * the nodes that must outlive a new render. Each test creates the list with showList and then
 * calls narrow with the filter state it wants to see. Actions are checked by what pressed()
 * returns, which holds only the presses since its last call.
 */
import { expect, test } from '../harness.ts';

type List = typeof import('./list.page.ts');

test('few of many shared tours stand above the list, and a filter leaves them alone', async ({
  lab,
}) => {
  const { page } = lab;
  const { showList, narrow, pressed } = lab.load<List>('e2e/finder/list.page.ts');
  const shared = page.locator('.published .lrow');
  await showList(500);
  await narrow(30);
  // The tours were handed over with the nearest last, so the three highest numbers come first.
  expect(await shared.allTextContents()).toEqual(
    [499, 498, 497].map((i) => expect.stringMatching(`^Shared ${i}\\s*Published tour$`)),
  );

  const all = page.getByRole('button', { name: 'Show all (500)' });
  // Worked by key, because the button goes away once it is pressed and the focus needs a new
  // place.
  await all.focus();
  await page.keyboard.press('Enter');
  await expect.poll(() => shared.count()).toBe(500);
  // The tour without a position comes after all that have one.
  expect(await shared.last().textContent()).toContain('Shared 7');
  const focused = page.locator(':focus');
  // Three rows were there already; the focus goes to the fourth, the first of those that were
  // added.
  expect(await focused.innerText()).toContain('Shared 496');
  // Another render must not take the focus away, and Enter must still open that same tour.
  await narrow(20);
  expect(await focused.innerText()).toContain('Shared 496');
  await page.keyboard.press('Enter');
  expect(await pressed()).toEqual(['s-496']);

  // The text does reach the shared tours. "shared 12" fits number 12 and 120 to 129, eleven in
  // all, of which the nearest three are shown.
  await narrow(20, 'shared 12');
  expect(await shared.allTextContents()).toEqual(
    [129, 128, 127].map((i) => expect.stringContaining(`Shared ${i}`)),
  );
  await page.getByRole('button', { name: 'Show all (11)' }).waitFor();
});

test('a list without tours leads on, and never to where it is', async ({ lab }) => {
  const { page } = lab;
  const { showList, narrow, pressed } = lab.load<List>('e2e/finder/list.page.ts');
  await showList(0);
  // The distance at which the next tour would be found turns into an offer to zoom out, and is
  // passed on unchanged.
  await narrow(0, '', 30);
  await page.getByRole('button', { name: 'Zoom out' }).click();
  expect(await pressed()).toEqual(['30 km']);
  // Without such a distance, resetting the filters is what remains.
  await narrow(0);
  const empty = page.locator('.empty');
  expect(await empty.innerText()).toMatch(/^No tour matches\.\s+Reset filters$/);
  await narrow(0, 'Hohe Mut');
  await page.getByRole('button', { name: 'Without “Hohe Mut”' }).click();
  expect(await pressed()).toEqual(['no text']);
  // Nothing is filtered here, so there is nothing to reset and no button is offered. The exact
  // text makes sure of that.
  await narrow(0, '', null, false);
  expect(await empty.innerText()).toBe('No tour on screen.');
  // Three tours held back by the avalanche check go before the other explanations.
  await narrow(0, '', null, true, 3);
  expect(await empty.innerText()).toMatch(
    /^3 hidden by the avalanche check\s+Show with a warning$/,
  );
});

test('rows and the page beside them stay as they are, until they have something else to say', async ({
  lab,
}) => {
  const { page } = lab;
  const { showList, showPage, narrow, declareUnit } = lab.load<List>('e2e/finder/list.page.ts');
  await showList(0);
  await showPage();
  await narrow(2);
  const row = page.locator('.tg-row').first();
  const conditions = page.locator('.finder-page .day');
  const told = async () => [await row.locator('.vs').innerText(), await conditions.innerText()];
  expect(await told()).toEqual(['+59 cm', expect.stringContaining('34 cm mean depth')]);
  // Handles to the nodes themselves, not locators: a locator would find a rebuilt row again and
  // hide that the old one was thrown away.
  const before = [await row.elementHandle(), await conditions.elementHandle()];
  const stand = () => Promise.all(before.map((each) => each?.evaluate((node) => node.isConnected)));
  // The same state once more: both nodes must still be in the document.
  await narrow(2);
  expect(await stand()).toEqual([true, true]);
  // Lengths are now told in units of 2.54 cm: 59 / 2.54 is 23.2 and 34 / 2.54 is 13.4, shown as 23
  // and 13. This time the same tours do have something new to say.
  await declareUnit(2.54);
  await narrow(2);
  await expect.poll(told).toEqual(['+23 d', expect.stringContaining('13 d mean depth')]);
});
