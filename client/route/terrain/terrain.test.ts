/*
 * Checks the lattices, the filling of grids and the wording of spacings on tiles made from a
 * slanted plane, whose true height is known everywhere. A box is planned around a place, its keys
 * say which tiles to make, and the sampled grid is compared with the plane point by point. The
 * places lie on borders of tiles, where a wrong offset would show.
 */
import { expect, test } from 'vitest';
import { fromLattice, keysUnder, planBox, qAt, type SearchBox } from './lattice.ts';
import { cellTile, quarterTile, slantedPlane } from './made-up-tiles.ts';
import { sampleGrid10, sampleGrid30 } from './sample-grid.ts';
import { nominalSpacing, sourceLabel } from './spacing-words.ts';

const METRES = 111_320;
/** Where four cells meet, and a place in the middle of a cell, where its quarters do. */
const PLACES = [
  [0.2, 42.4],
  [-0.1, 42.5],
  [0.25, 42.45],
] as const;
/**
 * The margin of 400 m is about 0.0036°, enough to reach over the borders on all sides.
 */
const around = (kind: 10 | 30, [lon, lat]: readonly [number, number]) =>
  planBox(kind, [[lon, lat]], 400, METRES, METRES)!;

function expectPlane({ kind, gx0, gn1, w, h }: SearchBox, H: Float32Array): void {
  let worst = 0;
  for (let i = 0; i < w * h; i++) {
    const lon = fromLattice(kind, gx0 + (i % w));
    const height = slantedPlane(lon, fromLattice(kind, gn1 - Math.floor(i / w)));
    worst = Math.max(worst, Math.abs(H[i]! - height));
  }
  // Tiles hold whole decimetres, so rounding alone may be 0.05 m off; the rest is room for 32-bit
  // floats.
  expect(worst).toBeLessThan(0.06);
}

test.each(PLACES)('around %d, %d both lattices read each point of the ground', (...place) => {
  const fineBox = around(10, place);
  const keys = keysUnder(fineBox);
  expect(keys.qs).toHaveLength(4);
  expect(keys.qs).toContain(qAt(...place).key);
  const cells = new Map(keys.cs.map((id) => [id, cellTile(id, slantedPlane)]));
  const quarters = new Map(keys.qs.map((key) => [key, quarterTile(key, slantedPlane)]));

  const fine = sampleGrid10(
    fineBox,
    (key) => quarters.get(key),
    () => null,
  );
  // No cell is given, so the quarters alone must answer for each point.
  expect(fine.fine).toBe(fineBox.w * fineBox.h);
  expectPlane(fineBox, fine.H);
  // A hole in one quarter is filled from its cell.
  const [holed = ''] = keys.qs;
  // Zero means no data, so points in this quarter fall back to the cell, and both spacings enter
  // the label.
  quarters.get(holed)!.fill(0);
  const spacings = [() => 5.15, () => 30.92] as const;
  const filled = sampleGrid10(
    fineBox,
    (key) => quarters.get(key),
    (id) => cells.get(id),
    ...spacings,
  );
  expect(filled.fine).toBeLessThan(fine.fine);
  expect(filled.src).toBe('5–30 m');
  expectPlane(fineBox, filled.H);

  const coarseBox = around(30, place);
  const coarse = sampleGrid30(
    coarseBox,
    (id) => cells.get(id),
    () => 30.92,
  );
  expect(coarse).toMatchObject({ any: true, src: '30 m' });
  expectPlane(coarseBox, coarse.H);
  // Without tiles no point is filled, so there is no spacing to name.
  expect(sampleGrid30(coarseBox, () => null)).toMatchObject({ any: false, src: null });
});

test('a box takes in whole steps, and is refused when too large', () => {
  // A point between lattice points needs the one on either side, both ways, even without a margin.
  const point = planBox(30, [[11.00001, 47.00001]], 0, METRES, METRES)!;
  expect([point.w, point.h]).toEqual([2, 2]);
  // The corners are 219.9999 arc-seconds apart, just short of 220 steps of the coarse lattice.
  const corners = [0, 2_199_999].map((steps) => [11 + steps / 36_000_000, 47] as const);
  expect(planBox(30, corners, 0, METRES, METRES)).not.toBeNull();
  // Half a degree is 1800 steps each way, over three million points.
  expect(
    planBox(
      30,
      [
        [11, 47],
        [11.5, 47.5],
      ],
      0,
      METRES,
      METRES,
    ),
  ).toBeNull();
});

test('a place half across a cell lies in its east and south quarter', () => {
  // Tiles begin half an arc-second west and south of the round degree, so their middle is shifted
  // as well.
  const half = (deg: number) => deg + 0.05 - 0.5 / 3600;
  expect(qAt(half(11.1) + 1e-9, half(46.9) - 1e-9).key).toBe('E0111_N0469_q3');
  expect(qAt(half(11.1) - 1e-9, half(46.9) + 1e-9).key).toBe('E0111_N0469_q0');
  // 0.6 arc-seconds west of 11.1° is just past that shifted edge, hence in the next cell.
  expect(qAt(11.1 - 0.6 / 3600, 46.9).key.slice(0, 5)).toBe('E0110');
  const place = qAt(-0.13, 42.47);
  const tile = quarterTile(place.key, slantedPlane);
  const nearest = tile[Math.round(place.fz) * 1081 + Math.round(place.fx)]! / 10;
  expect(nearest).toBeCloseTo(slantedPlane(-0.13, 42.47), 0);
});

test('spacings are told as they are published', () => {
  // 7.5 is as far from 5 as from 10, and the finer one wins because it comes first.
  expect([5.15, 10.31, 7.5, 123.69, 0].map(nominalSpacing)).toEqual([5, 10, 5, 120, null]);
  // Both round to 30, so one number is told and not a range.
  expect(sourceLabel([30.92, 30.9])).toBe('30 m');
  expect(sourceLabel([0])).toBeNull();
});
