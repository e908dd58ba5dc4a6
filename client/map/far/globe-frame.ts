// Bends the flat map onto the globe, from far out and away from the ranges.
import { MathUtils } from 'three';
import { frameShares } from '../../geo/ease.ts';
import {
  curveParams,
  globeKDist,
  globeKOff,
  OFF_MIN_D,
  outsideBoxM,
  setCurveUniforms,
  wrapTarget,
} from '../../geo/globe-bend.ts';
import { OV_REGIONS } from '../../geo/overview-geo.ts';
import type { MapContext } from '../map-context.ts';
import { MIN_DIST } from '../scene/scene-objects.ts';

const TAU_MS = 240;
const LONGEST_MS = 100;
/**
 * Closer than this, the bend takes the wanted value itself. Easing alone would only come near it,
 * so the bend might never be null and frames would go on being asked for.
 */
const SETTLED = 1e-3;
/** A turn around the Earth is not seen on the whole globe; near a pole it cannot wait for that. */
const WHOLE_GLOBE = 0.999;
const WRAP_LAT = 80;

const AREAS = Object.values(OV_REGIONS).map(({ area }) => area);

export function createGlobeFrame(ctx: MapContext): Pick<MapContext, 'globeFrame'> {
  const { camera, controls, env } = ctx;
  const { S } = env;
  const shareOf = frameShares(TAU_MS, LONGEST_MS);

  function wrap(): boolean {
    const { target } = controls;
    if (!S.frame || S.gk === 0) return false;
    const [, lat] = S.frame.toGeo(target.x, target.z);
    const to = wrapTarget(S.frame, target.x, target.z);
    // At latitude 47 a half-bent map waits for the whole globe; at 85 it turns at once.
    if (!to || (S.gk < WHOLE_GLOBE && Math.abs(lat) <= WRAP_LAT)) return false;
    const [dx, dz] = [to[0] - target.x, to[1] - target.z];
    // Camera and look point move by the same way, which keeps distance and direction.
    for (const point of [camera.position, target]) {
      point.x += dx;
      point.z += dz;
    }
    ctx.moveHeld(dx, dz);
    return true;
  }

  return {
    globeFrame(now) {
      const { frame, ov } = S;
      if (!S.globe || !frame) return false;
      const { target } = controls;
      const [lon, lat] = frame.toGeo(target.x, target.z);
      // An empty list would make the least distance infinite, so the known areas stand in until
      // the overview has boxes.
      const boxes = ov?.terrain.bboxes.length ? ov.terrain.bboxes : AREAS;
      const kOff = globeKOff(Math.min(...boxes.map((box) => outsideBoxM(lon, lat, box))));
      const want = Math.max(globeKDist(ctx.viewDistance()), kOff);
      const share = env.REDUCED ? 1 : shareOf(now);
      const before = S.gk;
      S.gk = Math.abs(want - before) <= SETTLED ? want : MathUtils.lerp(before, want, share);
      // Follows the place, not the eased bend, so the limit holds from the first frame.
      controls.minDistance = Math.max(MIN_DIST, OFF_MIN_D * kOff);
      // Comes before the curve is computed, because it may move the target that the curve is
      // centred on.
      const hasWrapped = wrap();
      S.bend = S.gk > 0 ? curveParams(frame, target.x, target.z, S.gk) : null;
      if (S.ts) setCurveUniforms(S.ts.shared, S.bend);
      env.labels.curve = S.bend;
      return S.gk !== before || S.gk !== want || hasWrapped;
    },
  };
}
