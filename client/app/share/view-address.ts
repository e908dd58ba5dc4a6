// The address of the view on the screen: for the Share button, and for starting anew on the same view.
import { slugFromPath } from '../../core/address/place-slug.ts';
import { BASE, stateUrl, urlState } from '../../core/address/urlstate.ts';
import { OV_DEFAULT, type OverlayId } from '../../core/address/viewhash.ts';
import { afterQuiet } from '../../core/after-quiet.ts';
import type { ShellContext } from '../shell-context.ts';
import { isSeenByAll, lookPast } from './place-in-window.ts';

const REST_MS = 600;
/** From this bend on the picture is the globe. */
const GLOBE_K = 0.5;
/** Whoever has a place's panel open moves the map a little, and still means the place. In camera distances. */
const NUDGE = 0.1;

/** Label groups are on unless somebody says otherwise. */
const isOnByDefault = (id: string) => id.startsWith('lbl-') || OV_DEFAULT[id as OverlayId];

export function createViewAddress(ctx: ShellContext) {
  const { S, runtime } = ctx;
  let isArmed = false;
  /** The open place, and how closely the map has looked at it since. */
  let closest = { anchor: urlState.anchor, past: Number.POSITIVE_INFINITY };

  function noteLook(): void {
    const { anchor } = urlState;
    if (anchor !== closest.anchor) closest = { anchor, past: Number.POSITIVE_INFINITY };
    if (anchor) closest.past = Math.min(closest.past, lookPast(ctx, anchor));
  }

  /** Its panel is what people share, until they go on with the map. */
  function isPlaceShown(): boolean {
    const { anchor } = urlState;
    if (!anchor) return true; // nothing is known of it yet
    noteLook();
    const isLeft = lookPast(ctx, anchor) > closest.past + NUDGE;
    return (ctx.overlays.open.size > 0 && !isLeft) || isSeenByAll(ctx, anchor);
  }

  function viewUrl(): URL {
    const address = stateUrl();
    ctx.setLayerParams(address);
    const { searchParams } = address;
    const put = (key: string, value: string | null) => {
      if (value === null) searchParams.delete(key);
      else searchParams.set(key, value);
    };
    put('bg', ctx.env.season.mode === 'topo' ? 'topo' : null);
    for (const [id, isOn] of Object.entries(ctx.neighbours.mapOv.shareState())) {
      put(id, isOn === isOnByDefault(id) ? null : isOn ? '1' : '0');
    }
    put('region', S.region?.id ?? null);
    const namesPlace = slugFromPath(address.pathname, BASE) !== null;
    if (namesPlace && !isPlaceShown()) address.pathname = BASE;
    const { lon, lat, d, az, tilt } = ctx.map.cameraPose();
    put('lon', lon.toFixed(4));
    put('lat', lat.toFixed(4));
    put('d', d.toFixed(0));
    put('az', az.toFixed(0));
    put('tilt', tilt.toFixed(1));
    return address;
  }

  function writeCameraUrl(): void {
    if (!isArmed || !S.frame) return;
    urlState.set('region', S.region?.id ?? null);
    const pose = ctx.map.cameraPose();
    urlState.setCamera(pose);
    const isFar = ctx.map.ovShowing() || S.gk > GLOBE_K;
    if (!isFar) ctx.neighbours.phone.keepView(pose);
  }

  const writeLater = afterQuiet(runtime, REST_MS, writeCameraUrl);
  ctx.map.onCameraChange(() => {
    noteLook();
    if (isArmed) writeLater();
  });

  /** Where the start put the camera is no news: only moves from now on are written. */
  function armCameraUrl(): void {
    isArmed = true;
  }

  return {
    viewUrl,
    armCameraUrl,
    nameCamera(): void {
      armCameraUrl();
      writeLater();
    },
  };
}
