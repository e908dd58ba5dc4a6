// Air between the eye and the ground: falling snow near a low camera, the hour's sky over a landscape, and
// the dome's plain colours over the map and around the globe.
import { Color, LinearSRGBColorSpace, MathUtils } from 'three';
import { HAZE } from '../../ground/shader/terrain-uniforms.ts';
import { savingsOff } from '../loop/perf-off.ts';
import type { MapContext } from '../map-context.ts';
import { createSkyClock } from './sky-clock.ts';

const { smoothstep, RAD2DEG } = MathUtils;

/** The sky's shader writes its colours as they are, so nothing may convert them. */
const display = (hex: number) => new Color().setHex(hex, LinearSRGBColorSpace);

export const SKY = {
  haze: display(HAZE),
  zenith: display(0x141c2a),
  mapHaze: display(0x1b2230),
  mapZenith: display(0x0b0e14),
  space: display(0x05070b),
} as const;

/** Falling snow: degrees of tilt and metres of distance over which it comes and goes. */
const SNOW_TILT = [38, 56] as const;
const SNOW_D = [14_000, 20_000] as const;
/** The picture that snow falls in is given back so long after the last flake. */
const RELEASE_MS = 5000;

export function createAtmosphere(ctx: MapContext): Pick<MapContext, 'atmosphere' | 'loadSky'> {
  const { env } = ctx;
  const { S, runtime } = env;
  const off = savingsOff(env.q);
  const { skyFrame, loadSky } = createSkyClock(ctx);
  let atmoKey: number | null = null;
  let wasSnowing = false;
  let cancelRelease: (() => void) | undefined;

  function snowStrength(d: number): number {
    const { snow } = ctx;
    if (!snow.wanted || snow.disabled || env.splash.active || env.lowPerf()) return 0;
    const tilt = ctx.polarAngle(d) * RAD2DEG;
    return smoothstep(tilt, ...SNOW_TILT) * (1 - smoothstep(d, ...SNOW_D));
  }

  /** True when it began or ended. */
  function snowFrame(d: number): boolean {
    const { snow } = ctx;
    snow.strength = snowStrength(d);
    if (snow.active === wasSnowing) return false;
    wasSnowing = snow.active;
    if (off.has('snowrt')) return true;
    cancelRelease?.();
    cancelRelease = wasSnowing
      ? undefined
      : runtime.after(RELEASE_MS, () => {
          if (!snow.active) snow.release();
        });
    return true;
  }

  /** True when the dome has other colours. */
  function colourDome(mapMix: number): boolean {
    // A whole number, so that a step at rest makes no object.
    const key = Math.round(1000 * mapMix) + 1001 * Math.round(1000 * S.gk);
    if (key === atmoKey) return false;
    atmoKey = key;
    const { haze, zenith } = ctx.skyBg.uniforms;
    haze.value.copy(SKY.haze).lerp(SKY.mapHaze, mapMix).lerp(SKY.space, S.gk);
    zenith.value.copy(SKY.zenith).lerp(SKY.mapZenith, mapMix).lerp(SKY.space, S.gk);
    return true;
  }

  return {
    loadSky,

    atmosphere() {
      const d = ctx.viewDistance();
      const mapMix = ctx.ovShowing(d) ? 1 : ctx.flatCur;
      const hasSnowChanged = snowFrame(d);
      const k = off.has('skybg') || !env.row() ? 0 : (1 - mapMix) * (1 - S.gk);
      const hasSkyChanged = skyFrame(k) && (ctx.sky.visible || ctx.snow.active || k > 0);
      return colourDome(mapMix) || hasSnowChanged || hasSkyChanged;
    },
  };
}
