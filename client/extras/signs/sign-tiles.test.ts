/*
 * Runs the loading of sign squares against a fake network and a fake clock. Each test builds its
 * own layer, moves the look point or the clock, and then compares which files were asked for and
 * which huts are listed.
 */
import { expect, test, vi } from 'vitest';
import { noLabels } from '../../map/map-alone.ts';
import { decodeHuts } from '../huts/hut-tile.ts';
import { fakeLineApi } from '../lines/fake-line-api.ts';
import { createSignTiles } from './sign-tiles.ts';

const HERE = [11.1, 47.1] as const;

/** Two squares with a hut each, the second 80 km east of the first. */
function hutsAround() {
  const api = fakeLineApi(HERE);
  const told: string[] = [];
  const folder = './places/overlays/huts/alps';
  // Hundred-thousandths of a degree, east then north: 1_110_000 is 11.1. Each hut is named after
  // its square, so a name tells which file it came from.
  const squares = { E0110_N0470: [1_110_000, 4_710_000], E0120_N0470: [1_210_000, 4_710_000] };
  const tiles = Object.fromEntries(Object.keys(squares).map((key) => [key, { bytes: 200 }]));
  api.files.set(`${folder}/index.json`, { tiles });
  for (const [key, pts] of Object.entries(squares)) {
    api.files.set(`${folder}/${key}.json`, { pts, huts: [{ k: 's', n: key }] });
  }
  const huts = createSignTiles({
    host: {
      ...api,
      reporting: () => false,
      labels: noLabels(),
      toast: (text) => told.push(text),
    },
    kind: 'huts',
    label: 'huts',
    extra: 'huts',
    missing: 'no huts now',
    reach: () => 14_000,
    decode: decodeHuts,
  });
  const names = () => huts.signs.map(({ n }) => n);
  // The view alone changes nothing here: `follow` has to be called after it, and the clock must
  // run for answers to arrive.
  const go = async (lon: number) => {
    api.view.lon = lon;
    huts.follow();
    await api.clock.advance(1000);
  };
  return { api, huts, names, told, go };
}

test('squares are read around the look point while the layer is on, and around any point that is asked for', async () => {
  const { api, huts, names, go } = hutsAround();
  await go(11.1);
  expect(api.asked).toEqual([]);
  // 0.01° of longitude is some 760 m here and finds the hut; 0.03°, about 2.3 km, does not.
  expect((await huts.around([[12.11, 47.1]])).map(({ n }) => n)).toEqual(['E0120_N0470']);
  expect(await huts.around([[12.13, 47.1]])).toEqual([]);

  // Forgets the requests made by `around`, so that the next check sees just what switching on
  // adds: one square, and no second index.
  api.asked.length = 0;
  huts.setOn(true);
  await api.clock.advance(1000);
  expect(api.asked).toEqual(['./places/overlays/huts/alps/E0110_N0470.json']);
  await go(12.1);
  expect(names()).toEqual(['E0110_N0470', 'E0120_N0470']);
});

test('a short way brings the signs that it leads within reach of', async () => {
  const { api, huts, names, go } = hutsAround();
  api.view.lon = 11.8;
  huts.setOn(true);
  await go(11.8);
  expect(names()).toEqual([]);
  // Only 0.03° further, about 2.3 km.
  await go(11.83);
  expect(names()).toEqual(['E0120_N0470']);
});

test('signs that came while the map was far away are there when the view is back', async () => {
  const { api, huts, names, go } = hutsAround();
  api.view.d = 20_000;
  huts.setOn(true);
  await api.clock.advance(0);
  api.view.d = 28_000;
  await go(11.1);
  // Two requests, yet no names: the square was read, but its hut is not listed from this distance.
  expect([api.asked.length, names()]).toEqual([2, []]);
  api.view.d = 20_000;
  await go(11.1);
  expect(names()).toEqual(['E0110_N0470']);
});

test('what a lost network keeps off is told once, and comes later although nobody moves the map', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { api, huts, names, told } = hutsAround();
  api.view.isOnline = false;
  huts.setOn(true);
  await api.clock.advance(100_000);
  expect([names(), told]).toEqual([[], ['no huts now']]);
  api.view.isOnline = true;
  // No `go` here: time alone has to bring the retry.
  await api.clock.advance(300_000);
  expect(names()).toEqual(['E0110_N0470']);
});
