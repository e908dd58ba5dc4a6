// Finds the user once, and shows them: their dot and, when they asked, a flight there. Tells why not.
import { MathUtils } from 'three';
import { t } from '../../core/language/i18n.ts';
import type { getFix, PositionFix } from '../../map/follow/position-fix.ts';
import type { Landing } from '../ranges/landing.ts';
import type { ShellContext } from '../shell-context.ts';
import { type Coverage, FIX_TOL_M, kmToCell } from './coverage.ts';
import type { MeMarker } from './me-marker.ts';

const { clamp, degToRad } = MathUtils;

const STILL_LOADING = 'the map is still loading; try again in a moment';
const OUTSIDE = 'You are outside the forecast area ({distance} from the nearest cell).';
/** By the error's code. */
const REASONS = [
  'this browser cannot find your location',
  'location permission was denied',
  'your position is unavailable',
  'finding your position took too long',
];

/** Metres from which the user is looked at. */
const NEAREST_M = 2000;
const FARTHEST_M = 10_000;
/** Kilometres: no need to move; and too far for a flight that nobody asked for. */
const AT_HOME_KM = 0.15;
const FAR_AWAY_KM = 30;

/** Frame metres; null off the range on the screen. */
export type MeOnRange = (
  fix: Pick<PositionFix, 'lon' | 'lat'> | null,
) => { x: number; z: number } | null;

export interface LocateParts {
  readonly coverage: Coverage;
  readonly marker: Pick<MeMarker, 'dropMeMarker'>;
  readonly meOnRange: MeOnRange;
  readonly landAt: Landing['landAt'];
  readonly getFix: typeof getFix;
  /** Every fix from the device. */
  onFix(fix: PositionFix): void;
  /** The phone app opened on no view in particular, and nobody has touched the map. */
  mayMoveUnasked?(): boolean;
}

/**
 * `fly`: the user asked, and is told why it fails. Otherwise the page has just opened, and `landing` says
 * that it did so on the overview. True once it flies to the user.
 */
export type Locate = (fly: boolean, landing?: boolean) => Promise<boolean>;

export function createLocate(ctx: ShellContext, parts: LocateParts): Locate {
  const { $, S, env, map } = ctx;
  const { coverage, marker, mayMoveUnasked = () => false } = parts;
  let locateGen = 0;

  function showMe({ lon, lat, acc }: PositionFix): void {
    if (S.frame) marker.dropMeMarker(...S.frame.toWorld(lon, lat), acc);
    map.poke();
  }

  const flyThere = ({ lon, lat }: PositionFix) =>
    map.flyTo(lon, lat, { dist: clamp(map.viewDistance(), NEAREST_M, FARTHEST_M) });

  /** The phone app opens where its user is. */
  function openThere(fix: PositionFix): void {
    const { lon, lat, d, az, tilt } = map.cameraPose();
    const eastKm = (fix.lon - lon) * 111.32 * Math.cos(degToRad(fix.lat));
    const km = Math.hypot(eastKm, (fix.lat - lat) * 110.574);
    if (km > FAR_AWAY_KM && S.region) {
      map.homeCamera(S.region, fix.lon, fix.lat, d, az, tilt);
      void map.updateLOD();
    } else if (km > AT_HOME_KM) flyThere(fix);
  }

  return async (fly, landing = false) => {
    const gen = ++locateGen;
    const camGen = S.ovLandGen;
    const isNewest = () => gen === locateGen;
    const tell = (text: string) => {
      if (fly) env.toast(text);
      return false;
    };
    const { classList } = $('ctlLocate');

    async function show(fix: PositionFix): Promise<boolean> {
      const { lon, lat } = fix;
      if (!S.frame || !S.ts || !S.cells.length) return tell(t(STILL_LOADING));
      const cov = coverage(lon, lat);
      if (landing) {
        if (parts.meOnRange(fix)) showMe(fix);
        await parts.landAt(lon, lat, { coverage: cov, isNewest, camGen });
        return false;
      }
      if (!cov) return tell(t(STILL_LOADING));
      if (cov.outsideM > FIX_TOL_M) return tell(t(OUTSIDE, { distance: kmToCell(cov.outsideM) }));
      if (cov.region !== S.region?.id) {
        if (!fly && !mayMoveUnasked()) return false;
        await ctx.switchRegion(cov.region);
        const isTaken = !fly && S.ovLandGen !== camGen;
        if (!isNewest() || isTaken || cov.region !== S.region?.id) return false;
      }
      showMe(fix);
      if (fly) flyThere(fix);
      else if (mayMoveUnasked()) openThere(fix);
      return fly;
    }

    if (fly) classList.add('busy');
    try {
      const fix = await parts.getFix();
      if (!isNewest()) return false;
      parts.onFix(fix);
      classList.remove('busy');
      return await show(fix);
    } catch (error) {
      console.warn('locate failed', error);
      if (!isNewest()) return false;
      classList.remove('busy');
      const { code } = error as { code?: number };
      return tell(t(REASONS[code ?? -1] ?? 'finding your position failed'));
    }
  };
}
