// An address may name a place where nothing is drawn: the page then opens on the range's first view.
import { PLANES_D1 } from '../../geo/view-ramps.ts';
import { groundBox } from '../../map/gestures/range-ground.ts';
import type { ShellContext } from '../shell-context.ts';

const LOOK_MS = 40;
const RELEASE_MS = 3000;

/** Answers whether it had to leave the address's view. */
export async function keepToGround({
  S,
  map,
  runtime,
}: Pick<ShellContext, 'S' | 'map' | 'runtime'>): Promise<boolean> {
  // Nothing is drawn before the terrain release is known, so this holds up nobody.
  const endMs = runtime.ticksMs() + RELEASE_MS;
  while (!S.merc?.cov && runtime.ticksMs() < endMs) {
    await new Promise<void>((look) => runtime.after(LOOK_MS, look));
  }
  const { frame, region, merc, globe } = S;
  // The overview and the globe lie under every map seen from there.
  const isFarOut = globe !== null && map.viewDistance() > PLANES_D1;
  const box = frame && region && merc?.cov && groundBox(frame, region, merc.cov);
  if (!box || isFarOut) return false;
  const { x, z } = map.target();
  const [west, north, east, south] = box;
  if (x >= west && x <= east && z >= north && z <= south) return false;
  map.homeCamera(region);
  await map.updateLOD(true);
  return true;
}
