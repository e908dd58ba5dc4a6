/*
 * Checks that full shade darkens each legend colour, yet by less than half the brightness gap
 * between danger levels 4 and 5.
 */
import { expect, test } from 'vitest';
import { DANGER_COLORS } from '../bulletins/danger/danger-scale.ts';
import { AVY_CLASSES } from './avy-classes.ts';
import { type Rgb, rgb } from './colour.ts';
import { coverIn } from './covers.ts';
import { SLOPE_BANDS } from './slope.ts';

/** CIE L*. */
function brightness(colour: Rgb): number {
  const [r, g, b] = colour.map((channel) => ((channel + 0.055) / 1.055) ** 2.4);
  return 116 * Math.cbrt(0.2126 * r + 0.7152 * g + 0.0722 * b) - 16;
}

test('shade takes less than half of the brightness that tells danger level 4 from 5', () => {
  const [, , , , high, veryHigh] = DANGER_COLORS.map(rgb);
  // Under half the gap, a shaded level 4 stays brighter than an unshaded 5.
  const half = (brightness(high) - brightness(veryHigh)) / 2;
  const classes = [...AVY_CLASSES, ...SLOPE_BANDS].map(({ hex }) => hex);
  for (const hex of [...DANGER_COLORS, ...classes]) {
    if (!hex) continue;
    // Light 0 lies below the 0.3 where shade starts to lift, so this is the deepest.
    const taken = brightness(rgb(hex)) - brightness(coverIn(0, rgb(hex)));
    expect(taken, hex).toBeLessThan(half);
    expect(taken, hex).toBeGreaterThan(0);
  }
});
