// Opens a page, and tells what it cost until a moment of it.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { BrowserContext, BrowserContextOptions, Request } from 'playwright-core';
import { siteIsKept } from '../../e2e/kept-site.ts';
import { startClockAt, TEST_NOW_MS } from '../../e2e/test-world.ts';
import { type TwoSites, VIEW } from './two-sites.ts';

export const PAGE = 'dist';
const LONGEST_MS = 180_000;

export interface Start {
  readonly mainMs: number;
  readonly clockMs: number;
  /** Names of the files of code and texts that had come by then. */
  readonly files: readonly string[];
  /** Of all that had come. */
  readonly bytes: number;
}

/** Milliseconds after the page's start at which it is there; none as long as it isn't. */
export type Moment = () => number | undefined;

export const ownPicture: Moment = () => performance.getEntriesByName('first picture')[0]?.startTime;
export const peerPicture: Moment = () => ('READY' in window ? (window.READY as number) : undefined);

interface TraceEvent {
  readonly name: string;
  readonly pid: number;
  readonly tid: number;
  /** Microseconds, `tdur` those that the thread itself ran. */
  readonly ts: number;
  readonly dur?: number;
  readonly tdur?: number;
  readonly args: { readonly data?: { readonly documentLoaderURL?: string } };
}

/** Answers to promises run beside the task that they follow. */
const WORK = ['ThreadControllerImpl::RunTask', 'BlinkScheduler_PerformMicrotaskCheckpoint'];

/** What a page's main thread ran until a moment: after it, much follows at once that nobody waits for. */
function workUntil(trace: Buffer, address: string, untilMs: number): number {
  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: TraceEvent[] };
  const start = traceEvents.findLast(
    ({ name, args }) =>
      name === 'navigationStart' && args.data?.documentLoaderURL?.startsWith(address),
  );
  if (!start) throw new Error(`no start of ${address} in the trace`);
  const end = start.ts + 1000 * untilMs;
  const tasks = traceEvents.filter(
    ({ name, pid, tid, ts }) =>
      WORK.includes(name) && pid === start.pid && tid === start.tid && ts >= start.ts && ts < end,
  );
  // The last one may go on after the moment.
  return tasks.reduce((sum, { ts, tdur = 0 }) => sum + Math.min(tdur, end - ts), 0) / 1000;
}

/** A browser of its own: what it stores helps only its own later visits. */
async function newReader({ browser }: TwoSites, options: BrowserContextOptions) {
  const context = await browser.newContext({ viewport: VIEW, locale: 'en-GB', ...options });
  context.setDefaultTimeout(LONGEST_MS);
  await context.addInitScript(startClockAt, TEST_NOW_MS);
  // The card that greets a new reader is none of the map's.
  await context.addInitScript(() => localStorage.setItem('brelkan.refLengthCm', '1'));
  return context;
}

async function visit(context: BrowserContext, address: string, moment: Moment): Promise<Start> {
  const page = await context.newPage();
  const requests: Request[] = [];
  page.on('requestfinished', (request) => requests.push(request));
  const browser = context.browser()!;
  await browser.startTracing(page, { categories: ['toplevel', 'blink.user_timing'] });
  await page.goto(address);
  // Each look is work of the page's own thread.
  const isThere = await page.waitForFunction(moment, null, { polling: 500 });
  const clockMs = Number(await isThere.jsonValue());
  const mainMs = workUntil(await browser.stopTracing(), address, clockMs);
  // The page asks for more as soon as the picture stands.
  const endMs = clockMs + (await page.evaluate(() => performance.timeOrigin));
  const come = requests.filter(
    (request) => request.timing().startTime + request.timing().responseEnd < endMs,
  );
  const sizes = await Promise.all(come.map((request) => request.sizes()));
  const bytes = sizes.reduce((sum, { responseBodySize }) => sum + responseBodySize, 0);
  const files = come
    .map((request) => new URL(request.url()).pathname)
    .filter((path) => path.startsWith('/js/'));
  // What it reads and stores after its picture would hold up the next visit.
  await page.waitForLoadState('networkidle');
  await page.close();
  return { mainMs, clockMs, files, bytes };
}

export async function openUntil(
  sites: TwoSites,
  address: string,
  moment: Moment,
  locale = 'en-GB',
): Promise<Start> {
  const context = await newReader(sites, { locale, serviceWorkers: 'block' });
  const start = await visit(context, address, moment);
  await context.close();
  return start;
}

export interface Regular {
  comeBack(): Promise<Start>;
  leave(): Promise<void>;
}

/** Has been there before, in a browser that keeps the site or in one that can't. */
export async function regular(
  sites: TwoSites,
  address: string,
  moment: Moment,
  isKept: boolean,
): Promise<Regular> {
  const context = await newReader(sites, { serviceWorkers: isKept ? 'allow' : 'block' });
  const before = await context.newPage();
  await before.goto(address);
  await before.waitForFunction(moment);
  // What the first visit leaves in the browser's own cache speeds up the second.
  await before.waitForLoadState('networkidle');
  if (isKept) await siteIsKept(before);
  await before.close();
  return { comeBack: () => visit(context, address, moment), leave: () => context.close() };
}

export async function packedKB(files: readonly string[], ending: string): Promise<string> {
  const wanted = files.filter((path) => path.endsWith(ending));
  const contents = await Promise.all(wanted.map((path) => readFile(join(PAGE, path))));
  const bytes = contents.reduce((sum, content) => sum + gzipSync(content).length, 0);
  return `${(bytes / 1000).toFixed(0)} kB`;
}
