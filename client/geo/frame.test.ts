/*
 * Ties the metre frame and the tenth-degree cell lattice to known numbers, including the half
 * arc-second shift of the borders that ids, keys and raster edges must agree on.
 */
import { expect, test } from 'vitest';
import { cellEdges, cellKey, cellOf, cellSW, Frame } from './frame.ts';

test('a frame goes to metres and back', () => {
  const alps = new Frame({ lon0: 4, lat0: 49, latRef: 46.5 });
  expect(alps.kx).toBeCloseTo(76627.631, 3);
  expect(alps.toWorld(4, 50)).toEqual([0, -111320]);
  const [lon, lat] = alps.toGeo(...alps.toWorld(11.1195, 46.9963));
  expect(lon).toBeCloseTo(11.1195, 12);
  expect(lat).toBeCloseTo(46.9963, 12);
});

// The key packs the signed column above 16 bits of row: for W0028_N0430 that is −28 × 65,536 + 430
// = −1,834,578.
test.each([
  [11.1, 46.9, 'E0111_N0469', 7274965],
  [11.09989, 46.9, 'E0111_N0469', 7274965], // 0.4 arc-seconds west of the line: still inside
  [11.0998611, 46.9, 'E0110_N0469', 7209429],
  [-2.8, 43, 'W0028_N0430', -1834578],
  [-0.0001, 42.75, 'E0000_N0427', 427],
  [-0.0002, 42.75, 'W0001_N0427', -65109],
])('%d, %d lies in %s', (lon, lat, id, key) => {
  expect(cellOf(lon, lat)).toBe(id);
  expect(cellKey(id)).toBe(key);
});

test('raster edges enclose exactly the points of the cell', () => {
  expect(cellSW('W0028_N0430')).toEqual([-2.8, 43]);
  const { w, e, s, n } = cellEdges('E0111_N0469');
  expect(e - w).toBeCloseTo(0.1, 12);
  expect(n - s).toBeCloseTo(0.1, 12);
  // A nudge of 1e-9 degrees keeps rounding from deciding on which side of a border the corner
  // falls.
  expect(cellOf(w + 1e-9, s + 1e-9)).toBe('E0111_N0469');
  expect(cellOf(e + 1e-9, n + 1e-9)).toBe('E0112_N0470');
});
