import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { isLoop, noteAt, type ScreenPoint } from './note-rules.ts';

/** Three quarters and more of a circle, in pixels; `gap` is left open. */
function round(size: number, gap: number): ScreenPoint[] {
  const open = 2 * Math.asin(Math.min(1, gap / size));
  return Array.from({ length: 40 }, (_, i) => {
    const angle = open / 2 + ((2 * Math.PI - open) * i) / 39;
    return [(size / 2) * Math.cos(angle), (size / 2) * Math.sin(angle)];
  });
}

test.each([
  [200, 30, true],
  [200, 80, false],
  [12, 1, false], // a dab
])('a circle of %d px that is open by %d px is an area: %s', (size, gap, isArea) => {
  expect(isLoop(round(size, gap))).toBe(isArea);
});

test('the line under the pointer is meant before the area around it, and the inner area before the outer', () => {
  const square = (half: number): LonLat[] => [
    [-half, -half],
    [half, -half],
    [half, half],
    [-half, half],
    [-half, -half],
  ];
  const drawn = [
    { id: 'outer', area: true, pts: square(1) },
    { id: 'inner', area: true, pts: square(0.5) },
    {
      id: 'line',
      area: false,
      pts: [
        [-0.3, 0.2],
        [0.3, 0.2],
      ] as LonLat[],
    },
  ];
  const toScreen = (lon: number, lat: number): ScreenPoint => [100 * lon, 100 * lat];
  const at = (lon: number, lat: number, px?: number) =>
    noteAt(drawn, [lon, lat], toScreen(lon, lat), toScreen, px);
  expect(at(0, 0)).toBe('inner');
  expect(at(0, 0.12)).toBe('line');
  expect(at(0, 0, 20.5)).toBe('line'); // a finger reaches farther
  expect(at(0.95, 0)).toBe('outer');
  expect(at(1.2, 0)).toBeNull();
});
