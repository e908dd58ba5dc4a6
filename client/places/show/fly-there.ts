// Flies to a place, whichever range it lies in.
import { regionOfLon } from '../../geo/regions.ts';
import { isBeyondGround } from '../../map/gestures/range-ground.ts';
import type { Places } from '../../map/ports/places.ts';
import type { PlacesHost } from '../places-host.ts';

/** In another range the flight begins over the place, from so much farther: no other ground is loaded. */
const APPROACH = 1.5;
/** Where a flight ends is a guess until the height there is read; it waits no longer than this. */
const LOOK_MS = 100;
const GROUND_MS = 10_000;
/** Metres by which only a hand moves the view. */
const TAKEN_M = 1;

/** The newest flight wins: an older one that still waits for its ground goes no further. */
export function createFlyThere(
  host: Pick<PlacesHost, 'S' | 'map' | 'runtime' | 'switchRegion'>,
): Places['flyThere'] {
  const { S, map, runtime } = host;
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
      if (isBeyondGround(S, x, z) || runtime.ticksMs() >= untilMs) return true;
      await new Promise<void>((look) => runtime.after(LOOK_MS, look));
    }
  }

  return async (lon, lat, options) => {
    const id = ++newest;
    const isElsewhere = S.region !== null && !S.region.has(lon);
    if (isElsewhere) {
      const from = { lon, lat, dist: APPROACH * options.dist };
      void host.switchRegion(regionOfLon(lon), { from });
    }
    // What the caller wants loaded first is said before the flight drops the rest.
    const isFree = await (!isElsewhere || groundIsRead());
    if (isFree && id === newest) map.flyTo(lon, lat, options);
  };
}
