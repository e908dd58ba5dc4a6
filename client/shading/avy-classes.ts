// The relative risk of a skier-triggered slab avalanche, its four classes, and the shader text made
// from the same tables. A published model: its risk ratios hold exactly at the knots, and between
// them the logarithm of the risk runs straight. Pure.
import { glslRgb, hardStopBar } from './colour.ts';

type Knots = readonly (readonly [x: number, logRisk: number])[];

const ln = Math.log;

/** By the steepness of the ground around, degrees; flat below the first and above the last knot. */
const SLOPE_KNOTS: Knots = [
  [20, 0],
  [25, ln(2.9)],
  [30, ln(2.9 * 3.3)],
  [35, ln(2.9 * 3.3 * 4.9)],
  [40, ln(2.9 * 3.3 * 4.9 * 3.2)],
  [45, ln(2.9 * 3.3 * 4.9 * 3.2 * 1.4)],
];

/** By metres above the bulletin's critical elevation. */
const DCE_KNOTS: Knots = [
  [-1000, -ln(5.3)],
  [-500, 0],
  [0, ln(5.3)],
  [500, ln(5.3 * 2.7)],
  [960, ln(5.3 * 2.7) + (ln(1.1) * 460) / 500],
];

/** Logarithm of the risk per danger level, and for all against no steep aspects being critical. */
const DL_COEF = ln(4.3);
const AOF_COEF = ln(3.4);

/** The point that fixes the intercept: at level 3 the "high" class begins at 33 degrees. */
const ANCHOR = { msa: 33, dl: 3, aof: 1, rr: 6.7 } as const;

/** Relative risks between very low, low, elevated and high. */
export const CLASS_LIMITS = [0.87, 2.5, 6.7] as const;

function piecewise(knots: Knots, x: number): number {
  const above = knots.findIndex(([knotX]) => x <= knotX);
  if (above < 0) return knots[knots.length - 1][1];
  if (above === 0) return knots[0][1];
  const [x0, y0] = knots[above - 1];
  const [x1, y1] = knots[above];
  return y0 + ((y1 - y0) * (x - x0)) / (x1 - x0);
}

const fSlope = (msa40: number) => piecewise(SLOPE_KNOTS, msa40);
const fDce = (dceM: number) => piecewise(DCE_KNOTS, dceM);
const fDl = (dl: number) => DL_COEF * (dl - 3);
const fAof = (aof: number) => AOF_COEF * aof;

const PLATEAU_M = 1e9;

export const C =
  ln(ANCHOR.rr) - fSlope(ANCHOR.msa) - fDce(PLATEAU_M) - fDl(ANCHOR.dl) - fAof(ANCHOR.aof);

/** Natural logarithm of the relative risk. */
export const lnRR = (msa40: number, dl: number, dceM: number, aof: number) =>
  C + fSlope(msa40) + fDl(dl) + fDce(dceM) + fAof(aof);

export interface AvyClass {
  readonly key: 'verylow' | 'low' | 'elevated' | 'high';
  readonly label: string;
  /** None where the ground shows through. */
  readonly hex: string | null;
  /** Relative risks; `from` belongs to the class. */
  readonly from: number;
  readonly to: number;
}

const [LOW, ELEVATED, HIGH] = CLASS_LIMITS;

export const AVY_CLASSES: readonly AvyClass[] = [
  { key: 'verylow', label: 'very low', hex: null, from: 0, to: LOW },
  { key: 'low', label: 'low', hex: '#33cc33', from: LOW, to: ELEVATED },
  { key: 'elevated', label: 'elevated', hex: '#ff9900', from: ELEVATED, to: HIGH },
  { key: 'high', label: 'high', hex: '#e63333', from: HIGH, to: Infinity },
];

/** Class number of a logarithmic risk; -1 where it is unknown. */
export function riskClass(logRisk: number): number {
  if (!Number.isFinite(logRisk)) return -1;
  const risk = Math.exp(logRisk);
  return CLASS_LIMITS.filter((limit) => risk >= limit).length;
}

/** Steepness in degrees at which the relative risk reaches `rr`; null when it does not up to 45. */
export function boundaryMsa(rr: number, dl: number, dceM = PLATEAU_M, aof = 1): number | null {
  const reaches = (msa40: number) => lnRR(msa40, dl, dceM, aof) >= ln(rr);
  let low = 0;
  let high = 45;
  if (!reaches(high)) return null;
  if (reaches(low)) return 0;
  for (let round = 0; round < 60; round++) {
    const middle = (low + high) / 2;
    if (reaches(middle)) high = middle;
    else low = middle;
  }
  return high;
}

const drawnClasses = () => AVY_CLASSES.flatMap(({ hex, to }) => (hex ? { hex, to } : []));

export const avySwatch = () => hardStopBar(drawnClasses().map(({ hex }) => hex));

function pwGlsl(name: string, knots: Knots): string {
  const segments = knots.slice(1).map(([x1, y1], i) => {
    const [x0, y0] = knots[i];
    const slope = ((y1 - y0) / (x1 - x0)).toExponential(8);
    return `  if (x <= ${x1.toFixed(6)}) return ${y0.toFixed(6)} + ${slope} * (x - (${x0.toFixed(6)}));`;
  });
  return `float ${name}(float x) {
  if (x <= ${knots[0][0].toFixed(6)}) return ${knots[0][1].toFixed(6)};
${segments.join('\n')}
  return ${knots[knots.length - 1][1].toFixed(6)};
}`;
}

/**
 * GLSL: `float avyLnRR(float msa, float dl, float dce, float aof)` and `vec4 avyColor(float l)`, the
 * colour of a logarithmic risk with straight alpha.
 */
export function avyRiskGlsl(): string {
  const fills = drawnClasses().map(({ hex, to }) => {
    const test = Number.isFinite(to) ? `if (l < ${ln(to).toFixed(6)}) ` : '';
    return `  ${test}return vec4(${glslRgb(hex, 6)}, 1.0);`;
  });
  return [
    pwGlsl('avyFSlope', SLOPE_KNOTS),
    pwGlsl('avyFDce', DCE_KNOTS),
    `float avyLnRR(float msa, float dl, float dce, float aof) {
  return ${C.toFixed(6)} + avyFSlope(msa) + ${DL_COEF.toFixed(6)} * (dl - 3.0) + avyFDce(dce) + ${AOF_COEF.toFixed(6)} * aof;
}`,
    `vec4 avyColor(float l) {
  if (l < ${ln(LOW).toFixed(6)}) return vec4(0.0);
${fills.join('\n')}
}`,
  ].join('\n');
}
