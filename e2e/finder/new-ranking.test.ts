import type { Page } from 'playwright-core';
import { answering, expect, test } from '../harness.ts';

/** Its reader comes back to it after so long. */
const comeBack = (page: Page, afterMs: number) =>
  page.evaluate((ms) => {
    const { now } = Date;
    window.Date = new Proxy(Date, {
      get: (real, name) => (name === 'now' ? () => now() + ms : Reflect.get(real, name, real)),
    });
    document.dispatchEvent(new Event('visibilitychange'));
  }, afterMs);

test('an open finder follows a ranking that is published anew, and the day', async ({ site }) => {
  const page = await site('?lon=11.05&lat=46.95&d=9000&tilt=60', {
    viewport: { width: 1280, height: 800 },
  });
  await answering(page);
  /** By the tours' ids: what a newer ranking says of them. */
  const news = new Map<string, readonly [state: string, score: number]>();
  let isCut = false;
  await page.route('**/tour_rank_v3/*/all.json', async (route) => {
    if (isCut) return route.abort();
    const response = await route.fetch();
    if (!response.ok()) return route.fulfill({ response });
    const json = await response.json();
    for (const [id, said] of news) json.tours[id].splice(0, 2, ...said);
    return route.fulfill({ response, json });
  });
  // The server's own time would tell that no day has passed.
  await page.route('**/data/current.json', async (route) => {
    await route.fulfill({ json: await (await route.fetch()).json() });
  });
  await page.route('**/tourgraph/*/day/*.json', (route) => route.fulfill({ status: 404 }));

  const finder = page.locator('#tgFinder');
  await page.locator('#menuBtn').click();
  await page.locator('#mFind').click();
  const rows = finder.locator('.tg-row');
  await rows.first().waitFor();
  const keys = () => rows.evaluateAll((all) => all.map((row) => row.getAttribute('data-key')));
  const [best, next, third] = (await keys()).map((key) => key?.slice(1) ?? '');
  const title = finder.getByRole('heading', { level: 2 });
  const name = await title.innerText();

  // A dead link empties nothing.
  isCut = true;
  await comeBack(page, 900_000);
  await finder.getByText('not all conditions of this day could be read').waitFor();
  expect((await keys())[0]).toBe(`a${best}`);

  isCut = false;
  news.set(best!, ['avalanche', 0]).set(third!, ['listed', 99]).set(next!, ['listed', 1]);
  await comeBack(page, 900_000);
  await expect.poll(async () => (await keys())[0]).toBe(`a${third}`);
  expect(await keys()).not.toContain(`a${best}`);
  // Whoever reads about it is told why it is gone.
  expect(await title.innerText()).toBe(name);
  await finder.getByText("Not on today's list: avalanche").waitFor();

  // From a tour on the map, a step back leads to the same list as it is by now.
  await rows.first().click();
  await finder.getByRole('button', { name: 'Show on the map' }).click();
  await finder.waitFor({ state: 'hidden' });
  const [shown, dropped, ...others] = await keys();
  news.set(dropped!.slice(1), ['avalanche', 0]);
  await comeBack(page, 900_000);
  await page.goBack();
  await expect.poll(keys).toEqual([shown, ...others]);

  await comeBack(page, 86_400_000);
  await finder.getByText('Thu 21 Jan').first().waitFor();
}, 240_000);
