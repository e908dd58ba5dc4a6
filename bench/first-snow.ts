// What the page costs until today's snow first lies on the mountains. The other page is measured until
// its first complete picture. Each opens twice, and the second run counts.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { Page } from 'playwright-core';
import { startClockAt, TEST_NOW_MS } from '../e2e/test-world.ts';
import { mainThread, peerIsReady, type TwoSites, VIEW, withTwoSites } from './lab/two-sites.ts';

const PAGE = 'dist';
const LONGEST_MS = 180_000;

interface Start {
  readonly mainMs: number;
  readonly clockMs: number;
  /** Names of the code's files that had come by then. */
  readonly scripts: readonly string[];
}

const snowLies = (page: Page) =>
  page.waitForFunction(
    () => {
      const nodes = globalThis.brelkan?.S.merc?.nodes.values() ?? [];
      const isShown = Array.from(nodes).some(
        ({ mesh, mat }) => mesh.visible && mat.uniforms.hasA.value > 0,
      );
      return isShown && document.getElementById('splash')?.hidden;
    },
    null,
    { timeout: LONGEST_MS, polling: 50 },
  );

async function open(
  { browser }: TwoSites,
  address: string,
  isThere: (page: Page) => Promise<unknown>,
): Promise<Start> {
  const context = await browser.newContext({ viewport: VIEW });
  const page = await context.newPage();
  await page.addInitScript(startClockAt, TEST_NOW_MS);
  // The card that greets a new reader is none of the map's.
  await page.addInitScript(() => localStorage.setItem('brelkan.refLengthCm', '1'));
  const scripts: string[] = [];
  page.on('requestfinished', (request) => {
    const { pathname } = new URL(request.url());
    if (pathname.endsWith('.js')) scripts.push(pathname);
  });
  const spent = await mainThread(page);
  await page.goto(address);
  await isThere(page);
  const mainMs = await spent('TaskDuration');
  const clockMs = await page.evaluate(() => performance.now());
  await context.close();
  return { mainMs, clockMs, scripts };
}

async function codeKB(scripts: readonly string[]): Promise<number> {
  const files = await Promise.all(scripts.map((path) => readFile(join(PAGE, path))));
  return files.reduce((sum, code) => sum + gzipSync(code).length, 0) / 1000;
}

export async function benchFirstSnow(): Promise<{ name: string; value: string }[]> {
  return withTwoSites(PAGE, async (sites) => {
    const ownStart = () => open(sites, sites.own, snowLies);
    await ownStart();
    const own = await ownStart();
    const ms = (value: number) => `${value.toFixed(0)} ms`;
    const figures = [
      { name: 'Main thread until snow lies on the map', value: ms(own.mainMs) },
      { name: 'The same by the clock', value: ms(own.clockMs) },
      { name: 'Code until then, gzip', value: `${(await codeKB(own.scripts)).toFixed(0)} kB` },
    ];
    const { peer } = sites;
    if (!peer) return figures;
    const peerStart = () => open(sites, peer, peerIsReady);
    await peerStart();
    const other = await peerStart();
    return [
      ...figures,
      { name: 'Main thread until the other page is complete', value: ms(other.mainMs) },
      { name: 'The same by the clock, other page', value: ms(other.clockMs) },
    ];
  });
}
