// What a frame costs while a visitor turns the whole page: names, stations, the snow layer, falling snow,
// panels; and what its sky and the mountains' shadows add. The other page shows as many names: it has to take
// them by `showNames([[lon, lat, text], …])`, which answers when they stand on its ground.
import type { Page } from 'playwright-core';
import type { Bench, Figure } from './lab/take.ts';
import { type Name, openTurned, settle } from './lab/turned-site.ts';
import { END_DEG, openPeer, START_DEG, turn } from './lab/turning.ts';
import { withTwoSites } from './lab/two-sites.ts';

interface Peer {
  showNames(names: readonly Name[]): Promise<void>;
}

/** At ten in the morning, the hour of the test's world. */
const castShadows = (page: Page, on: boolean) =>
  page.evaluate((wanted) => brelkan.castShadows.setOn(wanted), on);

/** A page that turns, in a state that each of its turns begins with. */
interface Turned {
  readonly name: string;
  readonly page: Page;
  ready(): Promise<unknown>;
}

export const benchTurnSite: Bench = (take) =>
  withTwoSites('dist', async ({ browser, own, peer }) => {
    const site = await openTurned(browser, `${own}?overview=0`);
    const names = new Map<string, Name>();
    for (const deg of [START_DEG, (START_DEG + END_DEG) / 2, END_DEG]) {
      for (const name of await settle(site, deg)) names.set(name[2], name);
    }
    const withShadows = (on: boolean) => async () => {
      await castShadows(site, on);
      await settle(site, START_DEG);
    };
    const skyless = await openTurned(browser, `${own}?overview=0&perfoff=skybg,skywx`);
    const turned: Turned[] = [
      { name: 'the whole page', page: site, ready: withShadows(false) },
      { name: 'it with cast shadows', page: site, ready: withShadows(true) },
      {
        name: 'it without the sky',
        page: skyless,
        ready: () => settle(skyless, START_DEG),
      },
    ];
    if (peer) {
      const page = await openPeer(browser, peer);
      const show = (given: readonly Name[]) => (window as unknown as Peer).showNames(given);
      await page.evaluate(show, [...names.values()]);
      turned.push({ name: 'the other page with names', page, ready: async () => {} });
    }
    const turnFromStart = async ({ page, ready }: Turned) => {
      await ready();
      return turn(page);
    };
    for (const each of turned) await turnFromStart(each); // warms up
    // In turns, so that a busy machine slows all of them.
    await take(async () => {
      const figures: Figure[] = [];
      for (const each of turned) {
        const { scriptMs, threadMs } = await turnFromStart(each);
        figures.push(
          { name: `Script a frame while ${each.name} turns`, value: `${scriptMs.toFixed(2)} ms` },
          { name: 'The main thread in all', value: `${threadMs.toFixed(2)} ms` },
        );
      }
      return figures;
    });
  });
