// What the page costs until today's snow first lies on the mountains. The other page is measured until
// its first complete picture.
import {
  openUntil,
  ownPicture,
  PAGE,
  packedKB,
  peerPicture,
  regular,
  type Start,
} from './lab/start.ts';
import type { Bench, Figure } from './lab/take.ts';
import { withTwoSites } from './lab/two-sites.ts';

/**
 * Opens the built site and, if there is one, a second page, and reports main-thread and clock time
 * until each shows its picture. Each pair of times becomes two figures here. Visits that aren't
 * reported come first, then new visits, the size of the code and texts loaded, and last a reader
 * who returns, with and without a service worker.
 */
const cost = (name: string, clockName: string, { mainMs, clockMs }: Start): Figure[] => [
  { name, value: `${mainMs.toFixed(0)} ms` },
  { name: clockName, value: `${clockMs.toFixed(0)} ms` },
];

export const benchFirstSnow: Bench = (take) =>
  withTwoSites(PAGE, async (sites) => {
    const near = `${sites.own}?overview=0`;
    const { peer } = sites;
    // The first visits warm the browser up.
    const german = await openUntil(sites, near, ownPicture, 'de-AT');
    if (peer) await openUntil(sites, peer, peerPicture);
    // Filled by the measurement below and read by the one for sizes after it, so the two can't
    // swap places. After several runs it holds the files of the last.
    let files: Start['files'] = [];
    await take(async () => {
      const own = await openUntil(sites, near, ownPicture);
      files = own.files;
      const figures = cost('Main thread until snow lies on the map', 'The same by the clock', own);
      // Without the other page there are two figures instead of four.
      if (!peer) return figures;
      const other = await openUntil(sites, peer, peerPicture);
      return [
        ...figures,
        ...cost(
          'Main thread until the other page is complete',
          'The same by the clock, other page',
          other,
        ),
      ];
    });
    await take(async () => [
      { name: 'Code until then, gzip', value: await packedKB(files, '.js') },
      { name: 'The same for a German reader', value: await packedKB(german.files, '.js') },
      { name: 'German texts, gzip', value: await packedKB(german.files, '.json') },
    ]);
    // Both are set up before the measurement, so that it times only their coming back.
    const kept = await regular(sites, near, ownPicture, true);
    const unkept = await regular(sites, near, ownPicture, false);
    // In turns, since a machine is not as fast all the time.
    await take(async () => [
      ...cost(
        'Main thread for who returns',
        'The same by the clock, who returns',
        await kept.comeBack(),
      ),
      ...cost(
        'Main thread, who returns, without service worker',
        'The same by the clock, without service worker',
        await unkept.comeBack(),
      ),
    ]);
    await kept.leave();
    await unkept.leave();
  });
