// What the phone app adds to the map: tours and areas that are kept on the phone, and the recorder of tracks.
import { loadModule } from '../../core/load-module.ts';
import type { SavesPhone } from '../../phone/saves/phone-env.ts';
import type { TrackPhone, TrackRecorderHost } from '../../phone/track/track-recorder.ts';
import type { Sheets } from '../sheets/sheets.ts';
import type { ShellContext } from '../shell-context.ts';
import type { TourDoor } from '../tours/tour-door.ts';
import { createOfflineHost } from './offline-host.ts';

/** Either may fail to load, and the map goes on without it. */
export async function startMapParts(
  ctx: ShellContext,
  phone: SavesPhone & TrackPhone,
  sheets: Pick<Sheets, 'registerMenuPanel'>,
  tours: Pick<TourDoor, 'open' | 'editor'>,
): Promise<void> {
  const { neighbours, news } = ctx;
  const saves = async () => {
    const { initOffline } = await loadModule(() => import('../../phone/saves/init-offline.ts'));
    initOffline(createOfflineHost(ctx, sheets, tours), phone);
  };
  const track = async () => {
    const { initTrack } = await loadModule(() => import('../../phone/track/track-recorder.ts'));
    const recorder = initTrack(trackHost(ctx), phone);
    if (!recorder) return;
    neighbours.recordedTrack = recorder;
    news.ground.on('track', recorder.redrape);
  };
  await Promise.all([
    saves().catch((error) => console.warn('offline tours', error)),
    track().catch((error) => console.warn('track recording', error)),
  ]);
}

const trackHost = ({ S, env, map, runtime }: ShellContext): TrackRecorderHost => ({
  runtime,
  toast: env.toast,
  makeDraped: map.makeDraped,
  poke: map.poke,
  frame: () => S.frame,
  ts: () => S.ts,
  heightAt(lon, lat) {
    const at = S.frame?.toWorld(lon, lat);
    return (at && S.ts?.finestHeightAt(...at)) ?? Number.NaN;
  },
  flyTo: (lon, lat, dist) => map.flyTo(lon, lat, { dist }),
});
