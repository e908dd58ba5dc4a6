// A page that opened on the whole range flies to its user once the ground around them has come, unless
// somebody has taken the camera by then.
import { framedOverviewPose } from '../../geo/overview-geo.ts';
import type { RegionId } from '../../geo/regions.ts';
import { INTO_VALLEYS_RAD } from '../../map/camera/fly-dist.ts';
import type { ShellContext } from '../shell-context.ts';

/** Metres to the user. */
const DIST_M = 10_000;

interface LandingOptions {
  /** That the user is in. */
  readonly region: RegionId;
  /** No later search for the user has begun. */
  isNewest(): boolean;
  /** `ovLandGen` before anybody could take the camera. */
  readonly camGen: number;
}

export interface Landing {
  landAt(lon: number, lat: number, options: LandingOptions): Promise<void>;
}

export function createLanding(ctx: ShellContext): Landing {
  const { S, env, map } = ctx;
  return {
    async landAt(lon, lat, { region, isNewest, camGen }) {
      let heldGen = camGen;
      const isFree = () => S.ovLandGen === heldGen && isNewest();
      if (!isFree()) return;
      if (region !== S.region?.id) {
        // One overview shows all ranges: nobody is taken to where nothing is drawn.
        if (!(await env.ovLoad()) || !isFree()) return;
        await ctx.switchRegion(region, {
          from: framedOverviewPose(region, innerWidth / innerHeight),
        });
        if (!isFree()) return;
        map.placeOverviewCamera();
      }
      if (!S.cells.length) return;
      const { p1, t1 } = map.landingPose(lon, lat, DIST_M, INTO_VALLEYS_RAD);
      heldGen = ++S.ovLandGen;
      await map.updateLOD(false, [{ cp: p1, t: t1 }]);
      if (isFree() && map.ovShowing()) map.flyTo(lon, lat, { dist: DIST_M, phi: INTO_VALLEYS_RAD });
    },
  };
}
