// The sky's colours and strengths, from where the sun stands, the moon and the clouds. Pure. Colours are
// display values, written to the screen as they are.
import { Color, ColorManagement } from 'three';
import { smoothstep } from '../geo/smoothstep.ts';
import type { SkyBodies, SkyUniforms } from '../map/ports/sky.ts';
import type { Rgb } from '../shading/colour.ts';
import { towards } from './bodies.ts';
import type { SkyWeather } from './sky-weather.ts';

/** By the sun's elevation in degrees, rising. */
type Keyed = readonly (readonly [elDeg: number, rgb: Rgb])[];

/** From night over the blue hour and sunset to the golden hour and full day. */
const TOP: Keyed = [
  [-16, [0.01, 0.014, 0.032]],
  [-9, [0.035, 0.06, 0.15]],
  [-4, [0.1, 0.17, 0.36]],
  [0, [0.2, 0.32, 0.56]],
  [5, [0.24, 0.4, 0.68]],
  [14, [0.19, 0.41, 0.77]],
  [35, [0.15, 0.39, 0.8]],
];
/** Just above the horizon toward the sun, and away from it. */
const LOW: Keyed = [
  [-16, [0.03, 0.038, 0.07]],
  [-9, [0.13, 0.12, 0.19]],
  [-4, [0.48, 0.36, 0.36]],
  [0, [0.88, 0.6, 0.42]],
  [5, [0.92, 0.75, 0.58]],
  [14, [0.63, 0.75, 0.88]],
  [35, [0.58, 0.74, 0.92]],
];
const LOW_AWAY: Keyed = [
  [-16, [0.03, 0.038, 0.07]],
  [-9, [0.065, 0.085, 0.18]],
  [-4, [0.24, 0.25, 0.42]],
  [0, [0.56, 0.5, 0.64]],
  [5, [0.62, 0.66, 0.78]],
  [14, [0.63, 0.75, 0.88]],
  [35, [0.58, 0.74, 0.92]],
];
const SUN: Keyed = [
  [-10, [0.6, 0.3, 0.2]],
  [-4, [0.95, 0.5, 0.24]],
  [0, [1, 0.56, 0.26]],
  [5, [1, 0.74, 0.44]],
  [16, [1, 0.95, 0.86]],
];

const display = (...[r, g, b]: Rgb) =>
  new Color().setRGB(r, g, b, ColorManagement.workingColorSpace);

const GREY = { night: display(0.025, 0.028, 0.034), day: display(0.62, 0.65, 0.69) };
const LIT = {
  night: display(0.05, 0.055, 0.065),
  day: display(0.92, 0.93, 0.95),
  gold: display(1, 0.64, 0.52),
};
/** Under a full moon high up: a deep blue, and silver clouds. */
const MOONLIT = {
  top: display(0.045, 0.08, 0.18),
  low: display(0.1, 0.13, 0.22),
  grey: display(0.1, 0.11, 0.13),
  lit: display(0.24, 0.26, 0.31),
};

function keyed(table: Keyed, el: number, out: Color): Color {
  const next = table.findIndex(([at]) => at >= el);
  const [to, rgb] = table.at(next) ?? table[0];
  const [from, before] = table[Math.max(0, next - 1)];
  const k = next > 0 ? (el - from) / (to - from) : 1;
  const [r, g, b] = rgb.map((channel, i) => before[i] + (channel - before[i]) * k);
  return out.setRGB(r, g, b, ColorManagement.workingColorSpace);
}

const CLEAR: SkyWeather = { cover: 0, thin: 0, wet: 0 };

/** Without weather the sky is clear. */
export function paintSky(u: SkyUniforms, { sun, moon }: SkyBodies, weather: SkyWeather | null) {
  const { cover, thin, wet } = weather ?? CLEAR;
  const { el } = sun;
  const day = smoothstep(el, -10, 8);
  const gold = smoothstep(el, -6, 0) * (1 - smoothstep(el, 2, 14));
  // Only once the sun's own light has gone.
  const moonlight = moon.fraction * smoothstep(moon.el, -1, 10) * (1 - smoothstep(el, -13, -6));

  keyed(SUN, el, u.skySunC.value);
  keyed(TOP, el, u.skyTop.value).lerp(MOONLIT.top, 0.85 * moonlight);
  keyed(LOW, el, u.skyLow.value).lerp(MOONLIT.low, 0.85 * moonlight);
  keyed(LOW_AWAY, el, u.skyLowA.value).lerp(MOONLIT.low, 0.85 * moonlight);
  u.skyGrey.value
    .lerpColors(GREY.night, GREY.day, day)
    .multiplyScalar(1 - 0.2 * wet)
    .lerp(MOONLIT.grey, 0.8 * moonlight);
  u.skyLit.value
    .lerpColors(LIT.night, LIT.day, day)
    .lerp(LIT.gold, 0.45 * gold * (1 - cover))
    .lerp(u.skyTop.value, 0.6 * (1 - day))
    .multiplyScalar(1 - 0.35 * wet)
    .lerp(MOONLIT.lit, 0.8 * moonlight);
  // Undersides have their light from the sky, also when a low sun warms the tops.
  u.skyDark.value
    .copy(u.skyLit.value)
    .multiplyScalar(0.62 - 0.12 * wet + 0.25 * cover ** 2)
    .lerp(u.skyTop.value, 0.4 * gold);

  towards(sun, u.skySun.value);
  towards(moon, u.skyMoon.value);
  // By day the moon's disc stays, pale but there to be found.
  u.skyMoonK.value = smoothstep(moon.el, -0.8, 0.5) * (1 - 0.45 * smoothstep(el, -4, 6));
  u.skyMoonF.value = moon.fraction;
  u.skyGlow.value =
    smoothstep(el, -12, -2) * (1 - 0.85 * smoothstep(el, 3, 15)) * (1 - 0.8 * cover);
  u.skyDisc.value = smoothstep(el, -1, 0.5);
  u.skyStars.value = smoothstep(el, -6, -13) * (1 - cover ** 2) * (1 - 0.3 * moonlight);
  // A high full moon leaves only the brightest stars, and those come first in the evening.
  const faintest = 0.7 * moonlight + 0.6 * (1 - smoothstep(el, -9, -15));
  u.skyStarLim.value = Math.min(0.9, faintest);
  u.skyCover.value = cover;
  u.skyThin.value = thin;
}
