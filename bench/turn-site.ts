// What a frame costs while a visitor turns the whole page: names, stations, the snow layer, falling snow,
// panels; and what its sky and the mountains' shadows add. The other page shows as many names: it has to take
// them by `showNames([[lon, lat, text], …])`, which answers when they stand on its ground.
import type { Browser, Page } from 'playwright-core';
import { startClockAt, TEST_NOW_MS } from '../e2e/test-world.ts';
import {
  END_DEG,
  type FrameCost,
  openPeer,
  openToTurn,
  START_DEG,
  type Turning,
  turn,
} from './lab/turning.ts';
import { withTwoSites } from './lab/two-sites.ts';

const LOOK = { lon: 11.15, lat: 47, dist: 14_000, tilt: 65 };
/** Both pages in turns, so that a busy machine slows both. */
const RUNS = 5;

type Name = readonly [lon: number, lat: number, text: string];

interface Peer {
  showNames(names: readonly Name[]): Promise<void>;
}

async function openSite(browser: Browser, address: string): Promise<Page> {
  const page = await openToTurn(browser);
  await page.addInitScript(startClockAt, TEST_NOW_MS);
  await page.addInitScript(() => {
    localStorage['brelkan.refLengthCm'] = '1'; // or a card greets the new reader
    sessionStorage['brelkan.slow'] = '0'; // or a busy machine passes for a slow network
  });
  await page.goto(address);
  await page.locator('#splash').waitFor({ state: 'hidden', timeout: 120_000 });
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
const settle = (page: Page, az: number): Promise<Name[]> =>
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

const median = (costs: readonly FrameCost[], part: keyof FrameCost) =>
  costs.map((cost) => cost[part]).sort((a, b) => a - b)[costs.length >> 1];

/** At ten in the morning, the hour of the test's world. */
const castShadows = (page: Page, on: boolean) =>
  page.evaluate((wanted) => brelkan.castShadows.setOn(wanted), on);

/** A page that turns, in a state that each of its turns begins with. */
interface Turned {
  readonly name: string;
  readonly page: Page;
  ready(): Promise<unknown>;
  readonly costs: FrameCost[];
}

export async function benchTurnSite(): Promise<{ name: string; value: string }[]> {
  return withTwoSites('dist', async ({ browser, own, peer }) => {
    const site = await openSite(browser, `${own}?overview=0`);
    const names = new Map<string, Name>();
    for (const deg of [START_DEG, (START_DEG + END_DEG) / 2, END_DEG]) {
      for (const name of await settle(site, deg)) names.set(name[2], name);
    }
    const withShadows = (on: boolean) => async () => {
      await castShadows(site, on);
      await settle(site, START_DEG);
    };
    const skyless = await openSite(browser, `${own}?overview=0&perfoff=skybg,skywx`);
    const turned: Turned[] = [
      { name: 'the whole page', page: site, ready: withShadows(false), costs: [] },
      { name: 'it with cast shadows', page: site, ready: withShadows(true), costs: [] },
      {
        name: 'it without the sky',
        page: skyless,
        ready: () => settle(skyless, START_DEG),
        costs: [],
      },
    ];
    if (peer) {
      const page = await openPeer(browser, peer);
      const show = (given: readonly Name[]) => (window as unknown as Peer).showNames(given);
      await page.evaluate(show, [...names.values()]);
      turned.push({ name: 'the other page with names', page, ready: async () => {}, costs: [] });
    }
    for (let run = 0; run <= RUNS; run++) {
      for (const { page, ready, costs } of turned) {
        await ready();
        const cost = await turn(page);
        if (run) costs.push(cost); // the first warms up
      }
    }
    return turned.flatMap(({ name, costs }) => {
      const ms = (part: keyof FrameCost) => `${median(costs, part).toFixed(2)} ms`;
      return [
        { name: `Script a frame while ${name} turns`, value: ms('scriptMs') },
        { name: 'The main thread in all', value: ms('threadMs') },
      ];
    });
  });
}
