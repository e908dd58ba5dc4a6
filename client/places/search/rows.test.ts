import { expect, test } from 'vitest';
import type { PlaceRow } from '../../map/ports/places.ts';
import { createSearchRows } from './rows.ts';

const place = (name: string, lat: number, lon = 11): PlaceRow => ({ name, kind: 'hut', lat, lon });

test("a graph's places mark the rows that mean the same, also after these were read anew", () => {
  const rows = createSearchRows();
  rows.setRegion('alps');
  rows.setRegionIndex('alps', [place('Amberger Hütte', 47)]);
  rows.setGraph('alps', {
    placeRows: [
      { id: 'near', ...place('Amberger Huette', 47.004, 11.006) },
      { id: 'same', ...place('AMBERGER HÜTTE', 47.004, 11.006) },
      { id: 'far', ...place('Amberger Hütte', 47.006) },
    ],
    tourRows: [{ name: 'Schrankogel', lat: 47, lon: 11 }],
    graphRegion: 'tirol',
  });
  const seen = () => rows.items.map(({ gid, graphAdded }) => [gid, graphAdded === true]);
  const merged = [
    ['same', false],
    ['near', true],
    ['far', true],
  ];
  expect(seen()).toEqual(merged);
  rows.setRegionIndex('alps', [place('Amberger Hütte', 47)]);
  expect(seen()).toEqual(merged);
  expect(rows.filed).toHaveLength(1);
  expect(rows.tours).toMatchObject([{ kind: 'tour', region: 'alps', graphRegion: 'tirol' }]);
});

test('a row leads to what it names, and a town to where its tours start', () => {
  const at = (name: string, kind: string) => ({ ...place(name, 47), kind });
  const added = (name: string, kind: string) => ({ id: `${kind}:${name}`, ...at(name, kind) });
  const rows = createSearchRows();
  rows.setRegionIndex('alps', [
    at('Zugspitze', 'peak'),
    at('Lüsens', 'hut'),
    at('Kühtai', 'ski'),
    at('Kühtai', 'village'),
  ]);
  rows.setGraph('alps', {
    placeRows: [
      added('Zugspitze', 'lift_top'),
      added('Zugspitze', 'summit'),
      added('Lüsens', 'parking'),
      added('Kühtai', 'bus'),
    ],
  });
  expect(rows.items.map(({ name, kind, gid }) => [name, kind, gid])).toEqual([
    ['Zugspitze', 'peak', 'summit:Zugspitze'],
    ['Lüsens', 'hut', undefined],
    ['Kühtai', 'ski', undefined],
    ['Kühtai', 'village', 'bus:Kühtai'],
    ['Zugspitze', 'lift_top', 'lift_top:Zugspitze'],
    ['Lüsens', 'parking', 'parking:Lüsens'],
  ]);
});

test("the shown range's rows come first", () => {
  const rows = createSearchRows();
  rows.setRegionIndex('alps', [place('Serles', 47)]);
  rows.setRegionIndex('pyrenees', [place('Aneto', 42)]);
  const order = () => rows.items.map(({ name }) => name);
  rows.setRegion('pyrenees');
  expect(order()).toEqual(['Aneto', 'Serles']);
  rows.setRegion('alps');
  expect(order()).toEqual(['Serles', 'Aneto']);
});

test('a place and its row are known as the same wherever they lie', () => {
  const rows = createSearchRows();
  const spots = Array.from({ length: 400 }, (_, i) => place(`${i}`, 46 + i / 200, i / 20 - 2));
  rows.setRegionIndex('alps', spots);
  rows.setGraph('alps', {
    placeRows: spots.map(({ name, lat, lon }, i) => ({
      id: name,
      ...place(name, lat + (i % 3) * 0.0024, lon - (i % 5) * 0.0017),
    })),
  });
  expect(rows.items.map(({ gid }) => gid)).toEqual(spots.map(({ name }) => name));
});
