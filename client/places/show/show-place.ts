// Shows a place: its range, its glow, the flight there and its panel.
import { isNumber } from '../../core/foreign-json.ts';
import { regionOfLon } from '../../geo/regions.ts';
import { flyDist } from '../../map/camera/fly-dist.ts';
import type { Places } from '../../map/ports/places.ts';
import type { PlaceParts, PlacesHost } from '../places-host.ts';
import type { Glow } from './glow.ts';

/** In another range the flight begins over the place, from so much farther: no other ground is loaded. */
const APPROACH = 1.5;
/** Where a flight ends is a guess until the height there is read; it waits no longer than this. */
const LOOK_MS = 100;
const GROUND_MS = 10_000;
/** Metres by which only a hand moves the view. */
const TAKEN_M = 1;

const rad = (degrees: number) => (degrees * Math.PI) / 180;

/** The newest place wins: an older one that still waits for its ground goes no further. */
export function createShowPlace(
  ctx: PlacesHost,
  glow: Pick<Glow, 'highlightPlace'>,
  parts: Pick<PlaceParts, 'openCard'>,
): Places['showPlace'] {
  const { S, map, neighbours, overlays, runtime } = ctx;
  let newest = 0;

  /** False when somebody takes the camera before the ground under it is read. */
  async function groundIsRead(): Promise<boolean> {
    const { frame, ts } = S;
    const from = map.target();
    const untilMs = runtime.ticksMs() + GROUND_MS;
    for (;;) {
      const { x, z } = map.target();
      if (S.frame !== frame || Math.hypot(x - from.x, z - from.z) > TAKEN_M) return false;
      if (ts && !Number.isNaN(ts.heightAt(x, z))) return true;
      if (runtime.ticksMs() >= untilMs) return true;
      await new Promise<void>((look) => runtime.after(LOOK_MS, look));
    }
  }

  const show: Places['showPlace'] = async (
    place,
    { fly = true, pose = {}, fromHistory = false } = {},
  ) => {
    const id = ++newest;
    const isNewest = () => id === newest;
    if (fromHistory) overlays.quiet++;
    try {
      const { lon, lat } = place;
      const dist = isNumber(pose.d) ? pose.d : flyDist(place.kind);
      const isElsewhere = S.region !== null && !S.region.has(lon);
      if (isElsewhere) {
        void ctx.switchRegion(regionOfLon(lon), { from: { lon, lat, dist: APPROACH * dist } });
      }
      map.setLoadFocus(place);
      glow.highlightPlace(place);
      const isFree = !isElsewhere || (await groundIsRead());
      if (!isNewest()) return;
      if (fly && isFree) {
        map.flyTo(lon, lat, {
          dist,
          ...(place.kind === 'peak' && place.ele && { y: place.ele }),
          ...(isNumber(pose.tilt) && { phi: rad(pose.tilt) }),
        });
      }
      if (place.sid) neighbours.skiAreas.skiAreaLabelTap(place, isNewest);
      else if (place.wd) parts.openCard(place);
      else if (place.kind === 'hut') {
        const openCard = await neighbours.mapOv.hutCard(place);
        if (isNewest()) openCard?.();
      }
    } finally {
      if (fromHistory) overlays.quiet--;
    }
  };
  return (place, options) => neighbours.placeNav.quiet(() => show(place, options));
}
