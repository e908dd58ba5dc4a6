// What a drawn frame shows from so far away: the ground near by, the range's overview or the globe, between
// clipping distances that fit; how dense the ground's mesh is; and whether any sky is in the picture.
import { type Color, Frustum, MathUtils, SRGBColorSpace, Vector3 } from 'three';
import { EARTH_R } from '../../geo/globe-bend.ts';
import { cameraPlanes, OV_SHOW_D, PLANES_D1 } from '../../geo/view-ramps.ts';
import { frustumOf } from '../../merc/cut/screen-size.ts';
import { isBeyondGround } from '../gestures/range-ground.ts';
import { savingsOff } from '../loop/perf-off.ts';
import type { MapContext } from '../map-context.ts';
import { FAR_D } from '../plan/plan-parameters.ts';
import { horizonColour } from './horizon.ts';

/** CSS pixels between the vertices of a landscape, and of the flat map. */
const CULL_PX = { d3: 3, flat: 8 } as const;
/** Metres before the far view over which the mesh takes on the drawing buffer's pixels. */
const DENSER_M = 15_000;
/** Share of the distance that the overview's relief sinks under the ground drawn on it. */
const RELIEF_DROP = 0.002;
/** The globe lies deeper than the relief, whether that sinks or not. */
const GLOBE_DROP = { alone: 0.0004, under: 0.003 } as const;
const FEATHER_M = 150_000;
const CORNERS = [
  [-1, -1],
  [1, -1],
  [-1, 1],
  [1, 1],
] as const;

export function createFarFrame(
  ctx: MapContext,
): Pick<MapContext, 'ovShowing' | 'ovFrame' | 'mapCullPx' | 'skyCull'> {
  const { camera, env } = ctx;
  const { S } = env;
  const off = savingsOff(env.q);
  const towards = new Vector3();
  const view = new Frustum();
  let wasAlone = false;

  const ovShowing = (d = ctx.viewDistance()) => d >= OV_SHOW_D && S.ov?.terrain.ready === true;

  function setPlanes(d: number): void {
    let { near, far } = cameraPlanes(d);
    if (S.bend) {
      near = Math.max(near, d / 250);
      far = Math.max(far, 1.2 * Math.sqrt(d * (2 * EARTH_R + d)) + d);
    }
    if (camera.near === near && camera.far === far) return;
    camera.near = near;
    camera.far = far;
    camera.updateProjectionMatrix();
  }

  function showGlobe(d: number, isAlone: boolean): void {
    if (!S.globe || !S.ts) return;
    const { shared } = S.ts;
    const isOn = d >= FAR_D || S.gk > 0;
    const drop = d * (isAlone ? GLOBE_DROP.alone : GLOBE_DROP.under);
    if (S.globe.update(S.bend, isOn, drop, shared.sunDir.value)) ctx.poke();
    shared.ovFeather.value = isOn && S.globe.u.hasEarth.value ? FEATHER_M : 0;
  }

  /** Coarse mountains would stand out of the finer ones on them, unless all lie flat or there are no others. */
  function mayLieUnder(d: number): boolean {
    const { x, z } = ctx.controls.target;
    return d >= FAR_D || ctx.flatCur === 1 || Number.isNaN(ctx.cameraGroundAt(x, z));
  }

  const cullPx = () =>
    off.has('mesh') ? CULL_PX.d3 : MathUtils.lerp(CULL_PX.d3, CULL_PX.flat, ctx.flatCur);

  return {
    ovShowing,

    ovFrame(d) {
      const { ov, ts, merc } = S;
      if (!ov) return;
      setPlanes(d);
      // A page that opened on a view of its own asks for the overview once the camera leaves the ground, upward or
      // over its edge, one that opened on the whole range for what lies around it after the first picture.
      const isPart = !S.firstPass && !ov.loadP && !ov.failed;
      const { x, z } = ctx.controls.target;
      if ((d > PLANES_D1 || isBeyondGround(S, x, z)) && (!ov.wanted || isPart)) void env.ovLoad();
      const isAlone = ovShowing(d);
      const isUnder = !isAlone && ov.terrain.ready && mayLieUnder(d);
      if (merc) merc.group.visible = !isAlone;
      ov.terrain.setVisible(isAlone || isUnder);
      if (isAlone || isUnder) ov.terrain.cull(frustumOf(camera, view), S.bend);
      // Its meshes would wear the blurred snow until the camera rests.
      if (isAlone && !wasAlone) ctx.ovL1Pass();
      wasAlone = isAlone;
      if (ts) ts.shared.ovDrop.value = isUnder ? d * RELIEF_DROP : 0;
      showGlobe(d, isAlone);
    },

    mapCullPx(d) {
      const px = cullPx();
      if (d <= FAR_D - DENSER_M || !ctx.farDetailFor(FAR_D)) return px;
      const bufferPx = (CULL_PX.d3 * innerHeight) / ctx.canvas.height;
      const share = MathUtils.smoothstep(d, FAR_D - DENSER_M, FAR_D);
      return MathUtils.lerp(px, Math.min(px, bufferPx), share);
    },

    skyCull() {
      // Upwardness is linear over the far plane, so it peaks at a corner.
      const seesSky =
        off.has('sky') ||
        CORNERS.some(([x, y]) => towards.set(x, y, 1).unproject(camera).y > camera.position.y);
      ctx.sky.visible = seesSky;
      if (seesSky) return;
      const clear = ctx.scene.background as Color;
      horizonColour(ctx.skyBg.uniforms, clear);
      clear.setRGB(clear.r, clear.g, clear.b, SRGBColorSpace);
    },
  };
}
