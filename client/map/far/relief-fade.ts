// What the ground's look owes to the view's distance: haze, imagery, contours, names and the background
// that shows by itself. All follows the flatness shown, so that a flat map and its look are one.
import { MathUtils, Vector3 } from 'three';
import { windowSize } from '../../core/window-size.ts';
import { contourMpp } from '../../shading/contours.ts';
import type { MapContext } from '../map-context.ts';
import { MAP } from '../scene/map-ramp.ts';
import { fogReach, horizonColour } from './horizon.ts';

const { smoothstep } = MathUtils;

const NO_FOG_M = 1e9;
/** Flatness from which Topo shows, and below which it goes again. */
const TOPO_FROM = 0.55;
const TOPO_TO = 0.45;
/** How far down the camera looks, as the sine: haze goes from 35 to 20 degrees off straight down. */
const LOOKS_DOWN = [0.819, 0.94] as const;

export function createReliefFade(ctx: MapContext): Pick<MapContext, 'reliefFade'> {
  const { camera, controls, env } = ctx;
  const { S } = env;
  const dir = new Vector3();

  function fogFarM(d: number): number {
    camera.getWorldDirection(dir);
    const clear = Math.max(ctx.flatCur, smoothstep(-dir.y, ...LOOKS_DOWN));
    if (ctx.ovShowing(d) || clear >= 0.999) return NO_FOG_M;
    const { meshR } = ctx.lodFor(d, false);
    return fogReach(meshR, dir, camera.position, controls.target) * (1 + 8 * clear ** 2);
  }

  return {
    reliefFade(d) {
      if (!S.ts) return;
      const { shared } = S.ts;
      const relief = ctx.flatCur;
      const overview = ctx.ovShowing(d);
      const topoFrom = env.season.auto ? TOPO_TO : TOPO_FROM;
      env.season.setAuto(relief >= topoFrom || overview || d >= MAP.d1);

      const reachM = fogFarM(d);
      shared.fogNear.value = 0.7 * reachM;
      shared.fogFar.value = 0.97 * reachM;
      horizonColour(ctx.skyBg.uniforms, shared.fogColor.value);

      const { labels } = env;
      labels.fog = shared;
      labels.flat = relief;
      labels.viewD = d;
      labels.overview = overview;
      shared.orthoOpacity.value = 1 - relief;
      shared.topoMpp.value = contourMpp(d, windowSize()[1], camera.fov);
      shared.pixelRad.value = contourMpp(1, windowSize()[1], camera.fov);
      shared.uAvydpr.value = ctx.renderer.getPixelRatio();
    },
  };
}
