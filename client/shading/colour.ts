// Colours of the data layers and their CSS forms. Channels are display (sRGB) values from 0 to 1,
// used as they are in shaders too; alpha is straight.

export type Rgb = readonly [r: number, g: number, b: number];
export type Rgba = readonly [r: number, g: number, b: number, a: number];
/** A function from 0 to 1 to a colour. */
export type Ramp = (t: number) => Rgba;

export function rgb(hex: string): Rgb {
  const value = Number.parseInt(hex.slice(1), 16);
  return [(value >> 16) / 255, ((value >> 8) & 255) / 255, (value & 255) / 255];
}

/** A channel as screens and lookup textures hold it: cut, not rounded. */
export const toByte = (channel: number) => Math.trunc(channel * 255);

export const clamp01 = (t: number) => Math.min(1, Math.max(0, t));

export const smooth = (t: number) => t * t * (3 - 2 * t);

const bytes = ([r, g, b]: Rgb | Rgba) => [r, g, b].map(toByte).join(',');

export const rgbCss = (colour: Rgb | Rgba) => `rgb(${bytes(colour)})`;
export const rgbaCss = (colour: Rgba) => `rgba(${bytes(colour)},${colour[3]})`;

export const linearCss = (stops: readonly string[]) => `linear-gradient(90deg, ${stops.join(',')})`;

/** One colour from `from` to `to`, shares of the bar's width. */
export const hardStop = (colour: string, from: number, to: number) =>
  `${colour} ${(100 * from).toFixed(2)}% ${(100 * to).toFixed(2)}%`;

/** Equal segments with hard borders. */
export const hardStopBar = (colours: readonly string[]) =>
  linearCss(
    colours.map((colour, i) => hardStop(colour, i / colours.length, (i + 1) / colours.length)),
  );

/** The ramp sampled at n + 1 points. */
export function cssGradient(ramp: Ramp, n = 24): string {
  const stops = Array.from({ length: n + 1 }, (_, i) => i / n);
  return linearCss(stops.map((t) => `${rgbaCss(ramp(t))} ${(100 * t).toFixed(1)}%`));
}

/** GLSL floats need their point. */
export const glslFloat = (value: number) =>
  Number.isInteger(value) ? value.toFixed(1) : String(value);

/** "r, g, b" for a GLSL constructor. */
export const glslRgb = (hex: string, places = 4) =>
  rgb(hex)
    .map((channel) => channel.toFixed(places))
    .join(', ');
