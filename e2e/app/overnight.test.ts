// Somebody leaves the page open in the evening, and looks at it again in the morning.
import type { Locator, Page } from 'playwright-core';
import { publishedAs } from '../../client/core/published.ts';
import { encodePng } from '../../sample/formats/png.ts';
import { liftStatus } from '../../sample/services/lift-status.ts';
import { createServices } from '../../sample/services/stand-ins.ts';
import { southTyrolTimetable, swissTimetable } from '../../sample/services/timetables.ts';
import { ensemble, forecast } from '../../sample/services/weather.ts';
import { webcamPictures } from '../../sample/services/webcams.ts';
import { answering, expect, test } from '../harness.ts';
import { startClockAt, TEST_NOW_MS } from '../test-world.ts';
import { OPENINGS, type Open } from './overnight/openings.ts';

/** 18:00 in Vienna: eight hours later it is tomorrow. */
const EVENING_MS = Date.UTC(2027, 0, 20, 17);
const NIGHT_MS = 8 * 3_600_000;
/** Each panel has a night of its own, a little later than the last: what that has left in memory is old by then. */
const LATER_MS = 12 * 60_000;
/** Until then all that is old has been asked for again, on a busy machine too. */
const SOON_MS = 10_000;

/** A panel that has said the same for so long is complete, unless it says that it is not. */
const REST_MS = 200;
/** For another night after one in which a busy machine may not have come to an end. */
const LONG_REST_MS = 6000;
/** For so long a browser answers with the position that it told last. */
const REMEMBERED_MS = 5000;
const WAITS = /\b(reading|loading|waiting|adding)\b[^.…]*(…|\.{3})/i;

/** Files that change, but tell of no day, or come with others that do. */
const STEADY =
  /^(places\/(?!.*\/day\/)|terrain|coverage|tour\/|avalanche\/[a-z]|data\/(stations|sky|accuracy)|data-stations\/current|apb\/XML_COORD|v1\/locations|.*(index\.json|gz)$)/;

/** Asked for as long as the map shows the place, which it leaves for some panels. */
const OF_VIEW = /^(lifts|status)\//;

/** The page's clock moves while nobody sees it, and its timers stand still. */
async function comeBackAt(page: Page, ms: number): Promise<void> {
  // The browser itself never hides a page under test.
  const setSeen = (isSeen: boolean) =>
    page.evaluate((isSeen) => {
      const state = { hidden: !isSeen, visibilityState: isSeen ? 'visible' : 'hidden' };
      for (const [name, value] of Object.entries(state)) {
        Object.defineProperty(document, name, { value, configurable: true });
      }
      document.dispatchEvent(new Event('visibilitychange'));
    }, isSeen);
  await setSeen(false);
  await page.evaluate(startClockAt, ms);
  await setSeen(true);
}

const closeAll = (page: Page) =>
  expect
    .poll(async () => {
      await page.keyboard.press('Escape');
      return page.evaluate(() => {
        const { open, entry, backPending } = brelkan.overlays;
        return [...open, ...(entry || backPending ? ['entry'] : [])];
      });
    })
    .toEqual([]);

/** The first lines in which two texts differ. */
function difference(stands: string, isTrue: string): string {
  const [old, anew] = [stands, isTrue].map((text) => text.split('\n'));
  const from = old!.findIndex((line, at) => line !== anew![at]);
  const around = (lines: string[]) => lines.slice(Math.max(0, from - 2), from + 3).join(' | ');
  return `says "${around(old!)}", opened anew "${around(anew!)}"`;
}

test('nothing is old on a page that was left open over night', async ({ site }) => {
  const here = { longitude: 11.121, latitude: 46.997 };
  const page = await site('#off,@46.9963_11.1195,d2k,t55,v2', {
    viewport: { width: 1000, height: 640 },
    permissions: ['geolocation'],
    geolocation: here,
  });
  let nowMs = TEST_NOW_MS;
  const clock = () => nowMs;
  /** Each answer is of the moment in which it is asked for. */
  const services = [
    forecast,
    ensemble(clock),
    liftStatus(clock),
    swissTimetable(clock),
    southTyrolTimetable(clock),
    webcamPictures(async () => encodePng(new Uint8Array(1), 1, 1, 1), clock),
  ];
  const answer = createServices(services);
  const isService = (url: URL) => services.some((each) => each.isAsked(url));
  await page.route(isService, async (route) => {
    const response = await answer(new Request(route.request().url()));
    const headers = Object.fromEntries(response.headers);
    const body = Buffer.from(await response.arrayBuffer());
    await route.fulfill({ status: response.status, headers, body });
  });
  await page.route('**/data/current.json', async (route) => {
    const response = await route.fetch();
    const headers = { ...response.headers(), date: new Date(nowMs).toUTCString() };
    await route.fulfill({ response, headers });
  });
  // The sample world ranks no tours for its tomorrow.
  await page.route(/(tour_rank_v3|day)\/2027-01-21/, async (route) => {
    const url = route.request().url().replace('2027-01-21', '2027-01-20');
    await route.fulfill({ response: await route.fetch({ url }) });
  });

  /** What has been asked for that grows old, whichever day it was for. */
  const asked = new Set<string>();
  const underWay = new Set<unknown>();
  page.on('request', (request) => {
    underWay.add(request);
    const url = new URL(request.url());
    const path = url.pathname.slice(1);
    const isOfSite = url.origin === new URL(page.url()).origin;
    const mayChange = isOfSite ? publishedAs(path)?.content === 'changes' : isService(url);
    if (!mayChange || STEADY.test(path)) return;
    asked.add(path.replace(/\d{4}-\d\d-\d\d/, '{day}'));
  });
  page.on('requestfinished', (request) => underWay.delete(request));
  page.on('requestfailed', (request) => underWay.delete(request));

  const today = page.locator('#datePill');
  /** Once it is complete. */
  async function textOf(panel: Locator, restMs = REST_MS): Promise<string> {
    let last = '';
    for (const end = Date.now() + 3 * SOON_MS; ; ) {
      await page.waitForTimeout(restMs);
      const text = `${await today.innerText()}\n${await panel.innerText({ timeout: SOON_MS })}`;
      const isComplete = text === last && !underWay.size && !WAITS.test(text);
      if (isComplete || Date.now() > end) return text;
      last = text;
    }
  }

  let eveningMs = EVENING_MS;
  /** What stands in the morning, but is not true any more. */
  async function oldAfterNight(open: Open, isMap = false, restMs = REST_MS): Promise<string[]> {
    eveningMs += LATER_MS;
    nowMs = eveningMs;
    await comeBackAt(page, nowMs);
    const panel = await open(page);
    await textOf(panel);
    const inEvening = [...asked].filter((each) => isMap || !OF_VIEW.test(each));
    asked.clear();
    nowMs = eveningMs + NIGHT_MS;
    await comeBackAt(page, nowMs);
    const left = () => inEvening.filter((each) => !asked.has(each));
    for (let tries = SOON_MS / 100; left().length && tries; tries--) await page.waitForTimeout(100);
    const old = left().map((each) => `has not asked again for ${each}`);

    const stands = await textOf(panel, restMs);
    await closeAll(page);
    const anew = await open(page);
    let isTrue = '';
    for (let tries = 10; stands !== isTrue && tries; tries--) isTrue = await textOf(anew);
    await closeAll(page);
    asked.clear();
    if (stands === isTrue) return old;
    if (restMs < LONG_REST_MS) return oldAfterNight(open, isMap, LONG_REST_MS);
    return [...old, difference(stands, isTrue)];
  }

  await answering(page);
  await expect.poll(() => [...asked], { timeout: 30_000 }).toContain('lifts/stubai/data');
  const dot = page.locator('#labels .me i');
  const dotX = async () => ((await dot.count()) ? (await dot.boundingBox())?.x : undefined);
  await expect.poll(dotX).toBeDefined();
  const oldX = (await dotX())!;
  await page.context().setGeolocation({ ...here, latitude: here.latitude - 0.001 });
  await page.waitForTimeout(REMEMBERED_MS);

  const found: Record<string, readonly string[]> = {};
  found.map = await oldAfterNight(async () => today, true);
  const newX = (await dotX()) ?? Number.POSITIVE_INFINITY;
  if (Math.abs(newX - oldX) < 10) found.position = ['is where its reader was'];
  for (const [id, open] of Object.entries(OPENINGS)) {
    if (typeof open !== 'string') found[id] = await oldAfterNight(open);
  }
  const old = Object.entries(found).filter(([, words]) => words.length);
  expect(Object.fromEntries(old)).toEqual({});
}, 480_000);
