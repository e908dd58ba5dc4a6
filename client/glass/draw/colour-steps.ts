// A filter's colour functions in few steps, since every pixel of a panel takes them. Pure.
import { type ColourOp, type GlassFilter, OPS } from '../read/css-readers.ts';

/** What a step adds up: so much of the colour itself, of its grey, of its brown, and of white. */
export type ColourStep = readonly [own: number, grey: number, white: number, brown: number];

/** A colour is cut to what can be shown between the steps only. */
export const MOST_STEPS = 2;
export const NO_STEP: ColourStep = [1, 0, 0, 0];
/** The grey of a brown that was made of white. */
const GREY_OF_BROWN = 1.215;

function stepOf([code, amount]: ColourOp): ColourStep {
  const share = Math.min(1, Math.max(0, amount));
  if (code === OPS.saturate) return [amount, 1 - amount, 0, 0];
  if (code === OPS.brightness) return [amount, 0, 0, 0];
  if (code === OPS.contrast) return [amount, 0, 0.5 - 0.5 * amount, 0];
  if (code === OPS.grayscale) return [1 - share, share, 0, 0];
  if (code === OPS.sepia) return [1 - share, 0, 0, share];
  return [1 - 2 * share, 0, share, 0];
}

/** No colour leaves what can be shown. */
function staysIn([own, grey, white, brown]: ColourStep): boolean {
  const parts = [own, grey, 1.351 * brown];
  const least = parts.reduce((sum, part) => sum + Math.min(0, part), white);
  const most = parts.reduce((sum, part) => sum + Math.max(0, part), white);
  return least > -0.001 && most < 1.001;
}

const both = (a: ColourStep, b: ColourStep): ColourStep => [
  b[0] * a[0],
  b[0] * a[1] + b[1] * (a[0] + a[1] + GREY_OF_BROWN * a[3]),
  (b[0] + b[1] + b[3]) * a[2] + b[2],
  b[0] * a[3] + b[3] * (a[0] + a[1] + GREY_OF_BROWN * a[3]),
];

export function colourSteps({ ops }: GlassFilter): readonly ColourStep[] {
  const steps: ColourStep[] = [];
  for (const op of ops) {
    const step = stepOf(op);
    const last = steps.at(-1);
    if (last && (steps.length === MOST_STEPS || staysIn(last))) {
      steps[steps.length - 1] = both(last, step);
    } else steps.push(step);
  }
  return steps;
}
