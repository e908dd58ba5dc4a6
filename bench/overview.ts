// What a visit costs that opens on the whole range, beside one that opens near the ground.
import type { Page } from 'playwright-core';
import type {} from '../client/app/page-handle.ts';
import { openUntil, ownPicture, PAGE, packedKB } from './lab/start.ts';
import type { Bench } from './lab/take.ts';
import { openSite } from './lab/turned-site.ts';
import { turn } from './lab/turning.ts';
import { withTwoSites } from './lab/two-sites.ts';

const STILL_MS = 3000;
/** Where both views turn. */
const GLOBE = { lon: 11, lat: 46.9, dist: 2_000_000, tilt: 20 };
const GROUND = { lon: 11.1, lat: 47, dist: 9000, tilt: 60 };

/**
 * An init script runs before the page's own scripts, so the setting is already stored when the
 * site starts.
 */
const withoutSnowfall = (page: Page) =>
  page.addInitScript(() => {
    localStorage['brelkan.snow'] = '0';
  });

/** The view turns around the place from then on. */
const lookAt = (page: Page, pose: typeof GLOBE) =>
  page.evaluate(async (at) => {
    // `turnTo` keeps the place, distance and tilt of this pose and changes only the azimuth. A
    // later call replaces it, so the next turn goes around the new place.
    Object.assign(window, {
      turnTo: (az: number) => brelkan.view.setCamera({ ...at, az }),
    });
    brelkan.view.setCamera({ ...at, az: 0 });
    await brelkan.view.settled({ timeoutMs: 60_000 });
  }, pose);

/**
 * Counts the frames drawn in three seconds once the view has settled. A view fully at rest gives
 * 0; one that keeps drawing at 60 frames a second would give about 180. The listener is removed
 * afterwards, so it adds nothing to the turns measured later on the same page.
 */
const framesAtRest = (page: Page) =>
  page.evaluate(async (ms) => {
    await brelkan.view.settled({ timeoutMs: 60_000 });
    let frames = 0;
    const end = brelkan.view.onFrame(() => frames++);
    await new Promise((done) => setTimeout(done, ms));
    end();
    return frames;
  }, STILL_MS);

export const benchOverview: Bench = (take) =>
  withTwoSites(PAGE, async (sites) => {
    const near = `${sites.own}?overview=0`;
    await openUntil(sites, sites.own, ownPicture); // warms up
    await take(async () => {
      const far = await openUntil(sites, sites.own, ownPicture);
      const ground = await openUntil(sites, near, ownPicture);
      // Above 1 the whole range costs more: 1200 ms beside 800 ms gives 1.50. Both visits are made
      // within the same take, so that they meet similar conditions.
      const times = (far.mainMs / ground.mainMs).toFixed(2);
      return [
        {
          name: 'Main thread until the whole range is there',
          value: `${far.mainMs.toFixed(0)} ms`,
        },
        { name: 'The same beside the near map', value: `${times} times as long` },
        { name: 'Downloads until then', value: `${(far.bytes / 1e6).toFixed(1)} MB` },
        { name: 'Code until then, gzip', value: await packedKB(far.files, '.js') },
      ];
    });
    // This one page serves the count at rest and then both turns. Rest has to come first, since
    // `lookAt` moves the camera away from the opening view.
    const page = await openSite(sites.browser, sites.own, withoutSnowfall);
    await take(async () => [
      {
        name: `Frames in ${STILL_MS / 1000} s of rest over the range`,
        value: String(await framesAtRest(page)),
      },
    ]);
    for (const [name, pose] of [
      ['Script a frame while the globe turns', GLOBE],
      ['The same near the ground', GROUND],
    ] as const) {
      // Moving there and the first turn happen before `take`, so neither is part of the figure.
      await lookAt(page, pose);
      await turn(page); // warms up
      await take(async () => [{ name, value: `${(await turn(page)).scriptMs.toFixed(2)} ms` }]);
    }
  });
