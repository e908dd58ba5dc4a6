// Keeps the spot in view beside its panel. A point in view stays where the user put it.
import type { GroundHit } from '../ground/ground-questions.ts';
import type { SpotHost } from './host.ts';
import { aimBeside, type FreeStrip, isCovered } from './spot-places.ts';

/** CSS pixels that a point in view keeps from an edge, from the top, and from a panel. */
const FROM_EDGE = 20;
const FROM_TOP = 10;
const FROM_PANEL = 30;

/** "peek" is the phone's low sheet. */
type Form = 'peek' | 'panel';

/** The sheet may still be sliding in, so its place comes from its styles. */
function freeStrip({ $ }: SpotHost, form: Form): FreeStrip {
  const sheet = $('sheetSpot');
  const { innerWidth, innerHeight } = window;
  const bottom = Number.parseFloat(getComputedStyle(sheet).bottom);
  const peekTop = innerHeight - (Number.isFinite(bottom) ? bottom : 10) - sheet.offsetHeight;
  return {
    left: form === 'panel' ? sheet.offsetWidth + FROM_PANEL : FROM_EDGE,
    top: $('top').getBoundingClientRect().bottom + FROM_TOP,
    right: innerWidth - FROM_EDGE,
    bottom: form === 'peek' ? peekTop - FROM_PANEL : innerHeight - FROM_EDGE,
  };
}

/** At the same distance, bearing and tilt. */
function flyBeside({ S, map }: SpotHost, { x, z, h }: GroundHit, strip: FreeStrip): void {
  if (!S.frame) return;
  const dist = map.viewDistance();
  const phi = map.polarAngle(dist);
  const fov = (map.cameraFov() * Math.PI) / 180;
  const window = { w: innerWidth, h: innerHeight };
  const { right, ahead } = aimBeside(strip, { window, dist, phi, fov });
  const az = (map.cameraPose().az * Math.PI) / 180;
  const east = right * Math.cos(az) + ahead * Math.sin(az);
  const south = right * Math.sin(az) - ahead * Math.cos(az);
  const y = Number.isFinite(h) ? h : undefined;
  map.flyTo(...S.frame.toGeo(x + east, z + south), { dist, phi, y });
}

/** Once the panel has its size, if it is still `wanted`. */
export function revealBeside(
  host: SpotHost,
  hit: GroundHit,
  form: Form,
  wanted: () => boolean,
): void {
  const { S, map, runtime } = host;
  runtime.nextFrame(() => {
    if (!wanted() || !S.ts) return;
    const height = Number.isFinite(hit.h) ? hit.h : 0;
    const at = map.projectPoint(hit.x, height * S.exag, hit.z);
    const [x, y] = [((at.x + 1) / 2) * innerWidth, ((1 - at.y) / 2) * innerHeight];
    const strip = freeStrip(host, form);
    if (at.z > 1 || isCovered(x, y, strip)) flyBeside(host, hit, strip);
  });
}
