// What a page test starts with: a browser page that must ask no foreign host and throw no error.
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Page,
} from 'playwright-core';
import { test as base, expect, inject } from 'vitest';
import { chromiumOptions } from './browser.ts';
import { drawLittle, drawPlainPanels } from './draw-little.ts';
import { startClockAt, TEST_NOW_MS } from './test-world.ts';

type Functions<M> = {
  [K in keyof M as M[K] extends (...args: never[]) => unknown ? K : never]: M[K] extends (
    ...args: infer A
  ) => infer R
    ? (...args: A) => Promise<Awaited<R>>
    : never;
};

export interface Lab {
  page: Page;
  /**
   * The functions of a module as calls into the page: arguments and answers travel as JSON.
   * `lab.load<typeof import('./ramps.page.ts')>('e2e/shading/ramps.page.ts')`
   */
  load<M>(pathFromRoot: string): Functions<M>;
}

interface PageOptions extends BrowserContextOptions {
  /** For tests that look at frosted panels. All do when a person keeps their pictures. */
  isFrosted?: boolean;
}

interface SiteOptions extends PageOptions {
  /** For tests that look at the map's picture, which takes seconds a frame without a graphics card. */
  isDrawn?: boolean;
}

interface Fixtures {
  /** Opens a page; everything it asked for and threw is judged when the test ends. */
  open(options?: PageOptions): Promise<Page>;
  /** A blank page that runs single modules of this repository, workers included. */
  lab: Lab;
  /** Opens an address of the real site, with the sample world and the clock of one fixed day. */
  site(path?: string, options?: SiteOptions): Promise<Page>;
}

/** Where the real site is served, with a final slash. The first caller waits until it is built. */
export async function siteUrl(): Promise<string> {
  const answer = await fetch(`${inject('labUrl')}/site-address`);
  const text = await answer.text();
  if (!answer.ok) throw new Error(`The site did not start: ${text}`);
  return text;
}

const isLocal = (url: string) =>
  !/^(https?|wss?):/.test(url) || /^\w+:\/\/(127\.0\.0\.1|localhost)[:/]/.test(url);

/** For a lab in a window of its own size, or a phone's. */
export async function labIn(page: Page): Promise<Lab> {
  await page.goto(`${inject('labUrl')}/e2e/lab.html`);
  return labOn(page);
}

/** For a lab that is there already, as after a reload. */
export function labOn(page: Page): Lab {
  return {
    page,
    load<M>(path: string) {
      return new Proxy({} as Functions<M>, {
        get: (_, name) => {
          if (typeof name !== 'string' || name === 'then') return undefined;
          return (...args: unknown[]) =>
            page.evaluate(
              (call) =>
                (window as unknown as { callModule(call: unknown): Promise<unknown> }).callModule(
                  call,
                ),
              [`/modules/${encodeURIComponent(path)}`, name, args],
            );
        },
      });
    },
  };
}

/** One for all files of a worker. */
let connected: Promise<Browser> | undefined;

function connect(): Promise<Browser> {
  const urls = inject('browserUrls');
  return chromium.connect(urls[Number(process.env.VITEST_POOL_ID) % urls.length]!);
}

export const test = base.extend<Fixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads the fixtures from the pattern
  open: async ({}, use) => {
    connected ??= connect();
    const shared = await connected;
    let frosting: Browser | undefined;
    const contexts: BrowserContext[] = [];
    const faults: string[] = [];
    await use(async ({ isFrosted = Boolean(process.env.PICTURES), ...options } = {}) => {
      if (isFrosted) frosting ??= await chromium.launch(chromiumOptions({ isFrosted }));
      const context = await (frosting ?? shared).newContext({
        viewport: { width: 320, height: 220 },
        deviceScaleFactor: 1,
        // It would read past the answers that tests make.
        serviceWorkers: 'block',
        ...options,
      });
      contexts.push(context);
      // All pages share one software renderer, and a map's first frames take it for seconds.
      context.setDefaultTimeout(100_000);
      context.on('request', (request) => {
        if (!isLocal(request.url())) faults.push(`asked a foreign host: ${request.url()}`);
      });
      // Falling snow draws without end, and all pages share one software renderer.
      await context.addInitScript(() => {
        try {
          localStorage['brelkan.snow'] ??= '0';
        } catch {} // a page without storage
      });
      await context.addInitScript(() => {
        addEventListener('securitypolicyviolation', ({ effectiveDirective, blockedURI }) => {
          throw new Error(`blocked by ${effectiveDirective}: ${blockedURI}`);
        });
      });
      if (!isFrosted) await context.addInitScript(drawPlainPanels);
      const page = await context.newPage();
      page.on('pageerror', (error) => faults.push(`threw: ${error.stack ?? error.message}`));
      page.on('console', (message) => {
        if (message.text().includes('Shader Error')) faults.push(message.text());
      });
      return page;
    });
    for (const context of contexts) {
      // An answer that a test was still making when it failed is no fault of the next try.
      for (const page of context.pages()) await page.unrouteAll({ behavior: 'ignoreErrors' });
      await context.close();
    }
    await frosting?.close();
    expect(faults, 'fault').toEqual([]);
  },
  lab: async ({ open }, use) => use(await labIn(await open())),
  site: async ({ open }, use) => {
    const url = await siteUrl();
    await use(async (path = '', { isDrawn, ...options } = {}) => {
      const page = await open({ timezoneId: 'Europe/Vienna', ...options });
      if (!isDrawn) await page.addInitScript(drawLittle);
      await page.addInitScript(startClockAt, TEST_NOW_MS);
      // Or a busy machine is taken for a slow network, and the map starts without pictures.
      await page.addInitScript(() => {
        sessionStorage['brelkan.slow'] ??= '0';
      });
      await page.goto(new URL(path, url).href);
      return page;
    });
  },
});

/** The map shows, and answers taps and keys: their code comes after its first picture. */
export async function answering(page: Page): Promise<void> {
  await page.locator('#splash').waitFor({ state: 'hidden', timeout: 100_000 });
  await page.locator('#ctlShare[data-tip]').waitFor({ state: 'attached' });
}

/**
 * The browser's own back button, pressed so many times while nobody touches the page: then it passes over entries
 * that `goBack` and whatever runs in the page would not.
 */
export async function pressBack(page: Page, times = 1): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const entryNow = async () => (await session.send('Page.getNavigationHistory')).currentIndex;
  for (let press = 0; press < times; press++) {
    const left = await entryNow();
    await session.send('Input.dispatchMouseEvent', {
      type: 'mouseReleased',
      button: 'back',
      x: 1,
      y: 1,
      clickCount: 1,
    });
    await expect.poll(entryNow).not.toBe(left);
  }
  await session.detach();
}

export { expect };
