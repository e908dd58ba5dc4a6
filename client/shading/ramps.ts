// One table for each colour scheme of the map, and all that is made from it: legends, button
// strips, readouts and shader text cannot differ. Pure.
import { type CoverId, isCover, isSnow, type SnowId } from '../core/map-layers.ts';
import { avySwatch } from './avy-classes.ts';
import {
  clamp01,
  cssGradient,
  glslRgb,
  hardStopBar,
  linearCss,
  type Ramp,
  type Rgba,
  rgb,
  rgbaCss,
  rgbCss,
  smooth,
} from './colour.ts';
import { slopeSwatch } from './slope.ts';

type StopRow = readonly [t: number, hex: string, alpha?: number];

/** Straight between its stops; each stop keeps its exact colour, which a blend would miss by a bit. */
function stops(rows: readonly StopRow[]): Ramp {
  const table = rows.map(([t, hex, alpha = 1]) => ({ t, colour: [...rgb(hex), alpha] as Rgba }));
  return (t) => {
    const next = table.findIndex((stop) => t <= stop.t);
    if (next < 0) return table[table.length - 1].colour;
    const above = table[next];
    if (next === 0 || t === above.t) return above.colour;
    const below = table[next - 1];
    return mix(below.colour, above.colour, (t - below.t) / (above.t - below.t));
  };
}

const mix = (a: Rgba, b: Rgba, share: number): Rgba => [
  a[0] + (b[0] - a[0]) * share,
  a[1] + (b[1] - a[1]) * share,
  a[2] + (b[2] - a[2]) * share,
  a[3] + (b[3] - a[3]) * share,
];

/** A depth at the threshold is drawn: as a half float it may lie half a millimetre below what it was made from. */
export const HALF_FLOAT_M = 0.0005;

/** The Zuvere scale: metres lost and gained. The shader's colour scale is bound over it. */
export const POWDER_MELT = 0.5;
export const POWDER_GAIN = 1.2;
/** The deepest loss that the ramp and the legend tell apart. */
export const POWDER_NEG_FLOOR_CM = -15;
/** The width that the losses take on the legend's bar: theirs on the scale, so that zero stays put. */
const POWDER_LEGEND_NEG_SHARE = 0.294;

const POWDER_TOP_CM = 120;
const POWDER_FLOOR = ['#4a1b6b', 0.9] as const;
/** A floor shallower than this leaves no room for a colour half way. */
const HALF_FLOOR_FROM_CM = -6;

const POWDER_LOSSES: readonly (readonly [cm: number, hex: string, alpha: number])[] = [
  [-0.5, '#f3e3b3', 0.3],
  [-1, '#f2c46d', 0.5],
  [-2, '#ee9a3a', 0.6],
  [-3, '#e0702a', 0.68],
  [-5, '#c9422c', 0.75],
  ...(POWDER_NEG_FLOOR_CM <= HALF_FLOOR_FROM_CM
    ? [[POWDER_NEG_FLOOR_CM / 2, '#8d2340', 0.82] as const]
    : []),
  [POWDER_NEG_FLOOR_CM, ...POWDER_FLOOR],
];

/** Place of a change on the powder ramp. */
export const powderT = (cm: number) => (cm / 100 + POWDER_MELT) / (POWDER_MELT + POWDER_GAIN);

function powderNegStops(): StopRow[] {
  const losses = POWDER_LOSSES.filter(([cm]) => cm >= POWDER_NEG_FLOOR_CM).reverse();
  return [
    [0, ...POWDER_FLOOR],
    ...losses.map(([cm, hex, alpha]): StopRow => [powderT(cm), hex, alpha]),
  ];
}

/** Place of a change on the legend's bar, where the losses are stretched to stay readable. */
export function powderBarX(cm: number): number {
  const zero = POWDER_LEGEND_NEG_SHARE;
  if (cm <= 0) return zero * clamp01(1 - cm / POWDER_NEG_FLOOR_CM);
  return zero + (1 - zero) * Math.min(1, cm / POWDER_TOP_CM);
}

export function powderBarCm(x: number): number {
  const zero = POWDER_LEGEND_NEG_SHARE;
  if (x <= zero) return POWDER_NEG_FLOOR_CM * (1 - clamp01(x / zero)) || 0;
  return POWDER_TOP_CM * clamp01((x - zero) / (1 - zero));
}

export function powderBarCss(n = 64): string {
  const places = Array.from({ length: n + 1 }, (_, i) => i / n);
  return linearCss(
    places.map((x) => {
      const colour = CMAPS.powder(powderT(powderBarCm(x)));
      return `${rgbaCss(colour)} ${(100 * x).toFixed(2)}%`;
    }),
  );
}

/** Polynomials in t, constant first: A. Mikhailov's approximation of the Turbo colour map. */
const TURBO = [
  [0.13572138, 4.6153926, -42.66032258, 132.13108234, -152.94239396, 59.28637943],
  [0.09140261, 2.19418839, 4.84296658, -14.18503333, 4.27729857, 2.82956604],
  [0.1066733, 12.64194608, -60.58204836, 110.36276771, -89.90310912, 27.34824973],
] as const;

export function turbo(t: number): Rgba {
  const x = clamp01(t);
  const [r, g, b] = TURBO.map((factors) =>
    clamp01(factors.reduceRight((sum, factor) => sum * x + factor, 0)),
  );
  return [r, g, b, 1];
}

/** Colours of the directions that a slope faces, every 45 degrees from north. */
export const ASPECT_WHEEL = [
  { label: 'N', hex: '#2d5fd1' },
  { label: 'NE', hex: '#20b4d4' },
  { label: 'E', hex: '#3cc15a' },
  { label: 'SE', hex: '#efc531' },
  { label: 'S', hex: '#f2742b' },
  { label: 'SW', hex: '#ee4a7a' },
  { label: 'W', hex: '#c24fc9' },
  { label: 'NW', hex: '#6a45c8' },
] as const;

const wheel = ASPECT_WHEEL.map(({ hex }): Rgba => [...rgb(hex), 1]);

/** Eased, so that each direction holds its own colour and the change happens between them. */
function aspectRGB(azimuthDeg: number): Rgba {
  const place = (((azimuthDeg % 360) + 360) % 360) / 45;
  const from = Math.floor(place) % 8;
  return mix(wheel[from], wheel[(from + 1) % 8], smooth(place - Math.floor(place)));
}

export const aspectSwatch = () => hardStopBar(ASPECT_WHEEL.map(({ hex }) => hex));
export const aspectCss = (azimuthDeg: number) => rgbCss(aspectRGB(azimuthDeg));

/** GLSL: `vec3 aspectColor(float az)`, az in degrees, any real number. */
export function aspectGlsl(): string {
  const colours = ASPECT_WHEEL.map(({ hex }) => `vec3(${glslRgb(hex)})`);
  return `const vec3 ASPECT_WHEEL[8] = vec3[8](${colours.join(', ')});
vec3 aspectColor(float az) {
  float p = mod(az, 360.0) / 45.0;
  int i = int(floor(p)) % 8;
  return mix(ASPECT_WHEEL[i], ASPECT_WHEEL[(i + 1) % 8], smoothstep(0.0, 1.0, fract(p)));
}`;
}

const resid = stops([
  [0, '#b91c1c'],
  [0.35, '#f59e6b', 0.95],
  [0.5, '#ffffff', 0.15],
  [0.65, '#7dd3fc', 0.95],
  [1, '#1d4ed8'],
]);

/** Ridges warm, hollows blue. */
const curv: Ramp = (t) => resid(1 - t);

const curvWhere =
  (isShown: (t: number) => boolean): Ramp =>
  (t) => {
    const [r, g, b, a] = curv(t);
    return [r, g, b, isShown(t) ? a : 0];
  };

/** What 0 and 1 stand for is said by each layer that binds a ramp. */
export const CMAPS = {
  /** Depth as a share of the shown scale's top. */
  snow: stops([
    [0, '#dbeafe', 0],
    [0.05, '#bfdbfe', 0.55],
    [0.22, '#60a5fa', 0.95],
    [0.45, '#4f46e5'],
    [0.72, '#a855f7'],
    [1, '#a855f7'],
  ]),
  /** Change of depth over -0.5 to +1.2 m; clear from zero to +1 cm. */
  powder: stops([
    ...powderNegStops(),
    [0.2941, '#ffffff', 0],
    [0.3, '#67e8f9', 0],
    [0.3059, '#67e8f9', 0.4],
    [0.3235, '#67e8f9', 0.55],
    [0.3529, '#93c5fd', 0.7],
    [0.3824, '#93c5fd', 0.78],
    [0.4118, '#1d4ed8', 0.85],
    [0.5294, '#6d28d9', 0.85],
    [0.6176, '#a21caf', 0.85],
    [0.7647, '#be185d', 0.9],
    [0.8824, '#ff4081'],
    [1, '#ff4081'],
  ]),
  /** How far the members of an ensemble disagree. */
  spread: stops([
    [0, '#16a34a', 0],
    [0.05, '#22c55e', 0.3],
    [0.3, '#84cc16', 0.4],
    [0.55, '#eab308', 0.45],
    [0.8, '#f97316', 0.5],
    [1, '#dc2626', 0.55],
  ]),
  /** Forecast error: 0.5 is none, 0 too shallow, 1 too deep by the full scale. */
  resid,
  turbo,
  aspect: (t) => aspectRGB(360 * t),
  gray: stops([
    [0, '#111111'],
    [1, '#f5f5f5'],
  ]),
  elev: stops([
    [0, '#1e3a2f'],
    [0.3, '#4d7c3a'],
    [0.55, '#b7a26b'],
    [0.8, '#8c7b6b'],
    [1, '#ffffff'],
  ]),
  mask: stops([
    [0, '#000000', 0],
    [1, '#22d3ee', 0.55],
  ]),
  /** Curvature: 0.5 is flat, above it convex. */
  curv,
  curvConvex: curvWhere((t) => t >= 0.5),
  curvConcave: curvWhere((t) => t <= 0.5),
} satisfies Record<SnowId, Ramp> & Record<string, Ramp>;

export interface LandcoverClass {
  readonly name: string;
  readonly hex: string;
}

/** ESA WorldCover classes by code; 0 is never drawn. */
export const LANDCOVER: Readonly<Record<number, LandcoverClass>> = {
  0: { name: 'unknown', hex: '#000000' },
  10: { name: 'tree cover', hex: '#006400' },
  20: { name: 'shrubland', hex: '#ffbb22' },
  30: { name: 'grassland', hex: '#ffff4c' },
  40: { name: 'cropland', hex: '#f096ff' },
  50: { name: 'built-up', hex: '#fa0000' },
  60: { name: 'bare / sparse', hex: '#b4b4b4' },
  70: { name: 'snow and ice', hex: '#f0f0f0' },
  80: { name: 'water', hex: '#0064c8' },
  90: { name: 'wetland', hex: '#0096a0' },
  95: { name: 'mangroves', hex: '#00cf75' },
  100: { name: 'moss and lichen', hex: '#fae6a0' },
};

/** What the legend shows: no mangroves in the mountains. */
export const LANDCOVER_CLASSES = [10, 20, 30, 40, 50, 60, 70, 80, 90, 100] as const;

export const landcoverSwatch = () =>
  hardStopBar(LANDCOVER_CLASSES.map((code) => LANDCOVER[code].hex));

/** GLSL: `vec4 landcoverColor(uint c)`; clear for a code without a class. */
export function landcoverGlsl(): string {
  const tests = Object.entries(LANDCOVER)
    .filter(([code]) => code !== '0')
    .map(([code, { hex }]) => `  if (c == ${code}u) return vec4(${glslRgb(hex)}, 1.0);`);
  return `vec4 landcoverColor(uint c) {
${tests.join('\n')}
  return vec4(0.0);
}`;
}

export const COVER_SWATCHES: Readonly<Record<CoverId, () => string>> = {
  slope: slopeSwatch,
  aspect: aspectSwatch,
  landcover: landcoverSwatch,
  avalanche: avySwatch,
};

/** The strip under a layer's button; null for a button without colours. */
export function layerSwatch(group: string, id: string): string | null {
  if (group === 'snow' && isSnow(id)) return cssGradient(CMAPS[id], 16);
  return group === 'terrain' && isCover(id) ? COVER_SWATCHES[id]() : null;
}
