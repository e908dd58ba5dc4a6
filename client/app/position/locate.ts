// Finds the user once, and shows them: their dot and, when they asked, a flight there. Tells why not.
import { MathUtils } from 'three';
import { t } from '../../core/language/i18n.ts';
import { greatCircleM } from '../../geo/great-circle.ts';
import { INTO_VALLEYS_RAD } from '../../map/camera/fly-dist.ts';
import type { getFix, PositionFix } from '../../map/follow/position-fix.ts';
import type { Landing } from '../ranges/landing.ts';
import type { ShellContext } from '../shell-context.ts';
import { type Coverage, isOnForecast, kmToCell } from './coverage.ts';
import type { MeMarker } from './me-marker.ts';

const { clamp, radToDeg } = MathUtils;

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
/** No need to move; and too far for a flight that nobody asked for. */
const AT_HOME_M = 150;
const FAR_AWAY_M = 30_000;

export interface LocateParts {
  readonly coverage: Coverage;
  readonly marker: Pick<MeMarker, 'dropMeMarker'>;
  readonly landAt: Landing['landAt'];
  readonly getFix: typeof getFix;
  /** Every fix from the device. */
  onFix(fix: PositionFix): void;
}

/** A page that opened on no view in particular, and goes to its user unless they touch it first. */
export interface Opening {
  /** Over the whole range, or at its first view. */
  readonly at: 'overview' | 'home';
  /** `ovLandGen` before anybody could take the camera. */
  readonly camGen: number;
}

/**
 * `fly`: the user asked, and is told why it fails. Otherwise the page has just opened, and only moves with an
 * `opening`. True once it flies to the user who asked.
 */
export type Locate = (fly: boolean, opening?: Opening | null) => Promise<boolean>;

export function createLocate(ctx: ShellContext, parts: LocateParts): Locate {
  const { $, S, env, map } = ctx;
  const { coverage, marker } = parts;
  let locateGen = 0;

  function showMe({ lon, lat, acc }: PositionFix): void {
    if (S.frame) marker.dropMeMarker(...S.frame.toWorld(lon, lat), acc);
    map.poke();
  }

  const flyThere = ({ lon, lat }: PositionFix) =>
    map.flyTo(lon, lat, {
      dist: clamp(map.viewDistance(), NEAREST_M, FARTHEST_M),
      phi: INTO_VALLEYS_RAD,
    });

  /** Only now does the phone app know where its user is. */
  function openThere(fix: PositionFix): void {
    const { lon, lat, d, az } = map.cameraPose();
    const awayM = greatCircleM(lon, lat, fix.lon, fix.lat);
    if (awayM > FAR_AWAY_M && S.region) {
      map.homeCamera(S.region, fix.lon, fix.lat, d, az, radToDeg(INTO_VALLEYS_RAD));
      void map.updateLOD();
    } else if (awayM > AT_HOME_M) flyThere(fix);
  }

  return async (fly, opening = null) => {
    const gen = ++locateGen;
    const departures = map.departures();
    const isNewest = () => gen === locateGen;
    const isUntouched = () => opening?.camGen === S.ovLandGen;
    const tell = (text: string) => {
      if (fly) env.toast(text);
      return false;
    };
    const { classList } = $('ctlLocate');

    async function show(fix: PositionFix): Promise<boolean> {
      const { lon, lat } = fix;
      if (!S.frame || !S.ts || !S.cells.length) return tell(t(STILL_LOADING));
      const cov = coverage(lon, lat);
      if (!cov) return tell(t(STILL_LOADING));
      if (!isOnForecast(cov)) return tell(t(OUTSIDE, { distance: kmToCell(cov.outsideM) }));
      const isHere = () => cov.region === S.region?.id;
      const wasHere = isHere();
      if (wasHere) showMe(fix);
      // Who has come for one range is not taken to the other.
      else if (!fly && (!isUntouched() || ctx.q.has('region'))) return false;

      if (opening?.at === 'overview') {
        await parts.landAt(lon, lat, { region: cov.region, isNewest, camGen: opening.camGen });
      } else if (!wasHere) void ctx.switchRegion(cov.region);
      if (!isNewest() || !isHere()) return false;
      if (!wasHere) showMe(fix);
      if (fly) flyThere(fix);
      else if (opening?.at === 'home' && isUntouched()) openThere(fix);
      return fly;
    }

    if (fly) classList.add('busy');
    try {
      const fix = await parts.getFix();
      if (!isNewest()) return false;
      parts.onFix(fix);
      classList.remove('busy');
      fly &&= map.departures() === departures; // or they have asked for another place since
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
