// What the phone app adds to the map: tours and areas that are kept on the phone, the recorder of tracks, and newer
// builds of the page itself.
import { loadModule } from '../../core/load-module.ts';
import { measuredHeightAt } from '../../ground/readouts/measured-height.ts';
import { fixOf, type PositionFix } from '../../map/follow/position-fix.ts';
import type { StartedPhone } from '../../phone/start.ts';
import type { TrackRecorderHost } from '../../phone/track/track-recorder.ts';
import type { Sheets } from '../sheets/sheets.ts';
import type { ShellContext } from '../shell-context.ts';
import { showRangeOf } from '../tours/show-range.ts';
import type { TourDoor } from '../tours/tour-door.ts';
import { createOfflineHost } from './offline-host.ts';

/** Any of them may fail to load, and the map goes on without it. */
export async function startMapParts(
  ctx: ShellContext,
  phone: StartedPhone['parts'],
  sheets: Pick<Sheets, 'registerMenuPanel'>,
  tours: Pick<TourDoor, 'openKeptTour' | 'openPublished'>,
): Promise<void> {
  const { neighbours } = ctx;
  const saves = async () => {
    const { initOffline } = await loadModule(() => import('../../phone/saves/init-offline.ts'));
    tellDevelopers({ offlineTours: initOffline(createOfflineHost(ctx, sheets, tours), phone) });
  };
  const code = async () => {
    const { bundledPage, site } = neighbours.phone;
    if (!bundledPage()) return;
    const { initAppCodeUpdater } = await loadModule(() => import('../../phone/code/app-code.ts'));
    const start = { bootMs: 0, userTouched: phone.isTouched };
    initAppCodeUpdater(start, { ...phone, runtime: ctx.runtime, channel: site });
  };
  await Promise.all([
    saves().catch((error) => console.warn('offline tours', error)),
    code().catch((error) => console.warn('newer builds', error)),
  ]);
}

/** May be there before the map is: what it tells waits for `shown`. */
export async function startTrack(
  ctx: ShellContext,
  phone: StartedPhone['parts'],
  shown: Promise<unknown>,
  moveMe: (fix: PositionFix) => void,
): Promise<void> {
  const { initTrack } = await loadModule(() => import('../../phone/track/track-recorder.ts'));
  const recorder = initTrack(
    { ...trackHost(ctx, shown), heard: (position) => moveMe(fixOf(position)) },
    phone,
  );
  if (recorder) tellDevelopers({ track: recorder });
}

const tellDevelopers = (part: object) => Object.assign(globalThis.velmoraNative ?? {}, part);

const trackHost = (
  ctx: ShellContext,
  shown: Promise<unknown>,
): Omit<TrackRecorderHost, 'heard'> => {
  const { $, S, env, map, runtime, makeWay } = ctx;
  return {
    runtime,
    toast: (...said) => void shown.then(() => env.toast(...said)),
    makeDraped: map.makeDraped,
    poke: map.poke,
    frame: () => S.frame,
    ts: () => S.ts,
    heightAt(lon, lat) {
      const at = S.frame?.toWorld(lon, lat);
      return at ? measuredHeightAt(S.ts, ...at) : Number.NaN;
    },
    flyTo: (...to) => map.flyTo(...to),
    clearFor(at) {
      makeWay();
      showRangeOf(ctx, at);
      const { clientWidth: W, clientHeight: H } = map.canvas;
      const boxOf = (id: 'top' | 'bar' | 'ctlLayers' | 'layerMenu' | 'ctlNorth') =>
        $(id).getBoundingClientRect();
      const t = boxOf('top').bottom;
      // A phone held upright has a button above the bar.
      const b = Math.min(boxOf('bar').top, boxOf('ctlLayers').top || H);
      // Wider windows have panels at both sides, and a phone on its side has a tour's at the right.
      const l = boxOf('layerMenu').right;
      const r = boxOf('ctlNorth').left || W;
      return { fovDeg: map.camera.fov, W, H, rect: { l, t, r, b }, exag: S.exagUser };
    },
  };
};
