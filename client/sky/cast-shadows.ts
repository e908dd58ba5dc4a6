// The hour that the map shows, and the light of sun or moon at that hour: night, golden hour, and the shadows
// that mountains cast on each other. Nothing of it exists until it is switched on.
import { innsbruckMinutes, innsbruckToday } from '../core/days/dates.ts';
import { viennaInstant } from '../core/days/vienna-clock.ts';
import { loadModule } from '../core/load-module.ts';
import { smoothstep } from '../geo/smoothstep.ts';
import { EMPTY_RGBA } from '../ground/placeholders.ts';
import type { CastShadows, CastShadowsOptions } from '../map/ports/cast-shadows.ts';
import type { SkyBodies } from '../map/ports/sky.ts';
import { CAST_SHADOW_DEFAULTS } from '../shading/cast-shadow.ts';
import { bodiesAt, towards } from './bodies.ts';
import type { ShadowRaster } from './shadow-raster.ts';

type View = Parameters<CastShadows['update']>[0];

const DAY_MIN = 1440;
/**
 * Of a day ahead: people plan in the evening, and nobody sets out then. By ten the winter sun has reached the first
 * slopes, and the danger is still the morning's, with which a day ahead begins.
 */
const AHEAD_MIN = 10 * 60;
/** Steps of a strength that nobody sees. */
const STEP = 1e-4;
const [FADE_FROM, FADE_TO] = CAST_SHADOW_DEFAULTS.csFadeEl;

/** What light there is, each from 0 to 1. Pure. */
export function lightOf({ sun, moon }: SkyBodies) {
  const night = 1 - smoothstep(sun.el, -6, -0.5);
  const sunK = smoothstep(sun.el, FADE_FROM, FADE_TO);
  const moonK = night * smoothstep(moon.el, FADE_FROM, FADE_TO) * moon.fraction;
  return {
    night,
    moonlight: moon.fraction * smoothstep(moon.el, -1, 8),
    gold: smoothstep(sun.el, -1.5, 0.5) * (1 - smoothstep(sun.el, 3, 6)),
    /** The moon's shadows begin where the sun's have ended. */
    caster: sunK > 0 || moonK <= 0 ? ('sun' as const) : ('moon' as const),
    strength: sunK > 0 ? sunK : moonK,
  };
}

const NO_LIGHT = { night: 0, moonlight: 0, gold: 0, strength: 0 };

export function createCastShadows(options: CastShadowsOptions): CastShadows {
  const { clock, poke } = options;
  const listeners = new Set<() => void>();
  let on = false;
  let override = options.time ?? null;
  let bodies: SkyBodies | null = null;
  /** The day, its minute and the place that the bodies are for. */
  let lastSeen: readonly unknown[] = [];
  let instantMs = 0;
  let caster: 'sun' | 'moon' = 'sun';
  let raster: ShadowRaster | null = null;
  let isLoading = false;

  function minutes(): number {
    if (override !== null) return override;
    const [date, nowMs] = [options.date(), clock.nowMs()];
    const isAhead = date !== null && date > innsbruckToday(nowMs);
    return isAhead ? AHEAD_MIN : innsbruckMinutes(nowMs);
  }

  function tell(): void {
    poke();
    for (const changed of [...listeners]) changed();
  }

  function place({ frame, target }: View): void {
    const date = options.date();
    if (!date) {
      bodies = null;
      lastSeen = [];
      return;
    }
    const [lon, lat] = frame.toGeo(target.x, target.z);
    const seen = [date, Math.floor(minutes()), Math.round(100 * lat), Math.round(100 * lon)];
    if (seen.every((part, i) => part === lastSeen[i])) return;
    lastSeen = seen;
    instantMs = viennaInstant(date, minutes());
    bodies = bodiesAt(instantMs, lat, lon);
  }

  function loadRaster(): void {
    if (isLoading) return;
    isLoading = true;
    loadModule(() => import('./shadow-raster.ts')).then(
      (module) => {
        if (!on || raster) return;
        raster = new module.ShadowRaster(options);
        poke();
      },
      // Switched off and on, they try again.
      (error: unknown) => console.warn('cast shadows:', error),
    );
  }

  return {
    get on() {
      return on;
    },
    get override() {
      return override;
    },
    get bodies() {
      return bodies;
    },
    get light() {
      return caster;
    },
    minutes,

    setOn(wanted) {
      if (wanted === on) return;
      on = wanted;
      if (!on) {
        override = null;
        raster?.dispose();
        raster = null;
        isLoading = false;
      }
      tell();
    },

    setTime(wanted) {
      override = wanted === null ? null : ((Math.round(wanted) % DAY_MIN) + DAY_MIN) % DAY_MIN;
      tell();
    },

    listen(changed) {
      listeners.add(changed);
      return () => void listeners.delete(changed);
    },

    update(view) {
      const { shared } = view;
      place(view);
      const light = on && bodies ? lightOf(bodies) : null;
      const { night, moonlight, gold, strength } = light ?? NO_LIGHT;
      let hasChanged = false;
      for (const [name, value] of [
        ['csNight', night],
        ['csMoon', moonlight],
        ['csGold', gold],
      ] as const) {
        const uniform = shared[name];
        if (Math.abs(uniform.value - value) <= STEP && (value > 0 || uniform.value === 0)) continue;
        uniform.value = value;
        hasChanged = true;
      }
      if (gold > 0 && bodies) towards(bodies.sun, shared.csSunW.value);
      if (light) caster = light.caster;

      const set = (k: number) => {
        if (shared.csOn.value === k) return hasChanged;
        shared.csOn.value = k;
        return true;
      };
      if (strength <= 0) {
        // Over dusk the raster stays bound: without it the ground's shaders would be made anew.
        if (!on) shared.csTex.value = EMPTY_RGBA;
        return set(0);
      }
      if (!raster) {
        loadRaster();
        return set(0);
      }
      const body = caster;
      const atMs = instantMs;
      const hasMoved = raster.update(view, {
        key: `${body} ${atMs}`,
        from: (lat, lon) => bodiesAt(atMs, lat, lon)[body],
      });
      const { window, texture } = raster;
      if (!window) return set(0);
      if (hasMoved) {
        shared.csRect.value.set(window.x0, window.z0, window.S, window.S);
        hasChanged = true;
      }
      shared.csTex.value = texture;
      return set(strength);
    },

    probe: () =>
      raster?.window ? { N: raster.N, window: raster.window, bytes: raster.read() } : null,

    resetGL: () => raster?.forget(),
  };
}
