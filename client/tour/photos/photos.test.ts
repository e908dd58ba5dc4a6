/*
 * Checks photo addresses, credits and pages by calling the functions directly with fixed sites,
 * then follows whole sets of pictures through `photoSet` and `loadC2cPhotos`. Those two get a stub
 * in place of `fetchJSON`, so the answers come from the tests themselves. One test also replaces
 * the global `document`, which is put back after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { SERVICES_ID } from '../../core/services.ts';
import { pageBucket } from '../pages/tour-page.ts';
import { creditOf, photoPage, photoUrls } from './photo.ts';
import { loadC2cPhotos, pagePhotos, photoSet } from './photo-set.ts';

/**
 * Handed in explicitly, so the default that reads the page's services is not evaluated. Two hosts
 * for one source show that both addresses come back, in order.
 */
const SITES = {
  camptocamp: { pictures: 'https://pictures.test', site: 'https://routes.test' },
  alpenvereinaktiv: {
    pictures: ['https://img0.test', 'https://img1.test'],
    site: 'https://tours.test',
  },
};

// The size code goes between stem and extension: `12_ab.jpg` gives `12_ab` + `MI` + `.jpg`, and a
// name without an extension gets `.jpg`. A slash in a name is encoded, while an id that is not all
// digits yields nothing. The viewer falls back to the small address when no large one is given.
test.each([
  [{ src: 'camptocamp', name: '12_ab.jpg' }, 'strip', ['https://pictures.test/12_abMI.jpg']],
  [{ src: 'camptocamp', name: '12_ab' }, 'viewer', ['https://pictures.test/12_abBI.jpg']],
  [{ src: 'camptocamp', name: '../x.jpg' }, 'strip', ['https://pictures.test/..%2FxMI.jpg']],
  [
    { src: 'alpenvereinaktiv', id: 123 },
    'strip',
    ['0', '1'].map((host) => `https://img${host}.test/img2/123/600x300r/variant.jpg`),
  ],
  [{ src: 'alpenvereinaktiv', id: '12/3' }, 'strip', []],
  [{ src: 'other', embed_small: 'https://a.test/s' }, 'viewer', ['https://a.test/s']],
  [{ src: 'wikipedia', url: 'http://a.test/s' }, 'strip', []],
] as const)('finds the picture of %o', (photo, size, urls) => {
  expect(photoUrls(photo, size, SITES)).toEqual(urls);
});

test('credits the author, the source and its licence, and links the very picture', () => {
  const photo = { src: 'camptocamp', author: 'Ana', imageId: 5 };
  expect(creditOf(photo)).toBe('Ana · Camptocamp · CC BY-SA 3.0');
  expect(photoPage(photo, SITES)).toBe('https://routes.test/images/5');
  // The bare front page of a site is not taken for the picture's own page, so the address built
  // from `imageId` wins.
  expect(photoPage({ ...photo, page: 'https://routes.test/' }, SITES)).toMatch('/images/5');
  expect(photoPage({ src: 'other' }, SITES)).toBeNull();
});

afterEach(() => void vi.unstubAllGlobals());

test('takes the own pictures, else those of the place, else the encyclopedia’s', async () => {
  const encyclopedia = { items: 'https://items.test', files: 'https://files.test' };
  const textContent = JSON.stringify({ encyclopedia });
  // `setOf` passes no hosts, so those of the encyclopedia can reach `photoSet` only through this
  // element's JSON.
  vi.stubGlobal('document', {
    getElementById: (id: string) => (id === SERVICES_ID ? { textContent } : null),
  });
  // `a|7` is in the media file below and `a|8` is not, so the second place has to go on to its
  // `wd` entry.
  const places = {
    'summit:1': { media: [{ src: 'a', src_id: 7 }], wd: 'Q1' },
    'summit:2': { media: [{ src: 'a', src_id: 8 }], wd: 'Q2' },
  };
  const value = 'Some peak_2.jpg';
  const entity = { claims: { P18: [{ mainsnak: { datavalue: { value } } }] } };
  const fetchJSON = vi.fn(async (url: string): Promise<unknown> => {
    if (url.startsWith('/g/place/')) {
      const [, bucket] = /place\/(\d+)/.exec(url)!;
      // Holds only the places of the bucket asked for, so a request for the wrong bucket finds
      // nothing.
      return Object.fromEntries(Object.entries(places).filter(([id]) => pageBucket(id) === bucket));
    }
    if (url === '/g/media.json') return { 'a|7': [{ id: 1 }, { id: 2, kind: 'video' }] };
    if (url.startsWith('https://items.test/w/api.php')) return { entities: { Q2: entity } };
    throw new Error(url);
  });
  const setOf = (placeId: string, own: readonly object[] = []) =>
    photoSet({ own, placeId, base: '/g', fetchJSON });

  const photo = { kind: 'photo', id: 9 };
  const own = pagePhotos({ media: [{ kind: 'video' }, photo, { kind: 'photo' }] });
  expect(await setOf('summit:1', own)).toEqual({ why: 'tour', list: [photo] });
  // Has to stand before the other calls of `setOf`, which share this mock.
  expect(fetchJSON).not.toHaveBeenCalled();
  expect(await setOf('summit:1')).toEqual({ why: 'place', list: [{ id: 1, src: 'a' }] });
  const { why, list } = await setOf('summit:2');
  expect([why, list[0]?.title, list[0]?.url]).toEqual([
    'wiki',
    'Some peak 2',
    'https://files.test/wiki/Special:FilePath/Some_peak_2.jpg?width=600',
  ]);
  expect(await setOf('summit:3')).toEqual({ why: 'none', list: [] });
});

test('reads the pictures of a mapped route, whatever else its file holds', async () => {
  // One entry for each shape: a full list, a bare string, an empty name, a name alone and a record
  // with a file. The bare string and the empty name are dropped.
  const img = [['a.jpg', 'Ridge', 'Ana', 4], 'b.jpg', [''], ['c.jpg'], { id: 5, f: 'd.jpg' }];
  const fetchJSON = vi.fn(async (_: string): Promise<unknown> => ({ '65': { img } }));
  const photos = await loadC2cPhotos(65, fetchJSON);
  // 65 % 64 is 1, padded to `01`.
  expect(fetchJSON.mock.calls[0]![0]).toMatch(/\/01\.json$/);
  expect(photos.map(({ name, file, author }) => [name ?? file, author])).toEqual([
    ['a.jpg', 'Ana'],
    ['c.jpg', ''],
    ['d.jpg', undefined],
  ]);
  expect(await loadC2cPhotos('6x', fetchJSON)).toEqual([]);
  expect(await loadC2cPhotos(7, () => Promise.reject(new Error('offline')))).toEqual([]);
});
