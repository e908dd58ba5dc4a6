// What a first visit reads until its first picture, and how long that takes, on the links of a valley.
import { startClockAt, TEST_NOW_MS } from '../e2e/test-world.ts';
import { type LinkSpeed, openLink } from './lab/slow-link.ts';
import { ownPicture, PAGE } from './lab/start.ts';
import type { Bench } from './lab/take.ts';
import { type TwoSites, VIEW, withTwoSites } from './lab/two-sites.ts';

/**
 * The second entry also serves the warm-up visit, so the list needs at least two.
 */
const LINKS: readonly LinkSpeed[] = [
  { bitsPerS: 1.5e6, roundTripMs: 150 },
  { bitsPerS: 4e6, roundTripMs: 80 },
];
/**
 * Each value is appended to the site's address as it stands; the empty one opens the site without
 * a fragment.
 */
const VIEWS = {
  'Near the ground': '#snow,alps,@46.9354_11.1463,d9k,t35,v2',
  'From 60 km': '#snow,alps,@46.9354_11.1463,d60k,t6,v2',
  'Start view': '',
};
const LONGEST_MS = 120_000;

/**
 * Each visit has its own link and its own browser context, so nothing cached by an earlier visit
 * shortens it, and the link's answers belong to this visit alone.
 */
async function visit({ browser, own }: TwoSites, view: string, speed: LinkSpeed) {
  const link = await openLink(speed);
  const context = await browser.newContext({
    viewport: VIEW,
    locale: 'en-GB',
    proxy: { server: link.address },
  });
  try {
    const page = await context.newPage();
    // Has to be registered before the navigation, since an init script only runs in documents that
    // are opened after it.
    await page.addInitScript(startClockAt, TEST_NOW_MS);
    // Returns as soon as the answer has begun to come in. Waiting for the load event could outlast
    // the first picture.
    await page.goto(own + view, { waitUntil: 'commit' });
    const isThere = await page.waitForFunction(ownPicture, null, {
      polling: 100,
      timeout: LONGEST_MS,
    });
    const ms = Number(await isThere.jsonValue());
    // The picture's time counts from the start of the page. Adding the page's time origin puts it
    // on the clock of the link's `endMs`.
    const untilMs = ms + (await page.evaluate(() => performance.timeOrigin));
    // Answers that were still under way when the picture stood are left out, with all their bytes.
    const come = link.answers.filter(({ endMs }) => endMs < untilMs);
    return { ms, files: come.length, bytes: come.reduce((sum, { bytes }) => sum + bytes, 0) };
  } finally {
    // Runs after a timeout too; the context goes first, while its proxy is still there.
    await context.close();
    await link.close();
  }
}

export const benchSlowLink: Bench = (take) =>
  withTwoSites(PAGE, async (sites) => {
    await visit(sites, '', LINKS[1]!); // warms up
    for (const speed of LINKS) {
      for (const [name, view] of Object.entries(VIEWS)) {
        await take(async () => {
          const { ms, files, bytes } = await visit(sites, view, speed);
          const told = `${(ms / 1000).toFixed(1)} s, ${(bytes / 1000).toFixed(0)} kB in ${files} files`;
          return [{ name: `${name} at ${speed.bitsPerS / 1e6} Mbit/s`, value: told }];
        });
      }
    }
  });
