// The one place that tells the ground's shader which layer is chosen, and the levers on the picture:
// budgets by device, heat and Low performance mode.
import type { Material } from 'three';
import {
  LAYER_NONE,
  SNOW_MODES,
  TERRAIN_MODES,
  VIEW_NORMAL,
  VIEW_PHOTO,
  VIEW_TOPO,
} from '../../ground/shader/layer-codes.ts';
import { coverShare } from '../../shading/covers.ts';
import { type AppState, SNOW_OPACITY } from '../app-state.ts';
import type { MapContext } from '../map-context.ts';

/** Nodes of the first picture, behind the loading screen: it comes soon, and finer ground follows. */
const FIRST_NODES = 16;

export function layerCode({ layer, terrain }: Pick<AppState, 'layer' | 'terrain'>): number {
  if (layer !== 'off') return SNOW_MODES[layer];
  return terrain === 'off' ? LAYER_NONE : TERRAIN_MODES[terrain];
}

type LookShare = Pick<
  MapContext,
  | 'applyLayerUniforms'
  | 'layerSnapshot'
  | 'layerCross'
  | 'layerHeld'
  | 'setColorScale'
  | 'setDepthRange'
  | 'setShadeMix'
  | 'setSnowFloor'
  | 'setHighlightUniforms'
  | 'setPositionDisc'
  | 'toggleSnowAnimation'
  | 'applyLowPerf'
  | 'applyThermalTier'
  | 'skyLevel'
  | 'thermalTier'
  | 'effectivePixelRatio'
  | 'nodesCaps'
  | 'fitNodes'
>;

export function createLook(ctx: MapContext): LookShare {
  const { env } = ctx;
  const { S, QUALITY } = env;
  const shared = () => S.ts?.shared;

  /** The ratio by the device's heat and mode, and with it the drawing buffer. */
  function applyPixelRatio(): void {
    ctx.renderer.setPixelRatio(ctx.effectivePixelRatio());
    ctx.renderer.setSize(innerWidth, innerHeight);
  }

  return {
    thermalTier: 0,

    effectivePixelRatio: () =>
      ctx.thermalTier > 0 ? Math.min(1, QUALITY.pixelRatio) : QUALITY.pixelRatio,

    nodesCaps() {
      const isWeak = env.lowPerf() || QUALITY.tier === 'low' || QUALITY.iosTablet;
      const merc = S.merc;
      if (!merc) throw new Error('no range is built');
      const caps = ctx.thermalTier === 2 || isWeak ? merc._capsLowPerf : merc._capsFull;
      return env.splash.active ? { ...caps, maxNodes: FIRST_NODES } : caps;
    },

    fitNodes: () => S.merc?.setBudgets(ctx.nodesCaps()),

    skyLevel() {
      if (env.lowPerf()) return 'low';
      return QUALITY.coarse || QUALITY.tier === 'low' ? 'phone' : 'full';
    },

    applyLayerUniforms(force = false) {
      const u = shared();
      if (!u) return;
      const isReporting = force || env.reportingMap();
      const code = layerCode(S);
      const background =
        env.season.mode === 'topo' ? VIEW_TOPO : code === LAYER_NONE ? VIEW_PHOTO : VIEW_NORMAL;
      const view = isReporting ? VIEW_NORMAL : background;
      u.layerMode.value = isReporting ? LAYER_NONE : code;
      u.viewMode.value = view;
      env.layerFx.target(view === VIEW_TOPO ? 1 : 0, view === VIEW_PHOTO ? 1 : 0, isReporting);
      u.layerOpacity.value = S.layer === 'off' ? coverShare(S.terrainOpacity / 100) : SNOW_OPACITY;
      ctx.shotLoop.onContentChange();
    },

    layerSnapshot() {
      const u = shared();
      return u
        ? {
            mode: u.layerMode.value,
            cmap: u.cmap.value,
            opacity: u.layerOpacity.value,
            vrange: u.vrange.value.clone(),
          }
        : null;
    },

    layerCross: (leaving) => env.layerFx.cross(leaving),

    layerHeld() {
      const u = shared();
      return (
        u !== undefined && (u.layerMode.value !== LAYER_NONE || u.viewMode.value !== VIEW_NORMAL)
      );
    },

    setColorScale(ramp, low, high) {
      const u = shared();
      if (!u) return;
      u.cmap.value = ramp;
      u.vrange.value.set(low, high);
    },

    setDepthRange: (high) => void shared()?.vrange.value.set(0, high),

    setShadeMix(strength) {
      const u = shared();
      if (u) u.shadeMix.value = strength;
    },

    setSnowFloor(cm) {
      const u = shared();
      if (u) u.snowFloor.value = cm / 100;
    },

    setHighlightUniforms(square, position, dim) {
      const u = shared();
      if (!u) return;
      u.hlDim.value = dim ? 1 : 0;
      u.hlOn.value = square ? 1 : 0;
      if (square) u.hlRect.value.set(...square);
      u.hlGps.value.set(position?.x ?? 0, position?.z ?? 0, position?.r ?? 0);
    },

    setPositionDisc(x, z, r) {
      const disc = shared()?.mePos.value;
      if (!disc || (disc.z === r && (r === 0 || (disc.x === x && disc.y === z)))) return;
      disc.set(x, z, r);
      ctx.poke();
    },

    toggleSnowAnimation() {
      const { snow } = ctx;
      snow.wanted = !snow.wanted;
      snow.disabled = false;
      snow.flakes.geometry.setDrawRange(0, Infinity);
      ctx.wake();
      return snow.wanted;
    },

    applyLowPerf(on) {
      ctx.shotLoop.onCameraMove();
      applyPixelRatio();
      ctx.snow.setHold(on);
      ctx.fitNodes();
      if (ctx.skyBg.setLevel(ctx.skyLevel())) {
        (ctx.sky.material as Material).needsUpdate = true;
        ctx.snow.blit.needsUpdate = true;
      }
      ctx.poke();
    },

    applyThermalTier(tier) {
      if (tier === ctx.thermalTier) return;
      ctx.thermalTier = tier;
      if (tier > 0) ctx.shotLoop.cancel();
      applyPixelRatio();
      ctx.fitNodes();
      env.onThermalTier?.();
      ctx.poke();
    },
  };
}
