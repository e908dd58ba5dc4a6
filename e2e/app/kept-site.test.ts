// The site as the browser keeps it, behind a link that breaks.
import type { Page } from 'playwright-core';
import type {} from '../../client/app/page-handle.ts';
import { listen } from '../../local/http.ts';
import { drawLittle } from '../draw-little.ts';
import { answering, expect, siteUrl, test } from '../harness.ts';
import { siteIsKept } from '../kept-site.ts';
import { startClockAt, TEST_NOW_MS } from '../test-world.ts';

const SMALL_MAP = '/?overview=0&snow=0#snow,topo,v2';

/** A page on a dead link looks for it every 20 s, and here every second. */
function lookSooner(): void {
  const { setTimeout } = window;
  // Only a wait of exactly 20,000 ms is shortened; all others pass through unchanged.
  window.setTimeout = ((run: () => void, waitMs?: number) =>
    setTimeout(run, waitMs === 20_000 ? 1000 : waitMs)) as typeof setTimeout;
}

async function serveOverLink() {
  const site = await siteUrl();
  // One object shared with the server's handler: the test changes its fields, and the next request
  // already sees them.
  const link = { state: 'up' as 'up' | 'cut' | 'hanging' | 'stuck' | 'replaced', build: 'first' };
  const server = await listen(async (request) => {
    if (link.state === 'cut') return Response.error();
    if (link.state === 'hanging') return new Promise(() => {});
    const { pathname, search } = new URL(request.url);
    if (link.state === 'stuck' && pathname.startsWith('/js/')) return new Promise(() => {});
    // Answered here without asking the site: 1 MB for each file, so the hundred days below come to
    // 100 MB.
    if (pathname.startsWith('/data/large/')) return new Response(new Uint8Array(1_000_000));
    if (link.state === 'replaced' && pathname.startsWith('/js/')) {
      return new Response('', { status: 404 });
    }
    const answer = await fetch(new URL(pathname + search, site));
    const type = answer.headers.get('content-type') ?? '';
    // The build name in the page's markup is exchanged, so that a test can tell which copy of the
    // page it sees.
    const body = type.startsWith('text/html')
      ? (await answer.text()).replace(/(name="build" content=")\w+/, `$1${link.build}`)
      : await answer.arrayBuffer();
    // The body has been unpacked by `fetch`, so its other headers, such as an encoding, are not
    // passed on. With `no-cache` the browser's own cache has to ask before it reuses an answer.
    const headers = { 'content-type': type, 'cache-control': 'no-cache' };
    return new Response(body, { status: answer.status, headers });
  }, 0);
  return { link, server };
}

/** What other places and days take on the device: they come after the view's own files, and count as used later. */
async function lookAtManyDays(page: Page): Promise<void> {
  await page.evaluate(async () => {
    for (let i = 0; i < 100; i++) {
      // Runs from 2026-10-01 to 2027-01-08; the first day gives the run "2026100100".
      const day = new Date(Date.UTC(2026, 9, 1 + i)).toISOString().slice(0, 10);
      const run = `${day.replaceAll('-', '')}00`;
      await fetch(`data/large/${day}/${run}/cells/E0110_N0470.nq.gz`).then((answer) =>
        answer.blob(),
      );
    }
  });
}

const buildOf = (page: Page) => page.locator('meta[name=build]').getAttribute('content');

test('a map that was open once opens without a network, and finds it again', async ({ open }) => {
  const { link, server } = await serveOverLink();
  try {
    const page = await open({ serviceWorkers: 'allow', timezoneId: 'Europe/Vienna' });
    await page.addInitScript(startClockAt, TEST_NOW_MS);
    await page.addInitScript(drawLittle);
    await page.addInitScript(lookSooner);
    await page.goto(server.origin + SMALL_MAP);
    await answering(page);
    // The link may be cut only after this, or the reload would find an incomplete copy.
    await siteIsKept(page);
    await lookAtManyDays(page);

    link.state = 'cut';
    await page.reload();
    await answering(page);
    const pill = page.locator('#fresh');
    await expect.poll(() => pill.textContent()).toMatch(/offline · .*20 Jan/);
    const heights = () => page.evaluate(() => brelkan.S.merc?.nodes.size ?? 0);
    await expect.poll(heights).toBeGreaterThan(0);
    await page.locator('#mFind').dispatchEvent('click');
    await page.getByText('needs a network connection').waitFor({ state: 'attached' });

    link.state = 'up';
    await expect.poll(() => pill.textContent()).not.toContain('offline');
    // The same button that has just failed for want of a network has to work now, without a
    // reload.
    await page.locator('#mFind').dispatchEvent('click');
    await page.locator('#tgFinder .tg-row').first().waitFor();

    link.state = 'replaced';
    await page.locator('#mTour').dispatchEvent('click');
    await page.getByText('out of date').waitFor({ state: 'attached' });
    await page.waitForTimeout(3000); // other messages have gone by then
    const reload = page.locator('#toast.on').getByText('Reload');
    await reload.waitFor({ state: 'attached' });

    link.state = 'up';
    link.build = 'second';
    // The wait is set up together with the click, so that a quick load is not missed.
    await Promise.all([page.waitForEvent('load'), reload.dispatchEvent('click')]);
    await answering(page);
    expect(await buildOf(page)).toBe('second');
    await siteIsKept(page);

    link.build = 'third';
    link.state = 'stuck';
    // The scripts never arrive, so waiting for the load event would not end here. The new page
    // "third" is seen first, and then the page has to fall back to the kept "second".
    await page.reload({ waitUntil: 'commit' });
    expect(await buildOf(page)).toBe('third');
    await answering(page);
    expect(await buildOf(page)).toBe('second');

    // Now not even the markup arrives, and the page has to come from what is kept.
    link.state = 'hanging';
    await page.reload();
    await answering(page);
    expect(await buildOf(page)).toBe('second');
    await expect.poll(() => pill.textContent()).toContain('offline');
  } finally {
    // Closes the server after a failed check as well.
    await server.close();
  }
});
