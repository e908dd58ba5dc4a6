/*
 * Checks which tours a TourLayer ends up with when its files come from a fake API held in memory.
 * Each case puts index and tile files into that API, switches a layer on, moves the fake clock
 * forward and compares the names in feats. The first case covers the lists of ids in an index, the
 * second the interplay of two sets of files, including a network that fails and comes back.
 */
import { expect, test } from 'vitest';
import { type FakeLineApi, fakeLineApi } from './fake-line-api.ts';
import { TourLayer, type TourLayerOptions } from './tour-layer.ts';

/**
 * Degrees are stored times 1e5, so lon 11.1 begins the line with 1110000, and 4720000 is latitude
 * 47.2. With two points, two tens follow.
 */
const tour = (id: number, lon: number, points = 2) => ({
  id,
  name: `Tour ${id}`,
  line: [lon * 1e5, 4720000, ...Array.from({ length: 2 * points - 2 }, () => 10)],
});

async function namesOf(api: FakeLineApi, options: Partial<TourLayerOptions> = {}) {
  const layer = new TourLayer({ api, ...options });
  layer.setOn(true);
  await api.clock.advance(1000);
  return layer.feats.map(({ name }) => name);
}

test('tours of several days are a layer of their own, and wrong ones are in neither', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  const index = {
    tiles: { E0110_N0470: { bytes: 99 } },
    traverses: { ids: [2] },
    denied: { ids: [3] },
  };
  api.files.set('./places/overlays/tours/alps/index.json', index);
  const runs = [tour(1, 11.1), tour(2, 11.1), tour(3, 11.1)];
  api.files.set('./places/overlays/tours/alps/E0110_N0470.json', { runs });
  // Tour 3 is denied, so neither set has it; tour 2 is in the traverses list, which moves it from
  // the first set to the second.
  expect(await namesOf(api)).toEqual(['Tour 1']);
  expect(await namesOf(api, { set: 'traverses' })).toEqual(['Tour 2']);
});

test('older files fill what newer ones do not cover, and stand in for them', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  const bbox = [10.5, 47, 11.2, 47.5] as const;
  const options: Partial<TourLayerOptions> = {
    indexUrl: () => 'new/index.json',
    tileUrl: (_, key) => `new/${key}.json`,
    fallbackIndexUrl: () => 'old/index.json',
    fallbackTileUrl: (_, key) => `old/${key}.json`,
    // Decoding passes only a tour's first point, so east falls back to west. Tour 7 starts at
    // 11.1, within 10.5 to 11.2, and is dropped; tour 8 at 11.3 is kept.
    includeFallback: (_meta, west, _south, east = west) => west < bbox[0] || east > bbox[2],
  };
  const tiles = { E0110_N0470: { bytes: 99 } };
  api.files.set('./new/index.json', { tiles, bbox });
  api.files.set('./new/E0110_N0470.json', { runs: [tour(1, 11.1)] });
  api.files.set('./old/index.json', { tiles: { ...tiles, E0105_N0470: { bytes: 99 } } });
  api.files.set('./old/E0110_N0470.json', { runs: [tour(7, 11.1), tour(8, 11.3)] });
  expect(await namesOf(api, options)).toEqual(['Tour 1', 'Tour 8']);
  expect(api.asked).not.toContain('./old/E0105_N0470.json');

  // Where only one kind of files is out of reach, the other is drawn, and the rest follows.
  for (const { lost, drawn } of [
    { lost: './old', drawn: ['Tour 1'] },
    { lost: './new', drawn: ['Tour 7', 'Tour 8'] },
  ]) {
    let isReached = false;
    // Files and clock are shared with api, and isReached is looked up at each read, so the same
    // layer sees the network come back.
    const unsteady: typeof api = {
      ...api,
      read: async (url, ...more) => {
        if (!isReached && url.startsWith(lost)) throw new TypeError('no network');
        return api.read?.(url, ...more);
      },
    };
    const layer = new TourLayer({ api: unsteady, ...options });
    const names = () => layer.feats.map(({ name }) => name);
    layer.setOn(true);
    await api.clock.advance(1000);
    expect(names()).toEqual(drawn);
    isReached = true;
    await api.clock.advance(40_000);
    expect(names()).toEqual(['Tour 1', 'Tour 8']);
  }

  // A missing index, unlike a failed read, leaves the old files standing alone, so tour 7 is no
  // longer held back.
  api.files.delete('./new/index.json');
  expect(await namesOf(api, options)).toEqual(['Tour 7', 'Tour 8']);
});
