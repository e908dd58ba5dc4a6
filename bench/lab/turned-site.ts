// The whole page as a visitor has it, made to turn about one place.
import type { Browser, Page } from 'playwright-core';
import { startClockAt, TEST_NOW_MS } from '../../e2e/test-world.ts';
import { openToTurn, START_DEG, type Turning } from './turning.ts';

export const LOOK = { lon: 11.15, lat: 47, dist: 14_000, tilt: 65 };
export type Name = readonly [lon: number, lat: number, text: string];

/** `prepare` comes before the page's own first step. */
export async function openSite(
  browser: Browser,
  address: string,
  prepare?: (page: Page) => Promise<unknown>,
): Promise<Page> {
  const page = await openToTurn(browser);
  await prepare?.(page);
  await page.addInitScript(startClockAt, TEST_NOW_MS);
  await page.addInitScript(() => {
    localStorage['brelkan.refLengthCm'] = '1'; // or a card greets the new reader
    sessionStorage['brelkan.slow'] = '0'; // or a busy machine passes for a slow network
  });
  await page.goto(address);
  await page.locator('#splash').waitFor({ state: 'hidden', timeout: 120_000 });
  return page;
}

/** It turns by its pointer, as a visitor turns it. */
export async function openTurned(...site: Parameters<typeof openSite>): Promise<Page> {
  const page = await openSite(...site);
  await page.waitForFunction(() => brelkan.snow.active);
  await page.evaluate((startDeg) => {
    const { canvas } = brelkan;
    const turnsPerPx = 1 / canvas.clientHeight;
    const point = (type: string, deg: number) => {
      const clientX = innerWidth / 2 + (startDeg - deg) / 360 / turnsPerPx;
      const at = { clientX, clientY: innerHeight / 2, bubbles: true, pointerId: 1 };
      canvas.dispatchEvent(
        new PointerEvent(type, { ...at, pointerType: 'mouse', button: 2, buttons: 2 }),
      );
    };
    const own = window as unknown as Turning;
    own.turnTo = (deg) => {
      if (deg === startDeg) point('pointerdown', deg);
      point('pointermove', deg);
    };
  }, START_DEG);
  return page;
}

/** Waits until the ground is there, and answers the names that stand on it. */
export const settle = (page: Page, az: number): Promise<Name[]> =>
  page.evaluate(
    async (pose) => {
      dispatchEvent(new PointerEvent('pointerup', { pointerId: 1 }));
      brelkan.view.setCamera(pose);
      await brelkan.view.settled();
      return brelkan.labels.items
        .filter(({ shown }) => shown)
        .map(({ x, z, node }) => [...brelkan.S.frame!.toGeo(x, z), node!.textContent] as const);
    },
    { ...LOOK, az },
  );
