import { expect, test, vi } from 'vitest';
import { roadCellKey } from '../../geo/overlay-tiles.ts';
import { noLabels } from '../../map/map-alone.ts';
import { fakeLineApi } from '../lines/fake-line-api.ts';
import { type ParkingRecord, PK } from '../roads/road-tile.ts';
import { RoadsLayer } from '../roads/roads-layer.ts';
import { letterFace } from '../signs/letter-face.ts';
import { carParkCard, carParkWords } from './car-park-card.ts';
import { parkScore, parkTier } from './park-tier.ts';

vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }));
vi.stubGlobal('document', { addEventListener() {} });
const { createCarParks } = await import('./car-parks.ts');

const park = (about: Partial<ParkingRecord> = {}): ParkingRecord => ({
  lon: 0,
  lat: 0,
  flags: 0,
  cap: 0,
  name: '',
  ac: 0,
  near: '',
  ...about,
});

test.each<[string, Partial<ParkingRecord>, tier: number, score: number]>([
  ['a large park and ride', { flags: PK.PR, cap: 300, ac: 4, name: 'Bahnhof' }, 1, 3576],
  ['one below a lift', { flags: PK.LIFT }, 1, 3300],
  ['a garage', { flags: PK.MULTI, cap: 50 }, 1, 3050],
  ['a small garage', { flags: PK.MULTI, cap: 49 }, 2, 2049],
  ['a trailhead', { flags: PK.TRAIL }, 2, 2150],
  ['one with a name', { name: 'Feichten', cap: 45 }, 2, 2049],
  ['a lay-by', { cap: 30, ac: 2 }, 3, 1046],
])('%s has its rank', (_, about, tier, score) => {
  expect([parkTier(park(about)), parkScore(park(about))]).toEqual([tier, score]);
});

test('a card says what is known of a car park, and what is not', () => {
  const face = letterFace('P', '#fff');
  expect(carParkCard(park({ flags: PK.UNDER | PK.FEE | PK.FREE }), face, Number.NaN)).toMatchObject(
    {
      title: 'Car park',
      subtitle: 'Underground car park',
      rows: [
        ['fee', 'yes'],
        ['spaces', 'not mapped'],
        ['access', 'public'],
      ],
    },
  );
  const named = park({ name: 'Eisgratbahn', cap: 1200, flags: PK.LIFT | PK.FREE });
  expect(carParkCard(named, face, 1721.4)).toMatchObject({
    subtitle: 'Car park',
    rows: [
      ['fee', 'free'],
      ['spaces', 'about 1,200'],
      ['access', 'public'],
      ['near', 'a lift station'],
      ['elevation', 'about 1,721 m'],
    ],
  });
  expect(carParkWords(named)).toEqual(['Eisgratbahn', 'Car park', 'free', '1,200 spaces']);
});

test('the car parks along a long tour are found, also while no roads are drawn', async () => {
  const api = fakeLineApi([7, 46.5]);
  const folder = './places/overlays/roads/alps';
  const tour = Array.from({ length: 90 }, (_, i) => [7.05 + i / 10, 46.55] as const);
  const keys = tour.map(([lon, lat]) => roadCellKey(lon, lat));
  api.files.set(`${folder}/index.json`, {
    tiles: Object.fromEntries(keys.map((key) => [key, { bytes: 99 }])),
  });
  for (const [i, [lon, lat]] of tour.entries()) {
    const [x, y] = [lon, lat].map((degrees) => Math.round(1e5 * degrees));
    api.files.set(`${folder}/${keys[i]}.json`, {
      n: 1,
      id0: i,
      dids: [],
      cls: 't1',
      lens: [2],
      lines: [x, y, 100, 100],
      pk: [
        [x, y, 0],
        [0, 4000, 0],
      ],
    });
  }
  const sheet = { painters: [], paint: () => {} };
  const host = { ...api, reporting: () => false, labels: noLabels(), toast: () => {} };
  const { files } = new RoadsLayer({ api, mode: 'roads' });
  const found = await createCarParks(host, sheet, files).around(tour);
  expect(found.map(({ lon }) => lon.toFixed(2))).toEqual(tour.map(([lon]) => lon.toFixed(2)));
});
