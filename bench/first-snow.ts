// What the page costs until today's snow first lies on the mountains. The other page is measured until
// its first complete picture. Each opens twice, and the second run counts.
import {
  openUntil,
  ownPicture,
  PAGE,
  packedKB,
  peerPicture,
  regular,
  type Start,
} from './lab/start.ts';
import { withTwoSites } from './lab/two-sites.ts';

/** One visit differs from the next by more than a service worker costs. */
const ROUNDS = 15;

const middle = (visits: readonly Start[]): Start =>
  visits.toSorted((a, b) => a.mainMs - b.mainMs)[Math.floor(visits.length / 2)]!;

export async function benchFirstSnow(): Promise<{ name: string; value: string }[]> {
  return withTwoSites(PAGE, async (sites) => {
    const near = `${sites.own}?overview=0`;
    const ownStart = () => openUntil(sites, near, ownPicture);
    await ownStart();
    const own = await ownStart();
    const german = await openUntil(sites, near, ownPicture, 'de-AT');
    const regulars = [];
    for (const isKept of [false, true]) {
      regulars.push({ ...(await regular(sites, near, ownPicture, isKept)), visits: [] as Start[] });
    }
    // In turns, since a machine is not as fast all the time.
    for (let round = 0; round < ROUNDS; round++) {
      for (const { comeBack, visits } of regulars) visits.push(await comeBack());
    }
    for (const { leave } of regulars) await leave();
    const [unkept, kept] = regulars.map(({ visits }) => middle(visits)) as [Start, Start];
    const ms = (value: number) => `${value.toFixed(0)} ms`;
    const figures = [
      { name: 'Main thread until snow lies on the map', value: ms(own.mainMs) },
      { name: 'The same by the clock', value: ms(own.clockMs) },
      { name: 'Main thread for who returns', value: ms(kept.mainMs) },
      { name: 'The same by the clock, who returns', value: ms(kept.clockMs) },
      { name: 'Main thread, who returns, without service worker', value: ms(unkept.mainMs) },
      { name: 'The same by the clock, without service worker', value: ms(unkept.clockMs) },
      { name: 'Code until then, gzip', value: await packedKB(own.files, '.js') },
      { name: 'The same for a German reader', value: await packedKB(german.files, '.js') },
      { name: 'German texts, gzip', value: await packedKB(german.files, '.json') },
    ];
    const { peer } = sites;
    if (!peer) return figures;
    const peerStart = () => openUntil(sites, peer, peerPicture);
    await peerStart();
    const other = await peerStart();
    return [
      ...figures,
      { name: 'Main thread until the other page is complete', value: ms(other.mainMs) },
      { name: 'The same by the clock, other page', value: ms(other.clockMs) },
    ];
  });
}
