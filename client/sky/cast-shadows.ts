// The hour that the map shows, and the light of sun or moon at that hour: night, golden hour, and the shadows
// that mountains cast on each other. Nothing of it exists until it is switched on.
import type { Texture } from 'three';
import { viennaInstant, viennaMinutes } from '../core/days/vienna-clock.ts';
import { loadModule } from '../core/load-module.ts';
import { smoothstep } from '../geo/smoothstep.ts';
import type { CastShadows, CastShadowsOptions } from '../map/ports/cast-shadows.ts';
import type { SkyBodies } from '../map/ports/sky.ts';
import { CAST_SHADOW_DEFAULTS } from '../shading/cast-shadow.ts';
import { bodiesAt, towards } from './bodies.ts';
import type { ShadowBake } from './shadow-bake.ts';
import { mercMosaicSignature } from './shadow-mosaic.ts';
import { type ShadowWindow, wantWindow } from './shadow-window.ts';

type View = Parameters<CastShadows['update']>[0];

const DAY_MIN = 1440;
/** Texels a side, and how often new ground in an unchanged window is taken in. */
const RASTER = { coarse: { N: 512, everyMs: 700 }, fine: { N: 1024, everyMs: 450 } };
/** The page's thread works on heights for so long at a time. */
const SLICE_MS = 5;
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
  const { renderer, coarse, clock, poke } = options;
  const { N, everyMs } = coarse ? RASTER.coarse : RASTER.fine;
  const listeners = new Set<() => void>();
  let on = false;
  let override = options.time ?? null;
  let bodies: SkyBodies | null = null;
  let bodiesKey = '';
  let caster: 'sun' | 'moon' = 'sun';

  let bake: ShadowBake | null = null;
  let isLoading = false;
  let placeholder: Texture | null = null;
  let scene: View['scene'] | null = null;
  /** Of the heights gathered, and of those being gathered. */
  let window: ShadowWindow | null = null;
  let signature = '';
  let gatheredMs = Number.NEGATIVE_INFINITY;
  let cancelWork: (() => void) | undefined;
  let isRetryDue = false;
  let isBakeDue = false;
  let bakedFor = '';

  const minutes = () => override ?? viennaMinutes(clock.nowMs());

  function tell(): void {
    poke();
    for (const changed of [...listeners]) changed();
  }

  function forget(): void {
    cancelWork?.();
    cancelWork = undefined;
    window = null;
    signature = '';
    bakedFor = '';
  }

  function place({ frame, target, date }: View): void {
    if (!date) {
      bodies = null;
      bodiesKey = '';
      return;
    }
    const [lon, lat] = frame.toGeo(target.x, target.z);
    const key = `${date} ${Math.floor(minutes())} ${lat.toFixed(2)} ${lon.toFixed(2)}`;
    if (key === bodiesKey) return;
    bodiesKey = key;
    bodies = bodiesAt(viennaInstant(date, minutes()), lat, lon);
  }

  function loadBake(): void {
    if (isLoading) return;
    isLoading = true;
    loadModule(() => import('./shadow-bake.ts')).then(
      (module) => {
        if (!on || bake) return;
        bake = new module.ShadowBake(renderer, N);
        poke();
      },
      // Switched off and on, they try again.
      (error: unknown) => console.warn('cast shadows:', error),
    );
  }

  /** In slices between frames; the raster shown stays until all heights are there. */
  function gather(to: ShadowBake, w: ShadowWindow, { scene, frame }: View): void {
    const steps = to.gather(w, scene.nodes.values(), frame);
    const slice = () => {
      const untilMs = clock.ticksMs() + SLICE_MS;
      while (!steps.next().done) {
        if (clock.ticksMs() < untilMs) continue;
        cancelWork = clock.after(0, slice);
        return;
      }
      cancelWork = undefined;
      window = w;
      isBakeDue = true;
      poke();
    };
    cancelWork = clock.after(0, slice);
  }

  /** Sees to the heights of the view's window; they come in a later step. */
  function follow(to: ShadowBake, view: View): void {
    if (cancelWork) return;
    const w = wantWindow(view.target, view.dist);
    const wanted = mercMosaicSignature(view.scene.nodes.values(), w);
    if (wanted === signature) return;
    const hasMoved = !window || w.x0 !== window.x0 || w.z0 !== window.z0 || w.S !== window.S;
    const waitMs = gatheredMs + everyMs - clock.ticksMs();
    if (!hasMoved && waitMs > 0) {
      if (isRetryDue) return;
      isRetryDue = true;
      clock.after(waitMs, () => {
        isRetryDue = false;
        poke();
      });
      return;
    }
    signature = wanted;
    gatheredMs = clock.ticksMs();
    gather(to, w, view);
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
        forget();
        bake?.dispose();
        bake = null;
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
      if (!light || strength <= 0 || !bodies) {
        if (placeholder) shared.csTex.value = placeholder;
        placeholder = null;
        return set(0);
      }
      if (view.scene !== scene) {
        scene = view.scene;
        placeholder = null;
        forget();
      }
      if (!bake) {
        loadBake();
        return set(0);
      }
      follow(bake, view);
      if (!window) return set(0);
      const body = bodies[caster];
      const key = `${body.az.toFixed(2)} ${body.el.toFixed(2)}`;
      if (isBakeDue || key !== bakedFor) {
        isBakeDue = false;
        bakedFor = key;
        bake.bake(body);
        shared.csRect.value.set(window.x0, window.z0, window.S, window.S);
        hasChanged = true;
      }
      if (shared.csTex.value !== bake.texture) {
        placeholder = shared.csTex.value;
        shared.csTex.value = bake.texture;
      }
      return set(strength);
    },

    probe: () =>
      bake && window && bakedFor !== '' && !isBakeDue ? { N, window, bytes: bake.read() } : null,

    resetGL() {
      forget();
      isBakeDue = true;
    },
  };
}
