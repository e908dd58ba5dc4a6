// Where a view ray meets the bent ground. The bend has no inverse in closed form while it is partial, so
// the place is sought by Newton steps across the ray.
import { type BendParams, curve, EARTH_R, facesCamera, uncurveSphere } from './globe-bend.ts';

interface Vector {
  readonly x: number;
  readonly y: number;
  readonly z: number;
}

export interface ViewRay {
  readonly origin: Vector;
  /** Of length 1. */
  readonly direction: Vector;
}

export interface GroundHit {
  /** Of the flat frame. */
  readonly x: number;
  readonly z: number;
  /** The ground's height there in metres, not exaggerated. */
  readonly h: number;
}

const MAX_STEPS = 8;

const dot = (a: Vector, b: Vector) => a.x * b.x + a.y * b.y + a.z * b.z;
const cross = (a: Vector, b: Vector): Vector => ({
  x: a.y * b.z - a.z * b.y,
  y: a.z * b.x - a.x * b.z,
  z: a.x * b.y - a.y * b.x,
});

/** Null beside the Earth, behind the camera and on the far side. `exag` is that of the picture. */
export function curvedHit(
  bend: BendParams,
  ray: ViewRay,
  heightAt?: ((x: number, z: number) => number) | null,
  exag = 1,
): GroundHit | null {
  const seed = onSphere(bend, ray) ?? (bend.k < 1 ? onSeaPlane(ray) : null);
  if (!seed) return null;
  const { origin: o, direction: d } = ray;
  const height = (x: number, z: number) => {
    const h = heightAt?.(x, z) ?? 0;
    return Number.isFinite(h) ? Math.max(0, h) : 0;
  };

  const across = cross(d, Math.abs(d.y) < 0.9 ? { x: 0, y: 1, z: 0 } : { x: 1, y: 0, z: 0 });
  const length = Math.sqrt(dot(across, across));
  const u = { x: across.x / length, y: across.y / length, z: across.z / length };
  const w = cross(d, u);
  /** How far the bent ground of a place lies off the ray, and along it. */
  const missAt = (x: number, z: number) => {
    const p = curve(bend, { x, y: height(x, z) * exag, z });
    const r = { x: p.x - o.x, y: p.y - o.y, z: p.z - o.z };
    return { p, u: dot(r, u), w: dot(r, w), along: dot(r, d) };
  };

  let { x, z } = seed;
  const distM = Math.hypot(x - o.x, o.y, z - o.z);
  const step = Math.max(1, distM * 1e-5);
  let miss = missAt(x, z);
  for (let n = 0; n < MAX_STEPS && Math.hypot(miss.u, miss.w) > Math.max(0.5, distM * 1e-6); n++) {
    const east = missAt(x + step, z);
    const south = missAt(x, z + step);
    const [ux, uz] = [(east.u - miss.u) / step, (south.u - miss.u) / step];
    const [wx, wz] = [(east.w - miss.w) / step, (south.w - miss.w) / step];
    const determinant = ux * wz - uz * wx;
    if (!(Math.abs(determinant) > 1e-12)) return null;
    x -= (miss.u * wz - miss.w * uz) / determinant;
    z -= (miss.w * ux - miss.u * wx) / determinant;
    miss = missAt(x, z);
  }
  const isHit =
    Math.hypot(miss.u, miss.w) < Math.max(50, distM * 2e-4) &&
    miss.along >= 0 &&
    facesCamera(bend, miss.p, o);
  return isHit ? { x, z, h: height(x, z) } : null;
}

/** Of the true globe, which a slight bend does not come near. */
function onSphere(bend: BendParams, { origin: o, direction: d }: ViewRay) {
  if (bend.k < 0.5) return null;
  const c = { x: o.x - bend.xT, y: o.y + EARTH_R, z: o.z - bend.zT };
  const b = dot(c, d);
  const t = -b - Math.sqrt(b * b - dot(c, c) + EARTH_R ** 2);
  return t >= 0
    ? uncurveSphere(bend, { x: o.x + t * d.x, y: o.y + t * d.y, z: o.z + t * d.z })
    : null;
}

function onSeaPlane({ origin: o, direction: d }: ViewRay) {
  if (d.y >= -1e-6) return null;
  return { x: o.x - (o.y / d.y) * d.x, z: o.z - (o.y / d.y) * d.z };
}
