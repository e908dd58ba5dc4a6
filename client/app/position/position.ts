// Where the user is: the locate button, the dot on the map, and the map that follows them.
import { t } from '../../core/language/i18n.ts';
import { createFollow, type Follow } from '../../map/follow/follow.ts';
import { getFix, type PositionFix, REMEMBERED_MS } from '../../map/follow/position-fix.ts';
import type { Landing } from '../ranges/landing.ts';
import type { ShellContext } from '../shell-context.ts';
import { type Coverage, isOnForecast } from './coverage.ts';
import { watchLeave } from './leave.ts';
import { createLocate, type Locate } from './locate.ts';
import { createMeMarker, type MeMarker } from './me-marker.ts';

/** Frame metres; null off the range on the screen. */
type MeOnRange = (fix: Pick<PositionFix, 'lon' | 'lat'> | null) => { x: number; z: number } | null;

/** By then a skier is on another slope. */
const PRESENT_MS = 60_000;
/** A device that follows its user looks again so long before. */
const SPARE_MS = 10_000;

export interface Position {
  readonly locate: Locate;
  readonly follow: Follow;
  readonly paintMe: () => void;
  /** Null before the device has told one. Never stored, nor written into the address. */
  readonly lastFix: PositionFix | null;
  /** The same while it tells where the user is, and not where they were. */
  readonly presentFix: PositionFix | null;
  readonly dotAt: MeMarker['dotAt'];
  /** One that somebody else has asked for. It never moves the view, nor switches the range. */
  moveMe(fix: PositionFix): void;
}

export function createPosition(
  ctx: ShellContext,
  parts: Pick<Landing, 'landAt'> & { readonly coverage: Coverage },
): Position {
  const { $, S, env, map, neighbours, runtime } = ctx;
  const leave = watchLeave();
  let lastFix: PositionFix | null = null;
  /** By the device's clock, which may differ from that of the satellites. */
  let heardMs = 0;
  let cancelAging = () => {};
  /** The last fix was an old one, as the first often is. */
  let isRemembered = false;

  const isPresent = () => Math.abs(runtime.nowMs() - heardMs) < PRESENT_MS;
  const marker = createMeMarker(ctx, { isPresent, headingLive: () => follow.headingLive() });

  function hear(fix: PositionFix): void {
    const isKnown = fix.fixAt !== null && fix.fixAt === lastFix?.fixAt;
    lastFix = fix;
    if (!meOnRange(fix)) marker.remove();
    if (isKnown) return;
    const isOld = fix.fixAt !== null && runtime.nowMs() - fix.fixAt > REMEMBERED_MS;
    // Once only: the clocks of device and satellites may differ.
    isRemembered = isOld && !isRemembered && !isPresent();
    if (isRemembered) return;
    heardMs = runtime.nowMs();
    cancelAging();
    cancelAging = runtime.after(PRESENT_MS - SPARE_MS, age);
    void leave.noteFix();
  }

  /** Whoever wants to know why it fails presses the button. */
  function lookAgain(): void {
    if (!leave.isOver()) getFix().then(moveMe, () => {});
  }

  function age(): void {
    cancelAging = runtime.after(SPARE_MS, map.poke);
    // Of a device that lies still, such as a laptop, a watch hears nothing.
    if (follow.state !== 'off' && !document.hidden) lookAgain();
  }

  const meOnRange: MeOnRange = (fix) => {
    if (!fix || !S.frame) return null;
    const { lon, lat } = fix;
    const cov = parts.coverage(lon, lat);
    if (!cov || !isOnForecast(cov) || cov.region !== S.region?.id) return null;
    const [x, z] = S.frame.toWorld(lon, lat);
    return { x, z };
  };

  function moveMe(fix: PositionFix): void {
    hear(fix);
    const at = meOnRange(fix);
    if (!at) return;
    if (marker.isThere) marker.move(at.x, at.z, fix.acc);
    else marker.dropMeMarker(at.x, at.z, fix.acc);
    map.poke();
  }

  /** Who has gone on with the phone in the pocket would read another slope's danger under the dot. */
  document.addEventListener('visibilitychange', () => {
    if (document.hidden || !lastFix) return;
    if (!isPresent()) {
      marker.remove();
      map.poke();
    }
    lookAgain();
  });

  const locate = createLocate(ctx, {
    ...parts,
    getFix,
    onFix: hear,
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
    flight: () => map.fly,
    departures: map.departures,
    onHeading: marker.onHeading,
    watchHeading: (...watch) => neighbours.phone.watchHeading(...watch),
    geolocation: () => navigator.geolocation,
    surfaces: [map.canvas, $('labels')],
    wake: map.wake,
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
    dotAt: marker.dotAt,
    get lastFix() {
      return lastFix;
    },
    get presentFix() {
      return isPresent() ? lastFix : null;
    },
    moveMe,
  };
}
