// What the page's computed styles say, as numbers.
import { expect, test, vi } from 'vitest';
import type { Box } from '../box.ts';
import { clipShape } from './clip-shape.ts';
import { lengthPx } from './css-length.ts';
import { parseColor, parseFilter, radius } from './css-readers.ts';
import { clipOf, shapeInCanvas } from './own-shape.ts';
import { shapeRects } from './shape-area.ts';

// A bracket left open still counts as closed at the end, and in `clamp` the lower bound wins over
// the upper: 20, not 10. A text that is not one plain length in known units gives NaN.
test.each([
  ['calc(100% - 280px)', 900, 620],
  ['calc(100% - 280px', 900, 620],
  ['min(10px, 5%)', 400, 10],
  ['clamp(20px, 5px, 10px)', 0, 20],
  ['calc((10px + 5%) * 2 / -1)', 100, -30],
  ['10em', 100, Number.NaN],
  ['10px 5px', 100, Number.NaN],
  ['calc(1px / 0)', 100, Number.NaN],
])('%s of %d px is %d px', (text, basis, px) => {
  expect(lengthPx(text, basis)).toBe(px);
});

const L =
  'polygon(0px 0px, 345.6px 0px, 345.6px calc(100% - 280px), 100% calc(100% - 280px), 100% 100%, 0px 100%)';

// The corners lie on the levels 0, 620 (900 - 280) and 900. Halfway down each band, at 310 and
// 760, the shape spans 0 to 345.6 and 0 to 1440.
test('an L covers its two arms, and nothing between them', () => {
  const shape = clipShape(L, 1440, 900);
  expect(shape && shapeRects(shape)).toEqual([
    [0, 0, 345.6, 620],
    [0, 620, 1440, 900],
  ]);
});

test.each<[string, Box | null]>([
  ['inset(10px)', [10, 10, 290, 190]],
  ['inset(10px 20px round 8px)', [20, 10, 280, 190]],
  ['inset(10% 0 5px)', [0, 20, 300, 195]],
  ['inset(12em)', null],
  ['inset(1px 2px 3px 4px 5px)', null],
  ['polygon(0 0, 100% 0)', null],
  ['circle(50%)', null],
  ['none', null],
])('%s leaves %j of a panel', (text, rect) => {
  expect(clipShape(text, 300, 200)).toEqual(rect && { rect, box: 'border-box' });
});

/**
 * A property not given reads as '', which `insets` takes for 0.
 */
const styled = (clipPath: string, rest: Record<string, string> = {}) => ({
  clipPath,
  getPropertyValue: (name: string) => rest[name] ?? '',
});

test('a clip path is measured in the box that it names', () => {
  const borders = Object.fromEntries(
    ['left', 'top', 'right', 'bottom'].map((side) => [`border-${side}-width`, '2px']),
  );
  // Inside the borders the box is 296 by 196, so 10% is 29.6 and 19.6; the 2 px then move the
  // result back into the border box.
  expect(clipOf(styled('inset(10%) padding-box', borders), 300, 200)).toEqual({
    rect: [2 + 29.6, 2 + 19.6, 298 - 29.6, 198 - 19.6],
  });
});

test('a clip path that cannot be read leaves the whole panel, and is told once', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // All 13 lie inside the box and no neighbours coincide, so neither clipping nor deduping brings
  // them down to the limit of 12.
  const corners = Array.from({ length: 13 }, (_, at) => [at, at % 2] as const);
  // The count is read last, after the three calls: one warning for the circle's text, one for the
  // points. What was told is kept for the whole module, so an earlier test with the same text
  // would lower it.
  expect([
    clipOf(styled('circle(40%)'), 300, 200),
    clipOf(styled('circle(40%)'), 300, 200),
    shapeInCanvas({ pts: corners, evenodd: false }, [0, 0, 300, 200], 1),
    warn.mock.calls.length,
  ]).toEqual([null, null, null, 2]);
  warn.mockRestore();
});

test('a shape follows its panel, and ends where that does', () => {
  const triangle = {
    pts: [
      [0, 0],
      [100, 0],
      [0, 100],
    ],
    evenodd: true,
  } as const;
  // Scaled and moved, the corners are (50, 60), (250, 60) and (50, 260). The right edge at 150
  // cuts the slope at y 160, which makes four.
  expect(shapeInCanvas(triangle, [50, 60, 150, 260], 2)).toEqual({
    pts: [
      [50, 60],
      [150, 60],
      [150, 160],
      [50, 260],
    ],
    evenodd: true,
  });
});

// Blurs add up by their squares: 9 + 16 gives 5. Empty brackets count as 1, and of five functions
// the first is dropped.
test.each([
  [
    'blur(24px) saturate(130%) brightness(0.6) contrast(0.45)',
    {
      sigma: 24,
      ops: [
        [1, 1.3],
        [2, 0.6],
        [3, 0.45],
      ],
    },
  ],
  ['blur(3px) blur(4px)', { sigma: 5, ops: [] }],
  ['drop-shadow(0px 0px 2px rgb(1, 2, 3)) saturate()', { sigma: 0, ops: [[1, 1]] }],
  [
    'sepia(1) invert(1) saturate(1) contrast(1) grayscale(1)',
    {
      sigma: 0,
      ops: [
        [6, 1],
        [1, 1],
        [3, 1],
        [4, 1],
      ],
    },
  ],
  ['none', null],
])('the filter %s', (text, filter) => {
  expect(parseFilter(text)).toEqual(filter);
});

test.each([
  ['rgba(51, 102, 153, 0.42)', [0.2, 0.4, 0.6, 0.42]],
  ['rgb(51 102 153 / 0.42)', [0.2, 0.4, 0.6, 0.42]],
  ['rgb(255, 255, 255)', [1, 1, 1, 1]],
  ['oklch(0.5 0.1 200)', [0, 0, 0, 0]],
])('the colour %s', (text, colour) => {
  expect(parseColor(text)).toEqual(colour);
});

test('a corner is round, in pixels or by the shorter side', () => {
  // Half of the shorter side, 40, is 20; of two radii the first counts.
  expect([radius('50%', 200, 40), radius('12px 8px', 200, 40), radius('', 9, 9)]).toEqual([
    20, 12, 0,
  ]);
});
