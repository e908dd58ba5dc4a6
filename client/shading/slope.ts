// The slope layer's colour bands, and over what stretch of ground a slope is measured. The shader,
// the readout, the legend and every line coloured by slope read these tables. Pure.
import { clamp01, glslFloat as float, glslRgb, hardStop, linearCss, smooth } from './colour.ts';

export interface SlopeBand {
  /** Degrees: `from` belongs to the band, `to` to the next. */
  readonly from: number;
  readonly to: number;
  /** None where the ground shows through. */
  readonly hex?: string;
  readonly label: string;
  /** Opacity on the map, 1 when not given. */
  readonly alpha?: number;
  /** A thin opaque rim where the ground steepens into the band. */
  readonly edge?: string;
  /** For lines and small swatches, where `hex` would not be seen. */
  readonly lineHex?: string;
}

export const SLOPE_BANDS: readonly SlopeBand[] = [
  { from: 0, to: 30, label: '<30°' },
  { from: 30, to: 35, hex: '#33cc33', label: '30–35' },
  { from: 35, to: 40, hex: '#e6e633', label: '35–40' },
  { from: 40, to: 45, hex: '#ff9900', label: '40–45' },
  { from: 45, to: 50, hex: '#e63333', label: '45–50' },
  { from: 50, to: 65, hex: '#9933cc', label: '50–65' },
  {
    from: 65,
    to: 90,
    hex: '#1a0040',
    alpha: 0.62,
    edge: '#b04dff',
    lineHex: '#b04dff',
    label: '65°+',
  },
];

/** Texels of height data on either side of a point, and the metres that bound them. */
const SLOPE_FOOT_TEXELS = 4;
const SLOPE_FOOT_FINE_M = 15;
const SLOPE_FOOT_M = 120;
const SLOPE_FOOT_K_MAX = 8;
/** The longer reach on close-up lidar ground, about the length of a turn. */
const SLOPE_SKI_REACH_M = 15.0;
/** A long baseline flattens; the gain gives the steepness back. */
const SLOPE_GAIN_REF_M = 20.0;
const SLOPE_GAIN_ALPHA = 0.15;
const SLOPE_GAIN_MAX = 1.34;
/** Degrees over which the gain sets in, so that plains stay plain. */
const SLOPE_GAIN_GATE_LO = 14.0;
const SLOPE_GAIN_GATE_HI = 22.0;
/** Profile curvature in metres over which the ski-reach slope gives way to the local one. */
export const SLOPE_BREAK_LO = 3.5;
export const SLOPE_BREAK_HI = 9.0;
/** A cliff of this slope and height keeps its own. */
export const SLOPE_CLIFF_DEG = 60.0;
export const SLOPE_CLIFF_RELIEF_M = 8.0;
/** Texels by which samples keep off the outermost lines of heights: on them, others beyond would be asked for. */
export const SLOPE_INSET = 0.001;
/** Half the rim's width in CSS pixels. */
const SLOPE_RIM_PX = 0.75;

/** Below this no gain was asked for, whatever the rounding. */
const NO_GAIN = 1.0001;
/** Surveys up to 5 m resolve single slopes; finer than 4 m means lidar. */
const DETAILED_M = 5;
const LIDAR_M = 4;
/** Share of its segment that a rim takes in the swatch. */
const SWATCH_RIM = 0.12;

export function slopeBandIndex(deg: number): number {
  if (!Number.isFinite(deg)) return -1;
  return Math.max(
    0,
    SLOPE_BANDS.findLastIndex((band) => deg >= band.from),
  );
}

/** A line's colour as a 24-bit number; `below` under 30 degrees and where the slope is unknown. */
export function slopeBandHex(index: number, below = 0xffffff): number {
  const band = SLOPE_BANDS[index];
  const hex = band?.lineHex ?? band?.hex;
  return hex ? Number.parseInt(hex.slice(1), 16) : below;
}

/** Position on the legend's bar, one unit a band. */
export function slopeBarPos(deg: number): number {
  if (!Number.isFinite(deg)) return Number.NaN;
  const index = SLOPE_BANDS.findIndex((band) => deg < band.to);
  if (index < 0) return SLOPE_BANDS.length;
  const { from, to } = SLOPE_BANDS[index];
  return index + Math.max(0, (deg - from) / (to - from));
}

export interface SlopeRun {
  /** Indexes of the first and last sample; neighbouring runs share one, so that no gap shows. */
  i0: number;
  i1: number;
  band: number;
}

/** Stretches of one band along a sampled line; unknown slopes join the stretch that they lie in. */
export function slopeRuns(slopes: ArrayLike<number>): SlopeRun[] {
  const last = slopes.length - 1;
  if (last < 0) return [];
  const runs: SlopeRun[] = [];
  let i0 = 0;
  let band = slopeBandIndex(slopes[0]);
  for (let i = 1; i <= last; i++) {
    const here = slopeBandIndex(slopes[i]);
    if (here === -1 || here === band) continue;
    if (band !== -1) {
      runs.push({ i0, i1: i, band });
      i0 = i;
    }
    band = here;
  }
  if (i0 < last || runs.length === 0) runs.push({ i0, i1: last, band: Math.max(0, band) });
  return runs;
}

export function slopeSwatch(): string {
  const share = 1 / SLOPE_BANDS.length;
  const stops = SLOPE_BANDS.flatMap(({ hex = 'rgba(255,255,255,.12)', edge }, i) => {
    const from = i * share;
    const to = from + share;
    if (!edge) return hardStop(hex, from, to);
    const rim = from + SWATCH_RIM * share;
    return [hardStop(edge, from, rim), hardStop(hex, rim, to)];
  });
  return linearCss(stops);
}

/** GLSL: `vec4 slopeColor(float d)`, d in degrees, straight alpha. */
export function slopeGlsl(): string {
  const drawn = SLOPE_BANDS.filter((band) => band.hex);
  const fills = drawn.map(({ hex = '', alpha = 1, to }, i) => {
    const test = i < drawn.length - 1 ? `if (d < ${float(to)}) ` : '';
    return `${test}c = vec4(${glslRgb(hex)}, ${alpha.toFixed(3)});`;
  });
  const rims = drawn
    .filter((band) => band.edge)
    .map(
      ({ edge = '', from }) => `  {
    float r = 1.0 - smoothstep(${float(SLOPE_RIM_PX / 2)}, ${float(SLOPE_RIM_PX)}, abs(d - ${float(from)}) / dpx);
    c = vec4(mix(c.rgb, vec3(${glslRgb(edge)}), r), mix(c.a, 1.0, r));
  }`,
    );
  // The derivative comes before any branch: inside one it is undefined.
  return `vec4 slopeColor(float d) {
  float dpx = max(fwidth(d), 0.0001);
  if (d < ${float(drawn[0].from)}) return vec4(0.0);
  vec4 c;
  ${fills.join('\n  else ')}
${rims.join('\n')}
  return c;
}`;
}

/** Texels on either side of a point for heights `resM` apart. */
export function slopeFootK(resM: number): number {
  if (!(resM > 0)) return Number.NaN;
  const reachM = Math.min(SLOPE_FOOT_M, Math.max(SLOPE_FOOT_FINE_M, SLOPE_FOOT_TEXELS * resM));
  return Math.min(SLOPE_FOOT_K_MAX, Math.max(1, Math.floor(reachM / resM + 0.5)));
}

export const slopeFootM = (resM: number) => slopeFootK(resM) * resM;

/** GLSL: `float slopeFootK()`; the including shader declares `texelM`, metres a height texel. */
export function slopeFootKGlsl(): string {
  return `float slopeFootK() {
  float r = max(texelM.x, texelM.y);
  float reach = min(${float(SLOPE_FOOT_M)}, max(${float(SLOPE_FOOT_FINE_M)}, ${float(SLOPE_FOOT_TEXELS)} * r));
  return clamp(floor(reach / r + 0.5), 1.0, ${float(SLOPE_FOOT_K_MAX)});
}`;
}

/**
 * Metres on either side over which a drawn node measures slopes. `dataResM` is the finest survey of
 * the place, not of the level drawn, so that neighbours of different levels agree.
 */
export function slopeReachM(dataResM: number, meshTexelM: number, srcTexelM: number): number {
  if (!(meshTexelM > 0)) return Number.NaN;
  return Math.max(surveyReachM(dataResM, meshTexelM), srcTexelM || 0);
}

function surveyReachM(dataResM: number, meshTexelM: number): number {
  if (dataResM <= DETAILED_M) {
    if (dataResM < LIDAR_M && meshTexelM < DETAILED_M) return 4 * Math.max(dataResM, meshTexelM);
    return Math.min(80, Math.max(20, 2.5 * meshTexelM));
  }
  return Math.min(SLOPE_FOOT_M, 4 * Math.max(dataResM || 0, meshTexelM));
}

/** The second, longer reach of close-up lidar ground; 0 where there is none. */
export function slopeSkiReachM(dataResM: number, meshTexelM: number, reachM: number): number {
  const isCloseLidar = dataResM < LIDAR_M && meshTexelM > 0 && meshTexelM < DETAILED_M;
  return isCloseLidar && reachM > 0 && reachM < SLOPE_SKI_REACH_M ? SLOPE_SKI_REACH_M : 0;
}

export function slopeGainM(_dataResM: number, reachM: number): number {
  if (!Number.isFinite(reachM) || reachM <= SLOPE_GAIN_REF_M) return 1;
  return Math.min(SLOPE_GAIN_MAX, (reachM / SLOPE_GAIN_REF_M) ** SLOPE_GAIN_ALPHA);
}

/** How a slope is measured: over what stretch of ground, and what gives its steepness back. */
export interface SlopeSpan {
  /** Metres on either side. */
  readonly reach: number;
  /** The longer one of close-up lidar ground, 0 for none. */
  readonly skiReach: number;
  readonly gain: number;
}

/** For heights `srcTexelM` apart; the other two as `slopeReachM` has them. */
export function slopeSpan(dataResM: number, meshTexelM: number, srcTexelM: number): SlopeSpan {
  const reach = slopeReachM(dataResM, meshTexelM, srcTexelM);
  const skiReach = slopeSkiReachM(dataResM, meshTexelM, reach);
  return { reach, skiReach, gain: slopeGainM(dataResM, reach) };
}

/** Samples beyond a tile's edge that slopes within it are measured from, for heights `texelM` apart. */
export function slopeMargin(surveyM: number, texelM: number): number {
  const { reach, skiReach } = slopeSpan(surveyM, texelM, texelM);
  return Math.floor(Math.max(reach, skiReach) / texelM) + 1;
}

export function applySlopeGain(deg: number, gain: number): number {
  if (!Number.isFinite(deg) || !(gain > NO_GAIN) || deg <= SLOPE_GAIN_GATE_LO) return deg;
  const gate = (deg - SLOPE_GAIN_GATE_LO) / (SLOPE_GAIN_GATE_HI - SLOPE_GAIN_GATE_LO);
  const eased = 1 + (gain - 1) * smooth(clamp01(gate));
  return (Math.atan(Math.tan((deg * Math.PI) / 180) * eased) * 180) / Math.PI;
}

/** GLSL twins of `slopeGainM`, by the reach alone, and `applySlopeGain`. */
export function slopeGainGlsl(): string {
  const low = float(SLOPE_GAIN_GATE_LO);
  return `float slopeGainM(float reachM) {
  return clamp(pow(reachM / ${float(SLOPE_GAIN_REF_M)}, ${float(SLOPE_GAIN_ALPHA)}), 1.0, ${float(SLOPE_GAIN_MAX)});
}
float applySlopeGain(float sd, float gain) {
  if (gain <= ${float(NO_GAIN)} || sd <= ${low}) return sd;
  float eased = 1.0 + (gain - 1.0) * smoothstep(${low}, ${float(SLOPE_GAIN_GATE_HI)}, sd);
  return degrees(atan(tan(radians(sd)) * eased));
}`;
}
