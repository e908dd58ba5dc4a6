/*
 * Follows a tour page through loadTourChain into chainDoc and checks the legs, nodes, names and
 * gaps that result. Small tiles held in memory stand in for the graph's files, and the fake fetch
 * notes each tile asked for and can be made to fail. Most cases spread the one sample page and
 * change its ways up or down. The tile neighbours are checked by themselves at the end, without
 * any loading.
 */
import { expect, test } from 'vitest';
import { statusError } from '../../core/net/fetches.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { legs, nodes } from '../../route/document/read.ts';
import type { TourLeg } from '../../route/document/types.ts';
import { validate } from '../../route/document/validate.ts';
import type { TourPage } from '../pages/tour-page.ts';
import { chainDoc } from './chain-document.ts';
import { neighboursOf } from './page-connections.ts';
import { loadTourChain } from './tour-chain.ts';

/** A connection as files hold it, along whole thousandths of a degree. A lift's number is its id and a seven. */
function connection(id: number, mode: string, flags: number, ...points: LonLat[]) {
  // The first pair is counted from zero and so holds the whole position, the later ones only the
  // difference: 11.4 then 11.41 gives 1140000 and 1000. Rounding is needed because such
  // differences come out just beside whole numbers.
  const steps = points.flatMap(([lon, lat], i) => {
    const [x, y] = points[i - 1] ?? [0, 0];
    return [Math.round(1e5 * (lon - x)), Math.round(1e5 * (lat - y))];
  });
  const ref = mode === 'lift' ? `${id}7` : '';
  return [id, 'a', 'b', mode, 0, 0, 0, [], [], flags, [[steps, 0, 0]], 0, ref];
}

const HOME = 'E0110_N0470';
/**
 * Connection 4 begins at 11.44, within the bounds of the home tile, but is filed only here, so a
 * loader that stays in the first tile misses it.
 */
const EAST = 'E0115_N0470';
const TILES: Record<string, unknown[]> = {
  [HOME]: [
    connection(1, 'tour', 0, [11.4, 47.1], [11.41, 47.11]),
    connection(2, 'tour', 4, [11.41, 47.11], [11.42, 47.12]),
    connection(3, 'tour', 0, [11.44, 47.1], [11.42, 47.12]),
    connection(5, 'lift', 2, [11.38, 47.08], [11.39, 47.09]),
    connection(6, 'lift', 2, [11.39, 47.09], [11.4, 47.1]),
  ],
  [EAST]: [connection(4, 'piste', 8, [11.44, 47.1], [11.52, 47.1])],
};
/**
 * Connection 3 is stored as running towards the summit, so its -1 turns it round to lead down from
 * there.
 */
const PAGE: TourPage = {
  id: 'east-ridge',
  name: 'East ridge',
  start: 'parking:12',
  dest: 'summit:7',
  up: [1, 2],
  down: [{ conns: [3, 4], dirs: [-1, 1], to: 'hut:3' }],
};

let folders = 0;
/** Each in a folder of its own: tiles are read once. */
function files(fail: (key: string) => unknown = () => null) {
  const read: string[] = [];
  const base = `/graph${++folders}/`;
  const fetchJSON = async (url: string) => {
    const key = /conn\/(.*)\.json/.exec(url)?.[1] ?? '';
    read.push(key);
    const error = fail(key);
    if (error) throw error;
    // A 404 means that there is no such tile; an error from `fail` means that it couldn't be read.
    // The loader must tell these two apart.
    if (!TILES[key]) throw statusError(404, url);
    return TILES[key];
  };
  const placeAt = (id: string) => (id === 'parking:12' ? { lon: 11.4, lat: 47.1 } : null);
  return { read, options: { base, fetchJSON, placeAt, index: { conn_tiles: [HOME, EAST] } } };
}

test('makes a leg of each way of travel, between the places that the tour names', async () => {
  const { options, read } = files();
  const chain = await loadTourChain(PAGE, options);
  const tour = chainDoc(PAGE, chain)!;
  expect(read).toEqual([HOME, EAST]);
  expect(legs(tour).map(({ properties }) => properties.mode)).toEqual([
    'skin',
    'boot',
    'ski',
    'piste',
  ]);
  expect(nodes(tour).map(({ properties }) => properties.kind)).toEqual([
    'parking',
    'transition',
    'summit',
    'transition',
    'hut',
  ]);
  expect(tour.velmora.title).toBe('East ridge');

  // The hut has no row here and transitions carry no id, so their nodes stay without a name.
  const rows = new Map([
    ['parking:12', { name: 'Kehre', ele: 0 }],
    ['summit:7', { name: 'Ostgrat', ele: 3012.4 }],
  ]);
  const named = chainDoc(PAGE, chain, { placeOf: (id) => rows.get(id) })!;
  expect(nodes(named).map(({ properties }) => properties.name)).toEqual([
    'Kehre',
    undefined,
    'Ostgrat 3012 m',
    undefined,
    undefined,
  ]);
});

test('goes back the way up where no way down is known', async () => {
  const page = { ...PAGE, down: [] };
  const chain = await loadTourChain(page, files().options);
  expect(chain).toMatchObject({ downKey: null, descentAssumed: true, missing: [] });
  const tour = chainDoc(page, chain)!;
  // The way up is turned round: connection 2, on foot, is now walked, and 1 is skied back to the
  // start.
  expect(legs(tour).map(({ properties }) => properties.mode)).toEqual([
    'skin',
    'boot',
    'walk',
    'ski',
  ]);
  expect(legs(tour).at(-1)!.geometry.coordinates.at(-1)).toEqual([11.4, 47.1]);
});

test('rides each lift by itself, as the map knows it', async () => {
  const page = { ...PAGE, up: [5, 6, 1], down: [] };
  const tour = chainDoc(page, await loadTourChain(page, files().options))!;
  const told = legs(tour).map(({ properties: { mode, ref } }) => [
    mode,
    ref && 'id' in ref && ref.id,
  ]);
  // Both lifts have one mode and direction and meet at 11.39, so only their numbers keep them from
  // becoming one leg. The assumed way back follows and is left out here.
  expect(told.slice(0, 3)).toEqual([
    ['lift', 'lift57'],
    ['lift', 'lift67'],
    ['skin', undefined],
  ]);
});

test('leaves a gap where a connection is missing, in both directions', async () => {
  const page = { ...PAGE, up: [1, 99, 4], down: [] };
  const tour = chainDoc(page, await loadTourChain(page, files().options))!;
  const ends = (leg: TourLeg) => [0, -1].map((i) => leg.geometry.coordinates.at(i)![0]);
  // Connections 1 and 4 are both skinned upwards, so only the leap from 11.41 to 11.44 parts them.
  // On the way back it lies before connection 1, which then carries the break.
  expect(legs(tour).map((leg) => [...ends(leg), leg.properties.break])).toEqual([
    [11.4, 11.41, undefined],
    [11.44, 11.52, true],
    [11.52, 11.44, undefined],
    [11.41, 11.4, true],
  ]);
  expect(validate(tour)).toEqual([]);
});

test('reads a tile again that failed, and says so; a tile that does not exist is none', async () => {
  let isOffline = true;
  const { options } = files((key) => (isOffline && key === EAST ? new Error('offline') : null));
  const first = await loadTourChain(PAGE, options);
  expect([first.missing, first.isPartial]).toEqual([['4'], true]);
  isOffline = false;
  // The same options mean the same folder: this passes only if a failed read isn't kept as the
  // tile's content.
  const second = await loadTourChain(PAGE, options);
  expect([second.missing, second.isPartial]).toEqual([[], false]);

  // Connection 98 belongs to another descent and isn't reported as missing, while 99 on the chosen
  // way is.
  const elsewhere = { other_descents: [{ conns: [98] }] };
  const unknown = await loadTourChain({ ...PAGE, ...elsewhere, up: [1, 99] }, files().options);
  expect([unknown.missing, unknown.isPartial]).toEqual([['99'], false]);
});

test('knows the tiles around one, over the meridian too', () => {
  expect(neighboursOf('E0000_N0425')).toEqual([
    'W0005_N0420',
    'W0005_N0425',
    'W0005_N0430',
    'E0000_N0420',
    'E0000_N0430',
    'E0005_N0420',
    'E0005_N0425',
    'E0005_N0430',
  ]);
});
