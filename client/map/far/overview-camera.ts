// The camera that sees a whole range, put there at once or flown to.
import { MathUtils, Vector3 } from 'three';
import { t } from '../../core/language/i18n.ts';
import { framedOverviewPose } from '../../geo/overview-geo.ts';
import type { RangeView } from '../../geo/regions.ts';
import { cameraAt } from '../camera/camera-pose.ts';
import type { MapContext } from '../map-context.ts';

const { degToRad } = MathUtils;
/** Of the view distance: a map that follows its user moves by less while the overview loads. */
const TAKEN_SHARE = 0.02;

/** Longitude, latitude, kilometres and tilt of the address, to try another view. */
function askedPose(q: URLSearchParams): Partial<RangeView> {
  const numbers = q.get('ovpose')?.split(',').map(Number) ?? [];
  const [lon, lat, km = 0, tilt] = numbers;
  return numbers.length === 4 && numbers.every(Number.isFinite)
    ? { lon, lat, dist: 1000 * km, tilt }
    : {};
}

export function createOverviewCamera(
  ctx: MapContext,
): Pick<MapContext, 'placeOverviewCamera' | 'flyToOverview'> {
  const { camera, controls, env } = ctx;
  const { S } = env;

  function ovPose() {
    if (!S.frame || !S.region) throw new Error('no range is built');
    const framed = framedOverviewPose(S.region.id, innerWidth / innerHeight);
    const { lon, lat, h, dist, az, tilt } = { ...framed, ...askedPose(env.q) };
    const [x, z] = S.frame.toWorld(lon, lat);
    const t1 = new Vector3(x, h * ctx.exagAt(dist), z);
    return { dist, t1, p1: cameraAt(t1, dist, degToRad(az), degToRad(tilt)) };
  }

  /** Now, or where a flight ends. */
  function lookedAt(): { readonly x: number; readonly z: number } {
    const { fly } = ctx;
    const { x, z } = (fly && !fly.arc && fly.t1) || controls.target;
    return { x, z };
  }

  return {
    placeOverviewCamera() {
      const { dist, t1, p1 } = ovPose();
      ctx.lift = 0;
      ctx.settleRelief(dist);
      controls.target.copy(t1);
      camera.position.copy(p1);
      ctx.takePose();
      ctx.poke();
    },

    async flyToOverview() {
      if (!S.ov) return;
      const at = lookedAt();
      if (!(await env.ovLoad())) {
        env.toast(t('the overview is not available right now'));
        return;
      }
      // Somebody has taken the camera since. New ground changes the look point's height alone.
      const now = lookedAt();
      const wayM = Math.hypot(now.x - at.x, now.z - at.z);
      if (wayM > TAKEN_SHARE * ctx.viewDistance()) return;
      const { t1, p1 } = ovPose();
      ctx.startFly(p1, t1);
    },
  };
}
