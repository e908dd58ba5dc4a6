// The tone of the topographic map: elevation tints, relief contrast, borders and name ink. The terrain
// shader, the globe and the flat map's canvases read these numbers.
import { clamp01, glslFloat as float, type Rgb } from './colour.ts';

type TintStop = readonly [heightM: number, colour: Rgb];

export const SUMMER_TINT: readonly TintStop[] = [
  [800, [0.33, 0.4, 0.28]],
  [2230, [0.47, 0.42, 0.35]],
  [3400, [0.7, 0.7, 0.7]],
];

/** Forest below the tree line, open snow above it. */
export const WINTER_TINT: readonly TintStop[] = [
  [0, [0.411, 0.482, 0.411]],
  [1500, [0.49, 0.54, 0.49]],
  [2000, [0.7, 0.735, 0.78]],
  [2600, [0.718, 0.76, 0.804]],
  [3400, [0.785, 0.823, 0.862]],
];

export const WATER_SUMMER: Rgb = [0.25, 0.44, 0.69];
export const WATER_WINTER: Rgb = [0.44, 0.57, 0.7];

/** Height texels of this size need no gain; coarser ones lose contrast. */
const RELIEF_GAIN_REF_M = 120;
const RELIEF_GAIN_P = 0.19;
const RELIEF_GAIN_MAX = 1.5;
/** Texels that are nearly as fine gain nothing either. */
const RELIEF_GAIN_FROM_M = 130;

export function reliefGain(texelM: number): number {
  const sizeM = Math.max(RELIEF_GAIN_REF_M, texelM || 0);
  if (sizeM <= RELIEF_GAIN_FROM_M) return 1;
  return Math.min(RELIEF_GAIN_MAX, (sizeM / RELIEF_GAIN_REF_M) ** RELIEF_GAIN_P);
}

/** Toward the light that shades the relief, which never moves: x east, y up, z south. */
export const RELIEF_SUN = [-0.5, 0.6, 0.5] as const;
/** Light that falls from there, and from all around. */
export const SUN_SHARE = 0.9;
export const SKY_SHARE = 0.12;
/** How much of the relief's light and shade the map shows from far out. */
export const REGIONAL_SHADE = 0.52;

/** Light on a slope, 1 on level ground, by the metres that it rises a metre eastward and southward. */
export function slopeLight(east: number, south: number): number {
  const [x, y, z] = RELIEF_SUN;
  const length = Math.hypot(x, y, z);
  const facing = (y - east * x - south * z) / length / Math.hypot(east, 1, south);
  return (SUN_SHARE * Math.max(0, facing) + SKY_SHARE) / ((SUN_SHARE * y) / length + SKY_SHARE);
}

const vec3 = (colour: Rgb) => `vec3(${colour.map(float).join(', ')})`;

function tintGlsl(name: string, tint: readonly TintStop[]): string {
  const stops = [...tint].sort(([a], [b]) => a - b);
  const steps = stops.slice(1).map(([to, colour], i) => {
    const [from] = stops[i];
    return `  c = mix(c, ${vec3(colour)}, smoothstep(${float(from)}, ${float(to)}, h));`;
  });
  return `vec3 ${name}(float h) {
  vec3 c = ${vec3(stops[0][1])};
${steps.join('\n')}
  return c;
}`;
}

/** GLSL: `vec3 summerTint(float h)`, `vec3 winterTint(float h)` and both water colours. */
export const TINT_GLSL = [
  tintGlsl('summerTint', SUMMER_TINT),
  tintGlsl('winterTint', WINTER_TINT),
  `const vec3 WATER_SUMMER = ${vec3(WATER_SUMMER)};`,
  `const vec3 WATER_WINTER = ${vec3(WATER_WINTER)};`,
].join('\n');

/** GLSL: `float reliefGain(float stepM)`. */
export const RELIEF_GLSL = `float reliefGain(float stepM) {
  float t = max(${float(RELIEF_GAIN_REF_M)}, stepM);
  if (t <= ${float(RELIEF_GAIN_FROM_M)}) return 1.0;
  return min(${float(RELIEF_GAIN_MAX)}, pow(t / ${float(RELIEF_GAIN_REF_M)}, ${float(RELIEF_GAIN_P)}));
}`;

export interface LineStyle {
  /** CSS pixels, like the widths: dash, gap, dot, gap. */
  readonly dash: readonly number[];
  readonly width: number;
  readonly alpha: number;
  readonly rgb: string;
}

export interface BorderStyle extends LineStyle {
  readonly halo: number;
  readonly haloAlpha: number;
}

const BORDER_RGB = '150,160,176';

/** 0 where the map lies flat just now, 1 from far out. */
const farShare = (distM: number) => clamp01((distM - 26_000) / (320_000 - 26_000));

/** Country borders for a view distance in metres. */
export function borderStyle(distM = 60_000): BorderStyle {
  const k = farShare(distM);
  return {
    dash: [5.5 + 3 * k, 3.4, 1.3, 3.4],
    width: 1.05,
    alpha: 0.62 + 0.16 * k,
    halo: 2.4 + 0.8 * k,
    haloAlpha: 0.3 + 0.08 * k,
    rgb: BORDER_RGB,
  };
}

/** Borders of states and provinces. */
export const adminBorderStyle = (distM = 60_000): LineStyle => ({
  dash: [2.2, 2.4, 0.9, 2.4],
  width: 0.7,
  alpha: 0.42 - 0.18 * farShare(distM),
  rgb: BORDER_RGB,
});

/** Range and valley names on the flat map, light on summer's ground and dark on winter's. */
export const MAP2D_INK = {
  summer: {
    range: 'rgba(240,244,251,.94)',
    rangeHalo: 'rgba(15,23,42,.62)',
    fg: '#f0f4fb',
    halo: 'rgba(15,23,42,.8)',
  },
  winter: {
    range: 'rgba(24,33,45,.92)',
    rangeHalo: 'rgba(255,255,255,.78)',
    fg: '#18212d',
    halo: 'rgba(255,255,255,.9)',
  },
} as const;

/** Keys of winter pictures end so, which tells a season's pictures apart. */
export const isWinterPictureKey = (key: string) => key.endsWith('|w');
