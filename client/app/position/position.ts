// Where the user is: the locate button, the dot on the map, and the map that follows them.
import { t } from '../../core/language/i18n.ts';
import { createFollow, type Follow } from '../../map/follow/follow.ts';
import { getFix, type PositionFix } from '../../map/follow/position-fix.ts';
import type { Landing } from '../ranges/landing.ts';
import type { ShellContext } from '../shell-context.ts';
import { type Coverage, isOnForecast } from './coverage.ts';
import { createLocate, type Locate } from './locate.ts';
import { createMeMarker } from './me-marker.ts';

/** Frame metres; null off the range on the screen. */
type MeOnRange = (fix: Pick<PositionFix, 'lon' | 'lat'> | null) => { x: number; z: number } | null;

export interface Position {
  readonly locate: Locate;
  readonly follow: Follow;
  readonly paintMe: () => void;
  /** Null before the device has told one. Never stored, nor written into the address. */
  readonly lastFix: PositionFix | null;
  readonly meOnRange: MeOnRange;
}

export function createPosition(
  ctx: ShellContext,
  parts: Pick<Landing, 'landAt'> & { readonly coverage: Coverage },
): Position {
  const { $, S, env, map, neighbours } = ctx;
  let lastFix: PositionFix | null = null;
  const marker = createMeMarker(ctx, () => follow.headingLive());

  const meOnRange: MeOnRange = (fix) => {
    if (!fix || !S.frame) return null;
    const { lon, lat } = fix;
    const cov = parts.coverage(lon, lat);
    if (!cov || !isOnForecast(cov) || cov.region !== S.region?.id) return null;
    const [x, z] = S.frame.toWorld(lon, lat);
    return { x, z };
  };

  /** A fix that nobody asked for never moves the view, nor switches the range. */
  function moveMe(fix: PositionFix): void {
    lastFix = fix;
    const at = meOnRange(fix);
    if (!at) return;
    if (marker.isThere) marker.move(at.x, at.z, fix.acc);
    else marker.dropMeMarker(at.x, at.z, fix.acc);
    map.poke();
  }

  const locate = createLocate(ctx, {
    ...parts,
    getFix,
    onFix(fix) {
      lastFix = fix;
    },
    marker: {
      dropMeMarker(...at) {
        // Where a browser wants no tap for it, the beam comes with the first dot.
        follow.startHeading(false);
        marker.dropMeMarker(...at);
      },
    },
  });

  const follow = createFollow({
    button: $('ctlLocate'),
    camera: map.camera,
    target: map.controls.target,
    locate: () => locate(true),
    onFix: moveMe,
    meWorld: () => (marker.isThere ? meOnRange(lastFix) : null),
    groundY: (x, z) => (map.view.heightAt(x, z) ?? Number.NaN) * S.exag,
    flying: () => map.fly !== null,
    flyGen: () => map.flyGen,
    onHeading: marker.onHeading,
    watchHeading: (...watch) => neighbours.phone.watchHeading(...watch),
    geolocation: () => navigator.geolocation,
    surfaces: [map.canvas, $('labels')],
    poke: map.poke,
    toast: env.toast,
    t,
    hintHost: $('top'),
    isPhone: () => ctx.mqPhone.matches || neighbours.phone.nativeOn(),
  });
  $('ctlLocate').addEventListener('click', follow.press);
  if (ctx.q.has('debug')) Object.assign(globalThis, { __follow: follow });

  return {
    locate,
    follow,
    paintMe: marker.paintMe,
    get lastFix() {
      return lastFix;
    },
    meOnRange,
  };
}
