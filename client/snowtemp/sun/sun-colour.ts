// The colours of a sun grid, the same wherever a slope is drawn: from moonlight over dark, shade and a low sun
// to full sun. Cloud only takes colour away.
import { clamp } from '../../core/clamp.ts';
import type { SunGrid } from './sun-grid.ts';

export type Rgb = [number, number, number];

/** Between two samples at one step. */
export interface SunReading {
  /** Direct sun, 0 to 1. */
  readonly d: number;
  /** Cloud, 0 to 1; NaN where no forecast reaches. */
  readonly c: number;
  /** Of the sun, degrees. */
  readonly el: number;
  /** Moonlight, 0 to 1. */
  readonly m: number;
}

const NIGHT: Rgb = [9, 10, 16];
const SHADE: Rgb = [36, 38, 48];
const AMBER: Rgb = [206, 132, 58];
const SUN: Rgb = [253, 212, 77];
const MOONLIT: Rgb = [96, 140, 222];
/** Less is dark: a thin crescent, or a moon that has only just risen. */
export const MOON_SEEN = 0.05;
const TWILIGHT_DEG = 6;

const lerp = (a: number, b: number, share: number): number => a + (b - a) * share;

function mix(out: Rgb, from: Rgb, to: Rgb, share: number): void {
  for (let i = 0; i < 3; i++) out[i] = lerp(from[i]!, to[i]!, share);
}

/** How far a cloud takes the colour away, looked up: a picture asks a hundred thousand times. */
const GREY_STEPS = 1024;
const GREY = Float32Array.from(
  { length: GREY_STEPS + 1 },
  (_, i) => 0.85 * (i / GREY_STEPS) ** 0.8,
);

const night: Rgb = [0, 0, 0];

export function sunRGB(d: number, c: number, el: number, out: Rgb = [0, 0, 0], m = 0): Rgb {
  if (d <= 0.2) mix(out, SHADE, AMBER, 5 * d);
  else mix(out, AMBER, SUN, Math.min(1, (d - 0.2) / 0.5));
  if (el < 0) {
    mix(night, NIGHT, MOONLIT, clamp(m, 0, 1));
    mix(out, night, out, clamp((el + TWILIGHT_DEG) / TWILIGHT_DEG, 0, 1));
  }
  const grey = GREY[Math.round(GREY_STEPS * clamp(c, 0, 1))]!;
  if (grey > 0) {
    const light = 0.3 * out[0] + 0.59 * out[1] + 0.11 * out[2];
    out[0] = lerp(out[0], 0.92 * light + 4, grey);
    out[1] = lerp(out[1], 0.96 * light + 4, grey);
    out[2] = lerp(out[2], light + 8, grey);
  }
  return out;
}

export const css = (colour: Rgb): string => `rgb(${colour.map(Math.round).join()})`;

/** In the order in which the eye reads them. */
export const SUN_KEY: readonly (readonly [label: string, colour: string])[] = [
  ['direct sun', css(sunRGB(1, 0, 30))],
  ['low sun', css(sunRGB(0.2, 0, 30))],
  ['behind cloud', css(sunRGB(1, 0.85, 30))],
  ['shade', css(sunRGB(0, 0, 30))],
  ['dark', css(NIGHT)],
  ['moonlit', css(MOONLIT)],
];

/** What lies at each place of a drawing: sample `a` mixed toward `b`, or nothing where `a` is negative. */
export interface SunWeights {
  readonly a: Int32Array;
  readonly b: Int32Array;
  readonly t: Float32Array;
}

/** Null where nothing lies. */
export function sunAt(
  { n, direct, cloud, el, moon }: SunGrid,
  k: number,
  a: number,
  b: number,
  t: number,
): SunReading | null {
  if (a < 0) return null;
  const [from, to] = [k * n + a, k * n + b];
  const at = (values: Float32Array) => lerp(values[from]!, values[to]!, t);
  return { d: at(direct), c: at(cloud), el: at(el), m: moon.length ? at(moon) : 0 };
}

/** The last step also serves whoever comes later. */
export const stepOf = ({ stepMin, nT }: SunGrid, minutes: number): number =>
  clamp(Math.floor(minutes / stepMin), 0, nT - 1);

export interface SunPicture {
  readonly data: Uint8ClampedArray<ArrayBuffer>;
  readonly width: number;
  readonly height: number;
}

/** A step to the right and a place down; clear where no forecast reaches. */
export function sunImage(grid: SunGrid, { a, b, t }: SunWeights): SunPicture {
  const { n, direct, cloud, el, moon } = grid;
  const [width, height] = [grid.nT, a.length];
  const data = new Uint8ClampedArray(4 * width * height);
  const colour: Rgb = [0, 0, 0];
  for (let row = 0; row < height; row++) {
    const [from, to, share] = [a[row]!, b[row]!, t[row]!];
    if (from < 0) continue;
    for (let k = 0; k < width; k++) {
      // As in `sunAt`, without a record for each of a hundred thousand places.
      const [i, j] = [k * n + from, k * n + to];
      const cover = lerp(cloud[i]!, cloud[j]!, share);
      if (Number.isNaN(cover)) continue;
      const m = moon.length ? lerp(moon[i]!, moon[j]!, share) : 0;
      sunRGB(lerp(direct[i]!, direct[j]!, share), cover, lerp(el[i]!, el[j]!, share), colour, m);
      const at = 4 * (row * width + k);
      data[at] = colour[0];
      data[at + 1] = colour[1];
      data[at + 2] = colour[2];
      data[at + 3] = 255;
    }
  }
  return { data, width, height };
}

/** Empty texts where nothing is known. */
export function sunColours(grid: SunGrid, { a, b, t }: SunWeights, minutes: number): string[] {
  const k = stepOf(grid, minutes);
  const colour: Rgb = [0, 0, 0];
  return Array.from(a, (_, i) => {
    const seen = sunAt(grid, k, a[i]!, b[i]!, t[i]!);
    return seen && !Number.isNaN(seen.c)
      ? css(sunRGB(seen.d, seen.c, seen.el, colour, seen.m))
      : '';
  });
}
