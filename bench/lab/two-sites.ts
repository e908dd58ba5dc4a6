// The real site over the test's sample world and, with PEER_PAGE, the address of another page's file,
// that page beside it: what both cost is measured in one run. The other page sets READY once it shows its
// ground.
import { readFile } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { TEST_NOW_MS, TEST_SAMPLE } from '../../e2e/test-world.ts';
import { listen } from '../../local/http.ts';
import type * as Site from '../../local/start.ts';
import { ensureChromium } from '../../scripts/chromium.mjs';

export const VIEW = { width: 1024, height: 700 };
const SOFTWARE_GL = ['--use-angle=swiftshader', '--enable-unsafe-swiftshader'];
const READY_MS = 180_000;
const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
};

export interface TwoSites {
  readonly browser: Browser;
  readonly own: string;
  readonly peer: string | null;
}

function servePeer(file: string) {
  return listen(async (request) => {
    const path = decodeURIComponent(new URL(request.url).pathname);
    const body = await readFile(join(dirname(file), path)).catch(() => null);
    const type = TYPES[extname(path)] ?? 'application/octet-stream';
    return new Response(body, { status: body ? 200 : 404, headers: { 'content-type': type } });
  }, 0);
}

/** `page` is the folder of our side's built page. */
export async function withTwoSites<Answer>(
  page: string,
  use: (sites: TwoSites) => Promise<Answer>,
): Promise<Answer> {
  const { PEER_PAGE: peerFile } = process.env;
  const bundle = pathToFileURL(resolve('.cache/node/start.js')).href;
  const { showProgress, startSite } = (await import(/* @vite-ignore */ bundle)) as typeof Site;
  const site = await startSite({
    page,
    published: join(page, 'published'),
    sample: TEST_SAMPLE,
    port: 0,
    nowMs: () => TEST_NOW_MS,
    report: showProgress,
  });
  const peer = peerFile ? await servePeer(peerFile) : null;
  const browser = await chromium.launch({ executablePath: ensureChromium(), args: SOFTWARE_GL });
  try {
    return await use({
      browser,
      own: site.address,
      peer: peerFile && peer ? `${peer.origin}/${basename(peerFile)}` : null,
    });
  } finally {
    await browser.close();
    await site.close();
    await peer?.close();
  }
}

export const peerIsReady = (page: Page) =>
  page.waitForFunction(() => 'READY' in window && window.READY, null, { timeout: READY_MS });

export type MainThread = (name: 'ScriptDuration' | 'TaskDuration') => Promise<number>;

/**
 * Milliseconds of the page's main thread so far. The thread's own time: a machine busy with other work
 * would lengthen any other.
 */
export async function mainThread(page: Page): Promise<MainThread> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async (wanted) => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN);
  };
}
