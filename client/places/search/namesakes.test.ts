import { expect, test } from 'vitest';
import { townsOfNamesakes } from './namesakes.ts';

const place = (name: string, kind: string, lat: number) => ({ name, kind, lat, lon: 7 });

test('listed places that share name and kind are told apart by a town near each', () => {
  const west = place('Rifugio Quintino Sella', 'hut', 44.7);
  const north = place('Rifugio Quintino Sella', 'hut', 45.9);
  const far = place('Rifugio Quintino Sella', 'hut', 43);
  const peak = place('Rifugio Quintino Sella', 'peak', 44.7);
  const village = place('Crissolo', 'village', 44.71);
  const namesake = place('Crissolo', 'village', 45.99);
  const places = [
    place('Lago Chiaretto', 'lake', 44.7),
    village,
    place('Ostana', 'village', 44.75),
    namesake,
    place('Gressoney', 'town', 45.95),
  ];
  const towns = (...listed: (typeof west)[]) => [...townsOfNamesakes(listed, places).values()];
  expect(towns(west, peak, north)).toEqual(['Crissolo', 'Gressoney']);
  expect(towns(village, namesake)).toEqual(['Ostana', 'Gressoney']);
  expect(towns(west, far)).toEqual(['Crissolo', '']);
  expect(towns(west, peak, village)).toEqual([]);
});
