// An address may name a place where nothing is drawn: the page then opens on the range's first view.
import { isBeyondGround } from '../../map/gestures/range-ground.ts';
import type { ShellContext } from '../shell-context.ts';

const LOOK_MS = 40;
const RELEASE_MS = 3000;

/** Answers whether it had to leave the address's view. */
export async function keepToGround({
  S,
  env,
  map,
  runtime,
}: Pick<ShellContext, 'S' | 'env' | 'map' | 'runtime'>): Promise<boolean> {
  // Nothing is drawn before the terrain release is known, so this holds up nobody.
  const endMs = runtime.ticksMs() + RELEASE_MS;
  while (!S.merc?.cov && runtime.ticksMs() < endMs) {
    await new Promise<void>((look) => runtime.after(LOOK_MS, look));
  }
  const isBeyond = () => isBeyondGround(S, map.target().x, map.target().z);
  if (!isBeyond()) return false;
  // The relief of the whole range lies there, and the globe around it.
  if (S.globe && (await env.ovLoad())) return false;
  // On a slow link the page has long started by then, and somebody may have gone elsewhere.
  if (!S.region || !isBeyond()) return false;
  map.homeCamera(S.region);
  await map.updateLOD(true);
  return true;
}
