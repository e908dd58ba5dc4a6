/*
 * Builds border rasters from small groups of cells in the Alps frame and compares single texels
 * and whole rectangles with distances reckoned from a cell's own width and depth.
 */
import { expect, test } from 'vitest';
import { halfAt } from '../../core/raster/half-float.ts';
import { cellRect, Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import { FARTHEST_M, forecastBorder, isFarInside } from './forecast-border.ts';

const frame = new Frame(REGIONS.alps.frame);

test('tells how far places lie from the border, around a corner too', () => {
  // An L: the cell in the north-east is missing.
  const border = forecastBorder(frame, ['E0110_N0469', 'E0111_N0469', 'E0110_N0470'])!;
  // Takes the texel that holds the point without blending, so the answer is the distance from that
  // texel's middle.
  const at = (x: number, z: number) => {
    const [left, top, width, depth] = border.rect;
    const column = Math.floor(((x - left) / width) * border.w);
    const row = Math.floor(((z - top) / depth) * border.h);
    return halfAt(border.halves, row * border.w + column);
  };
  // An eighth of a cell is the middle of its first texel; 4.1 eighths falls clear of the edge
  // between two texels.
  const [x, z, width, depth] = cellRect(frame, 'E0110_N0469');
  const [dx, dz] = [width / 8, depth / 8];
  // Texels are a quarter of a cell wide.
  expect(at(x + dx, z + 4.1 * dz)).toBeCloseTo(dx, -1);
  expect(at(x - dx, z + 4.1 * dz)).toBeCloseTo(-dx, -1);
  // Both neighbours are inside here, so the nearest outside is the missing cell's corner, one
  // eighth away each way.
  expect(at(x + 7 * dx, z + dz)).toBeCloseTo(Math.hypot(dx, dz), -1);
  expect(at(x + 9 * dx, z - dz)).toBeCloseTo(-dx, -1);
});

test('an index without cells has no border', () => {
  expect(forecastBorder(frame, [])).toBeNull();
});

test('tells which rectangles lie far inside', () => {
  const cells = [0, 1, 2, 3, 4].flatMap((i) => [0, 1, 2, 3, 4].map((j) => `E011${i}_N047${j}`));
  const border = forecastBorder(frame, cells)!;
  const [x, z, width, depth] = cellRect(frame, 'E0112_N0472');
  expect(isFarInside(border, [x, z, width, depth])).toBe(true);
  // One side comes as near to the border as the colours begin to fade there.
  const toBorder = 2 * width;
  expect(isFarInside(border, [x, z, width + toBorder - FARTHEST_M / 2, depth])).toBe(false);
  // Starts a cell west of the raster, so its columns are clamped to the outermost one, which is
  // outside.
  expect(isFarInside(border, [x - toBorder - 2 * width, z, width, depth])).toBe(false);
});
