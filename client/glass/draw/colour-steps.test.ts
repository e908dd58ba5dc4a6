// The steps, taken as the shader takes them, against the functions one by one.
import { expect, test } from 'vitest';
import { parseFilter } from '../read/css-readers.ts';
import { colourSteps } from './colour-steps.ts';

/**
 * Both sides of the comparison are cut with this, but at different moments: the steps after each
 * step, the functions after each function.
 */
const shown = (c: number[]) => c.map((value) => Math.min(1, Math.max(0, value)));
const dot = (c: number[], by: number[]) => c.reduce((sum, value, at) => sum + value * by[at], 0);
const grey = (c: number[]) => dot(c, [0.213, 0.715, 0.072]);
/**
 * The weights add up to 1.351, so white gives about 1.35, 1.20 and 0.93 before any cut.
 */
const brown = (c: number[]) => [1, 0.89, 0.692].map((part) => part * dot(c, [0.393, 0.769, 0.189]));

const FUNCTIONS: Record<string, (c: number[], amount: number) => number[]> = {
  saturate: (c, amount) => c.map((value) => grey(c) + amount * (value - grey(c))),
  brightness: (c, amount) => c.map((value) => amount * value),
  contrast: (c, amount) => c.map((value) => amount * (value - 0.5) + 0.5),
  grayscale: (c, amount) => c.map((value) => value + amount * (grey(c) - value)),
  // The brown is cut before it is mixed in. At amount 1 the result is that cut brown itself, the
  // same as a step that cuts only its sum.
  sepia: (c, amount) => c.map((value, at) => value + amount * (shown(brown(c))[at] - value)),
  invert: (c, amount) => c.map((value) => value + amount * (1 - 2 * value)),
};

test.each([
  'saturate(1.4) brightness(0.6) contrast(0.85)',
  'brightness(1.5) contrast(0.8)',
  'contrast(0.5) invert(0.3) saturate(2)',
  'sepia(1) brightness(0.7)',
  'invert(1) grayscale(0.4) brightness(0.9) contrast(1.3)',
])('%s', (text) => {
  const steps = colourSteps(parseFilter(text) ?? { sigma: 0, ops: [] });
  // Nine colours: three reds by three blues, with green held at 0.4.
  for (const colour of [0.1, 0.5, 0.95].flatMap((r) => [0.05, 0.6, 1].map((b) => [r, 0.4, b]))) {
    let [folded, wanted] = [colour, colour];
    for (const [own, g, white, b] of steps) {
      // Both are read before the step changes the colour, as `stepped` does in the shader.
      const [inGrey, inBrown] = [grey(folded), brown(folded)];
      folded = shown(folded.map((value, at) => own * value + g * inGrey + white + b * inBrown[at]));
    }
    for (const [, name, amount] of text.matchAll(/(\w+)\(([\d.]+)\)/g)) {
      wanted = shown(FUNCTIONS[name](wanted, Number(amount)));
    }
    // Two digits let a channel differ by less than 0.005, which leaves room for the rounded
    // constants of the folding.
    for (const [at, value] of folded.entries()) expect(value).toBeCloseTo(wanted[at], 2);
  }
});
