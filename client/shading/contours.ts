// Contour lines: which interval is drawn at which zoom, where their numbers stand, and the shader
// text made from the same table. Pure.

/** Minor and index interval in metres, from near to far. */
const CONTOUR_LADDER: readonly (readonly [minor: number, index: number])[] = [
  [10, 50],
  [20, 100],
  [25, 100],
  [50, 250],
  [100, 500],
  [200, 1000],
  [250, 1000],
  [500, 2000],
  [1000, 4000],
  [2000, 4000],
];

/** The closest that minor lines come on 45 degree ground, CSS pixels. */
const CONTOUR_MIN_PX = 4;
/** Half a hand-over's width, as a share of the way to the next one (in powers of two). */
const CONTOUR_FADE = 0.42;
/** Numbers stand at least this often. */
const CONTOUR_LABEL_MAX_M = 1000;
/** Ink of a minor and of an index line. */
const CONTOUR_AMP_MINOR = 0.22;
const CONTOUR_AMP_INDEX = 0.3;
/** Crowded lines thin out over this share of an interval in one pixel. */
const CONTOUR_THIN = [0.2, 0.55] as const;

/**
 * Metres above its height at which a line is drawn, and numbered. Heights are whole decimetres, or centimetres, so level
 * water and valley floors never lie on a line as a whole.
 */
export const CONTOUR_LIFT_M = 0.045;
/** Metres of height across a pixel: what is less is rounding. */
const CONTOUR_LEAST_RISE_M = 0.001;

/** Metres of ground a CSS pixel at the view's centre, `d` metres away in a view `h` pixels high. */
export const contourMpp = (d: number, h: number, fovDeg: number) =>
  (2 * d * Math.tan((fovDeg * Math.PI) / 360)) / h;

/** Metres a pixel at which each rung hands over to the next. */
const contourEdges = () => CONTOUR_LADDER.slice(0, -1).map(([minor]) => minor / CONTOUR_MIN_PX);

export const contourRung = (mpp: number) => contourEdges().filter((edge) => mpp >= edge).length;

export function contourStep(mpp?: number): { minor: number; index: number; label: number } {
  const [minor, index] = CONTOUR_LADDER[contourRung(mpp ?? 0)];
  const cap = Math.max(1, Math.floor(CONTOUR_LABEL_MAX_M / minor)) * minor;
  return { minor, index, label: Math.min(index, cap) };
}

/** Rounded to a step of the square root of two, so that numbers hold still while the map pans. */
export const labelMppStep = (mpp: number) => 2 ** (Math.round(2 * Math.log2(mpp)) / 2);

/** Side in metres of one cell of the numbers' grid. */
export const labelCellM = (mppQ: number, sepPx: number) => sepPx * mppQ;

export interface LabelFrame {
  /** Along the contour, always eastward. */
  tx: number;
  tz: number;
  upX: number;
  upZ: number;
  uphillTop: boolean;
}

/** How a number lies on its line; `gx`, `gz` is the rise a metre east and south. */
export function labelFrame(gx: number, gz: number): LabelFrame | null {
  const steepness = Math.hypot(gx, gz);
  if (!(steepness > 1e-9 && Number.isFinite(steepness))) return null;
  const turn = gz > 0 ? -1 : 1;
  const tx = (-gz / steepness) * turn || 0;
  const tz = (gx / steepness) * turn || 0;
  return { tx, tz, upX: tz, upZ: -tx || 0, uphillTop: tz * gx - tx * gz > 0 };
}

/** Shortest form with a point, at most five decimals. */
function float(value: number): string {
  const text = String(Number(value.toFixed(5)));
  return text.includes('.') ? text : `${text}.0`;
}

function contourGlsl(): string {
  const edges = contourEdges();
  const gap = (a: number | undefined, b: number | undefined) =>
    a && b ? Math.log2(b / a) : Infinity;
  const fades = edges.map((edge, i) => {
    const half = CONTOUR_FADE * Math.min(gap(edges[i - 1], edge), gap(edge, edges[i + 1]));
    const window = [edge * 2 ** -half, edge * 2 ** half].map(float).join(', ');
    return `  float s${i} = smoothstep(${window}, mpp);`;
  });
  const weights = CONTOUR_LADDER.map((_, i) => {
    const factors = [
      ...(i > 0 ? [`s${i - 1}`] : []),
      ...(i < edges.length ? [`(1.0 - s${i})`] : []),
    ];
    return `  float w${i} = ${factors.join(' * ')};`;
  });
  const sum = (interval: number, column: 0 | 1) =>
    CONTOUR_LADDER.flatMap((rung, i) => (rung[column] === interval ? `w${i}` : [])).join(' + ') ||
    '0.0';
  const intervals = [...new Set(CONTOUR_LADDER.flat())].sort((a, b) => a - b);
  const levels = intervals.map(
    (interval) =>
      `contourInk(hz, wh, ${float(interval)}, ${sum(interval, 0)}, ${sum(interval, 1)})`,
  );
  return `float contourInk(float hz, float wh, float interval, float lw, float hw) {
  float amp = ${float(CONTOUR_AMP_MINOR)} * lw + ${float(CONTOUR_AMP_INDEX)} * hw;
  if (amp <= 0.002) return 0.0;
  float w = max(wh, ${float(CONTOUR_LEAST_RISE_M)}) / interval;
  float px = abs(fract((hz - ${float(CONTOUR_LIFT_M)}) / interval + 0.5) - 0.5) / w;
  float k = hw / (lw + hw + 0.0001);
  return amp * (1.0 - smoothstep(0.5 + 0.3 * k, 1.3 + 0.5 * k, px))
    * (1.0 - smoothstep(${CONTOUR_THIN.map(float).join(', ')}, w));
}
float contourLines(float hz, float wh, float mpp) {
${[...fades, ...weights].join('\n')}
  return ${levels.join('\n    + ')};
}`;
}

/**
 * GLSL: `float contourLines(float hz, float wh, float mpp)`: the ink of a pixel from its height, that
 * height's change across the pixel, and the metres a pixel of the view.
 */
export const CONTOUR_GLSL = contourGlsl();
