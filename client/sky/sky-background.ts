// The sky of an hour: owns the values from which dome, falling snow and distant ground take its colours.
import { MathUtils } from 'three';
import { viennaInstant } from '../core/days/vienna-clock.ts';
import {
  type SkyBg,
  type SkyBodies,
  type SkyLevel,
  type SkyOptions,
  skyUniforms,
} from '../map/ports/sky.ts';
import { bodiesAt } from './bodies.ts';
import { paintSky } from './sky-palette.ts';
import { parseSky, type SkyFile, weatherAt } from './sky-weather.ts';

/** Octaves of noise; without any there are neither stars nor shapes of clouds. */
const LEVEL_OCT: Readonly<Record<SkyLevel, number>> = { full: 3, phone: 2, low: 0 };
/** Steps of the weight that nobody sees. */
const K_STEP = 0.001;
const PX_STEP = 1e-7;

/**
 * Uniforms and defines are changed in place, so whoever holds them sees the new values. setLevel,
 * setK, setPixel and update answer whether they wrote anything.
 */
export function createSkyBg(options: SkyOptions): SkyBg {
  const uniforms = skyUniforms(options);
  const defines = { SKY_OCT: LEVEL_OCT[options.level] };
  let file: SkyFile | null = null;
  let bodies: SkyBodies | null = null;
  let shown = '';

  return {
    uniforms,
    defines,
    get bodies() {
      return bodies;
    },

    setLevel(level) {
      const octaves = LEVEL_OCT[level];
      if (octaves === defines.SKY_OCT) return false;
      defines.SKY_OCT = octaves;
      return true;
    },

    set(read) {
      file = parseSky(read);
      // A new forecast can start at the same instant as the old one and give the same key, so the
      // key is emptied to make the next update paint.
      shown = '';
    },

    setK(k) {
      const { skyK } = uniforms;
      // The second condition lets small steps to or from zero through: 0.0008 to 0 lies within
      // K_STEP, yet counts.
      if (Math.abs(k - skyK.value) <= K_STEP && k > 0 === skyK.value > 0) return false;
      skyK.value = k;
      return true;
    },

    setPixel(fovDeg, heightPx) {
      const { skyPx } = uniforms;
      // Height of one pixel on a plane at distance 1: 46 degrees over 700 pixels give 0.849 / 700,
      // about 0.00121. The 1 keeps a height of 0 from dividing by zero.
      const px = (2 * Math.tan((fovDeg / 2) * MathUtils.DEG2RAD)) / Math.max(1, heightPx);
      if (Math.abs(px - skyPx.value) <= PX_STEP) return false;
      skyPx.value = px;
      return true;
    },

    update({ date, minutes, lat, lon }) {
      if (!date || !Number.isFinite(lat)) return false;
      // At one place, minute 60.2 rounds to 60 and is not painted again.
      const key = `${date} ${Math.round(minutes)} ${lat.toFixed(1)} ${lon.toFixed(1)} ${file?.t0ms}`;
      if (key === shown) return false;
      shown = key;
      const ms = viennaInstant(date, minutes);
      bodies = bodiesAt(ms, lat, lon);
      paintSky(uniforms, bodies, weatherAt(file, ms, lat, lon));
      return true;
    },
  };
}
