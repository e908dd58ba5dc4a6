import type { Page } from 'playwright-core';
import { PAGE_ELEMENTS } from '../../client/app/page-elements.ts';
import type {} from '../../client/app/page-handle.ts';
import { messages } from '../../client/core/language/messages.ts';
import { SITE_NAME } from '../../client/core/site.ts';
import { drawLittle } from '../draw-little.ts';
import { answering, expect, siteUrl, test } from '../harness.ts';
import { startClockAt, TEST_NOW_MS } from '../test-world.ts';

/** The code, and the data that every start begins with. Resorts are asked once their lifts are in view. */
const isFirstFile = (path: string) =>
  /^\/js\/.*\.js$|^\/(?!status)[\w-]+\/(current|index|ingest)\.json$/.test(path);

/** Every address that a page asked for while it started, and first files that failed. */
async function requestsAt(page: Page, path: string) {
  const asked: string[] = [];
  const failed: string[] = [];
  const site = await siteUrl();
  page.on('response', (answer) => {
    const path = answer.url().replace(site, '/');
    asked.push(path);
    if (!answer.ok() && isFirstFile(path)) failed.push(`${answer.status()} ${path}`);
  });
  await page.addInitScript(drawLittle);
  await page.goto(new URL(path, site).href);
  await answering(page);
  await page.evaluate(() => document.fonts.ready.then(() => {}));
  await page.close(); // the next page's map needs the machine
  return { asked, failed };
}

test('each first file is asked for once; places and tours start the same page, and ask for nothing in a folder of theirs', async ({
  open,
}) => {
  const root = await requestsAt(await open(), '?overview=0');
  expect(root.failed).toEqual([]);
  // Which code has come by then, later parts and those that show a tour among it, is a matter of time.
  const dataIn = (asked: string[]) =>
    asked.filter((path) => isFirstFile(path) && path.endsWith('.json'));
  const data = dataIn(root.asked);
  expect(data.length).toBeGreaterThan(1);
  expect(new Set(data).size).toBe(data.length);
  expect(root.asked).toContain('/data/current.json');
  expect(root.asked.some((path) => path.endsWith('.woff2'))).toBe(true);
  const own: Record<string, string[]> = { serles: [], 'tour/some-tour': ['/tour/some-tour.tour'] };
  for (const [path, files] of Object.entries(own)) {
    const { asked } = await requestsAt(await open(), path);
    expect(dataIn(asked)).toEqual(expect.arrayContaining(data));
    // The tour's own file may come later than the page's start.
    const inFolder = asked.filter((each) => /^\/(serles|tour)/.test(each));
    expect(inFolder.filter((each) => !files.includes(each))).toEqual([`/${path}`]);
  }
});

test('near and far, the ground is drawn by the program that the driver was handed first', async ({
  open,
}) => {
  for (const view of ['?overview=0', '?overview=1']) {
    const page = await open();
    await page.addInitScript(startClockAt, TEST_NOW_MS);
    await page.addInitScript(drawLittle);
    await page.goto((await siteUrl()) + view);
    await answering(page);
    const [first] = await page.evaluate(() =>
      (brelkan.renderer.info.programs ?? []).map(({ usedTimes }) => usedTimes),
    );
    expect(first, view).toBeGreaterThan(1);
    await page.close();
  }
});

test('the first outside hosts are connected to in the mode of their requests', async ({ site }) => {
  const page = await site('?overview=0');
  const found = await page.evaluate(() => ({
    named: JSON.parse(document.getElementById('services')!.textContent).aerial,
    links: [...document.querySelectorAll<HTMLLinkElement>('link[rel=preconnect]')].map(
      ({ href, crossOrigin }) => [new URL(href).origin, crossOrigin],
    ),
  }));
  expect(found.links).toEqual([[found.named, 'anonymous']]);
});

test('a link cannot bring its own forecast in its address', async ({ open }) => {
  const made = encodeURIComponent('data:application/json,{"today":"1999-01-01","dates":{}}#');
  const [page, site] = [await open(), await siteUrl()];
  const asksForOwn = page.waitForRequest(`${site}data/current.json`);
  await page.goto(`${site}?overview=0&data=${made}`);
  await asksForOwn;
});

test('the page has every element that the units look for, once', async ({ site }) => {
  const page = await site('?overview=0');
  const wanted = Object.values(PAGE_ELEMENTS).flatMap((group) => Object.entries(group));
  const wrong = await page.evaluate(
    (elements) =>
      elements.filter(([id, kind]) => {
        const found = document.querySelectorAll(`#${id}`);
        return found.length !== 1 || (kind !== 'any' && found[0]!.localName !== kind);
      }),
    wanted,
  );
  expect(wrong).toEqual([]);
});

/** Names, signs and lines that read the same in every language. */
const UNTRANSLATED =
  /^(☰|N|cm|[\d.]+ cm|EN|DE|FR|IT|ES|language|Download APK|weather station|Measure slope with your phone|inclinometer|Imagery sources|Official aerial imagery .*|)$/;

test('every text of the page can be translated', async ({ open }) => {
  const markup = await fetch(await siteUrl());
  const page = await open();
  const texts = await page.evaluate(
    (html) => {
      const body = new DOMParser().parseFromString(html, 'text/html').body;
      for (const each of body.querySelectorAll('script, style, noscript, svg')) each.remove();
      const found: string[] = [];
      for (const element of body.querySelectorAll('*')) {
        for (const name of ['aria-label', 'title', 'placeholder']) {
          found.push(element.getAttribute(name) ?? '');
        }
        for (const node of element.childNodes) {
          if (node.nodeType === Node.TEXT_NODE) found.push(node.textContent ?? '');
        }
      }
      return found.map((text) => text.trim().replace(/\s+/g, ' '));
    },
    await markup.text(),
  );
  expect(texts.length).toBeGreaterThan(100);
  const unknown = texts.filter(
    (text) => text !== SITE_NAME && !UNTRANSLATED.test(text) && !Object.hasOwn(messages, text),
  );
  expect([...new Set(unknown)]).toEqual([]);
});

test('a phone on its side shows the whole day from the start', async ({ site }) => {
  const page = await site('?lang=fr', {
    viewport: { width: 844, height: 390 },
    hasTouch: true,
    isMobile: true,
    locale: 'fr',
  });
  await answering(page);
  const cutPx = () =>
    page.locator('#datePill .big').evaluate((line) => line.scrollWidth - line.clientWidth);
  await expect.poll(cutPx).toBeLessThanOrEqual(0);
  expect(await page.textContent('#datePill .big')).toContain('Aujourd’hui · mer.');
});
