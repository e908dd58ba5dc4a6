// Lays relief and camera down as the view's distance grows, and raises them again. The distance alone sets
// the goal; what is shown follows with an ease, so that a turn of the wheel can be watched.
import { MathUtils, Spherical, Vector3 } from 'three';
import { frameShares } from '../../geo/ease.ts';
import { cameraRamps, ovExag } from '../../geo/view-ramps.ts';
import { HOME_PHI } from '../camera/flights.ts';
import type { MapContext } from '../map-context.ts';
import { carriedTo } from './look-height.ts';
import { flatOfTilt, keptTilt, LANDSCAPE, type Lie, wantedTilt } from './tilt.ts';

const TAU_MS = 260;
const LONGEST_MS = 100;
const SETTLED = 1e-3;
/** Radians that nobody sees, and those that only a hand on the map can have made. */
const SAME_TILT = 1e-5;
const TILTED = 0.02;
/** From this flatness on the user's tilt no longer counts. */
const TILT_HELD = 0.8;
/** From this flatness on a link's tilt, in whole degrees, no longer tells the one that it came from. */
const TILT_TOLD = 0.95;
/** Radians: the greatest tilt that comes to rest there. */
const STEEPEST_ON_MAP = 0.4;

const easeTo = (from: number, to: number, share: number): number =>
  Math.abs(to - from) <= SETTLED ? to : MathUtils.lerp(from, to, share);

type CollapseShare = Pick<
  MapContext,
  | 'flatCur'
  | 'lookExag'
  | 'exagAt'
  | 'settleRelief'
  | 'keepTilt'
  | 'collapse'
  | 'captureView'
  | 'restoreView'
>;

export function createCollapse(ctx: MapContext): CollapseShare {
  const { camera, controls, env } = ctx;
  const { S } = env;
  const offset = new Vector3();
  const around = new Spherical();
  const shareOf = frameShares(TAU_MS, LONGEST_MS);
  const lie: Lie = { ...LANDSCAPE };

  const exagOf = (flat: number, d: number) =>
    S.exagUser * (1 - flat) * (S.ov ? ovExag(d, S.ov.exagMax) : 1);
  const exagAt = (d: number) => exagOf(cameraRamps(d).flat, d);

  function showExag(exag: number): void {
    S.exag = exag;
    if (S.ts) S.ts.shared.exag.value = exag;
    env.refreshStationHeights();
  }

  /** Shows the relief so high, and lets the ground carry camera and look point. */
  function raiseTo(exag: number, d: number): boolean {
    if (exag === S.exag && ctx.lookExag >= exag) return false;
    const { x, z } = controls.target;
    const groundM =
      S.ov && ctx.ovShowing(d) ? S.ov.terrain.heightAt(x, z) : ctx.cameraGroundAt(x, z);
    const isKnown = !Number.isNaN(groundM);
    if (isKnown) {
      const look = carriedTo(ctx.lookExag, S.exag, exag);
      const riseM = groundM * (look - ctx.lookExag);
      camera.position.y += riseM;
      controls.target.y += riseM;
      ctx.lookExag = look;
    }
    if (exag === S.exag) return isKnown;
    showExag(exag);
    return true;
  }

  /** Keeps distance and bearing; answers whether anything moved. */
  function tiltTo(tilt: number): boolean {
    around.setFromVector3(offset.subVectors(camera.position, controls.target));
    if (Math.abs(around.phi - tilt) <= SAME_TILT) return false;
    around.phi = tilt;
    camera.position.copy(controls.target).add(offset.setFromSpherical(around));
    camera.lookAt(controls.target);
    return true;
  }

  /** A camera that begins on the flat map or in the overview has no landscape's tilt to go back to. */
  function enteringTilt(tilt: number): number {
    if (lie.flat === 0) return HOME_PHI;
    if (lie.flat < TILT_HELD || tilt > STEEPEST_ON_MAP) return tilt;
    return lie.flat < TILT_TOLD ? keptTilt(tilt, lie.flat, controls.maxPolarAngle) : HOME_PHI;
  }

  const hasBeenTilted = (tilt: number) =>
    ctx.isOrbiting() || (lie.set !== null && Math.abs(tilt - lie.set) > TILTED);

  /** The tilt to go back to, for a camera on its way down, or over the flat map. */
  function tiltToKeep(tilt: number, isFree: boolean): number {
    if (lie.kept === null) return enteringTilt(tilt);
    const isTaken = isFree && lie.flat < TILT_HELD && hasBeenTilted(tilt);
    return isTaken ? keptTilt(tilt, lie.flat, controls.maxPolarAngle) : lie.kept;
  }

  function collapse(now: number): boolean {
    const d = ctx.viewDistance();
    const share = env.REDUCED ? 1 : shareOf(now);
    const ramps = cameraRamps(d);
    const { near, far, flat, tiltFree } = ramps;
    const tilt = ctx.polarAngle(d);
    const hasNewTilt = lie.isTiltNew && !ctx.fly;
    if (hasNewTilt && !tiltFree && far === 0) {
      // A tilted view of the flat map lies down from where it is, not in one frame.
      lie.kept ??= enteringTilt(tilt);
      lie.flat = flatOfTilt(tilt, lie.kept);
    }
    ctx.flatCur = easeTo(ctx.flatCur, flat, share);
    lie.flat = easeTo(lie.flat, near, share);
    const isEasing = ctx.flatCur !== flat || lie.flat !== near;
    const hasChanged = raiseTo(exagOf(ctx.flatCur, d), d) || isEasing;
    if (ctx.fly) return hasChanged;

    if (hasNewTilt && tiltFree) {
      lie.flat = flat;
      lie.kept = keptTilt(tilt, flat, controls.maxPolarAngle);
    }
    lie.isTiltNew = false;
    if (lie.flat === 0 && far === 0) {
      const { kept } = lie;
      Object.assign(lie, LANDSCAPE);
      return (kept !== null && tiltTo(kept)) || hasChanged;
    }
    lie.kept = tiltToKeep(tilt, tiltFree);
    lie.set = wantedTilt(lie.kept, lie.flat, ramps, S.gk, controls.minPolarAngle);
    return tiltTo(lie.set) || hasChanged;
  }

  return {
    flatCur: 0,
    lookExag: 1,
    exagAt,
    collapse,

    keepTilt() {
      lie.isTiltNew = true;
    },

    settleRelief(d) {
      const { near, flat, tiltFree } = cameraRamps(d);
      ctx.flatCur = flat;
      if (flat === 0) Object.assign(lie, LANDSCAPE);
      lie.flat = near;
      lie.isTiltNew = tiltFree;
      ctx.lookExag = exagAt(d);
      if (ctx.lookExag !== S.exag) showExag(ctx.lookExag);
    },

    captureView(keepPlace) {
      const { target } = controls;
      return {
        at: keepPlace && S.frame ? S.frame.toGeo(target.x, target.z) : null,
        y: target.y,
        offset: camera.position.clone().sub(target),
        relief: { exag: S.exag, lookExag: ctx.lookExag, flat: ctx.flatCur, lie: { ...lie } },
      };
    },

    restoreView({ at, y, offset: toCamera, relief }) {
      if (!at || !S.frame) return;
      const [x, z] = S.frame.toWorld(...at);
      controls.target.set(x, y, z);
      camera.position.copy(controls.target).add(toCamera);
      ctx.flatCur = relief.flat;
      Object.assign(lie, relief.lie);
      ctx.lookExag = relief.lookExag;
      showExag(relief.exag);
      ctx.takePose();
    },
  };
}
