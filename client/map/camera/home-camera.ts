// The range's opening view, and those of links: how high the ground lies there is read later, and ever
// finer, so the view is set onto it until the finest is there.
import { MathUtils, type Vector3 } from 'three';
import type { Region } from '../../geo/regions.ts';
import { CAM_FLAT_D1 } from '../../geo/view-ramps.ts';
import { deepLinkStep } from '../../ground/readouts/terrain-note.ts';
import type { MapContext } from '../map-context.ts';
import { cameraAt, LEAST_TILT, MOST_TILT } from './camera-pose.ts';

const { degToRad, clamp } = MathUtils;
/** The person has taken the camera. */
const MOVED_M = 1;

interface LinkedView {
  readonly region: Region;
  camera: Vector3;
  target: Vector3;
  /** Metres between the heights that the view was last set onto. */
  resM: number;
}

export function createHomeCamera(
  ctx: MapContext,
): Pick<MapContext, 'homeCamera' | 'rebaseDeepLink'> {
  const { camera, controls } = ctx;
  const { S, runtime } = ctx.env;
  let link: LinkedView | null = null;

  /** Camera and look point are set: what they were before counts no more. */
  function settle(): void {
    ctx.lift = 0;
    ctx.takePose();
    ctx.gestures.captureHome();
    S.home = { p: camera.position.clone(), t: controls.target.clone() };
  }

  return {
    homeCamera(region, lon, lat, dist, az, tilt, h) {
      const { home, frame } = region;
      if (!S.frame) throw new Error(`no frame for ${frame.lon0}`);
      const d = dist ?? home.dist;
      ctx.fly = null;
      ctx.letGo();
      ctx.settleRelief(d);
      const [x, z] = S.frame.toWorld(lon ?? home.lon, lat ?? home.lat);
      // A landscape has its best side, a map has north at its top.
      const isLandscape = d < CAM_FLAT_D1;
      const homeAz = isLandscape ? home.az : 0;
      const tiltDeg = clamp(tilt ?? home.tilt, LEAST_TILT, MOST_TILT);
      controls.target.set(x, (h ?? home.h) * S.exag, z);
      camera.position.copy(cameraAt(controls.target, d, degToRad(az ?? homeAz), degToRad(tiltDeg)));
      settle();
      // Or the ground would be read for a tilt that the first frame takes away.
      ctx.collapse(runtime.ticksMs());
      // The range's own view has its height; a valley lies kilometres lower.
      const isGuess = isLandscape && lon !== undefined && h === undefined;
      link = isGuess
        ? {
            region,
            camera: camera.position.clone(),
            target: controls.target.clone(),
            resM: Infinity,
          }
        : null;
    },

    rebaseDeepLink() {
      if (!link) return false;
      const hasMoved =
        camera.position.distanceTo(link.camera) > MOVED_M ||
        controls.target.distanceTo(link.target) > MOVED_M;
      if (hasMoved || link.region !== S.region) {
        link = null;
        return false;
      }
      if (!S.merc) return false;
      const { x, z } = controls.target;
      const step = deepLinkStep({
        h: S.merc.heightAt(x, z),
        res: S.merc.finestResAt(x, z),
        prevRes: link.resM,
        finest: S.merc.availableResAt(x, z),
      });
      if (!step) return false;
      const riseM = step.h * S.exag - controls.target.y;
      camera.position.y += riseM;
      controls.target.y += riseM;
      settle();
      link = step.last
        ? null
        : {
            ...link,
            resM: step.res,
            camera: camera.position.clone(),
            target: controls.target.clone(),
          };
      return true;
    },
  };
}
