// From far out the flat map is bent onto a globe around the point looked at. Everything keeps working in
// the range's flat frame; only the picture is bent, by one function for vertices, labels and picks.

import type { Frame } from './frame.ts';
import { metresPerLon } from './frame.ts';
import type { GeoBox } from './rectangles.ts';
import { smoothstep } from './smoothstep.ts';

export const EARTH_R = 6_371_000;
/** View distances in metres where the bend starts, where it is full, and beyond which nobody zooms out. */
const GLOBE_D0 = 500_000;
const GLOBE_D1 = 4_500_000;
export const GLOBE_MAX_D = 16_000_000;
/** Metres outside a range's overview where the bend is full at any distance, and the closest view there. */
const OFF_D1 = 600_000;
export const OFF_MIN_D = 400_000;
/** The frame degenerates at the poles. */
export const GLOBE_LAT_MAX = 82;

/** How one frame is bent. A flat map has none. */
export interface BendParams {
  /** From 0, flat, to 1, the true globe. */
  readonly k: number;
  /** The point looked at, in metres of the range's frame, and its latitude in radians. */
  readonly xT: number;
  readonly zT: number;
  readonly phiT: number;
  /** Metres of the frame a radian, east and north. */
  readonly mx: number;
  readonly my: number;
}

interface Point {
  x: number;
  y: number;
  z: number;
}

const DEG = 180 / Math.PI;

const eased = (t: number): number => smoothstep(t, 0, 1);

export const globeKDist = (distM: number): number =>
  distM > GLOBE_D0 ? eased(Math.log(distM / GLOBE_D0) / Math.log(GLOBE_D1 / GLOBE_D0)) : 0;

/** The bend that a look away from the range's overview forces. */
export const globeKOff = (outsideM = 0): number => eased(outsideM / OFF_D1);

/** Metres to a box's edge, 0 inside. A degree north is as long as in the page's distances, not as in a range's frame. */
export function outsideBoxM(lon: number, lat: number, box?: GeoBox | null): number {
  if (!box) return 0;
  const [w, s, e, n] = box;
  const east = Math.max(w - lon, 0, lon - e) * metresPerLon(lat);
  return Math.hypot(east, Math.max(s - lat, 0, lat - n) * 110_570);
}

export function curveParams(frame: Frame, xT: number, zT: number, k: number): BendParams {
  const [, lat] = frame.toGeo(xT, zT);
  return { k, xT, zT, phiT: lat / DEG, mx: frame.kx * DEG, my: frame.ky * DEG };
}

/**
 * Bends a point in place. Offsets and half angles keep what would cancel near the point looked at apart,
 * for the shader's 32 bits.
 */
export function curve<P extends Point>(bend: BendParams | null | undefined, p: P): P {
  if (!bend || !(bend.k > 0)) return p;
  const { k, xT, zT, phiT, mx, my } = bend;
  const dl = (p.x - xT) / mx;
  const dp = -(p.z - zT) / my;
  const cph = Math.cos(phiT + dp);
  const sl2 = Math.sin(dl / 2) ** 2;
  const east = cph * Math.sin(dl);
  const north = Math.sin(dp) + 2 * cph * Math.sin(phiT) * sl2;
  const upLess1 = -2 * Math.sin(dp / 2) ** 2 - 2 * cph * Math.cos(phiT) * sl2;
  const r = EARTH_R + p.y;
  p.x += (xT + r * east - p.x) * k;
  p.z += (zT - r * north - p.z) * k;
  p.y += (EARTH_R * upLess1 + p.y * (1 + upLess1) - p.y) * k;
  return p;
}

/** GLSL: `vec3 curveWorld(vec3 p)`, and the uniforms of the bend, `curvA.w` its strength. */
export const CURVE_GLSL = `uniform vec4 curvA;
uniform vec2 curvB;
const float EARTH_R = ${EARTH_R.toFixed(1)};
vec3 curveWorld(vec3 p) {
  if (curvA.w <= 0.0) return p;
  float dl = (p.x - curvA.x) * curvB.x;
  float dp = -(p.z - curvA.y) * curvB.y;
  float cph = cos(curvA.z + dp);
  float sl = sin(0.5 * dl);
  float sp = sin(0.5 * dp);
  float east = cph * sin(dl);
  float north = sin(dp) + 2.0 * cph * sin(curvA.z) * sl * sl;
  float upLess1 = -2.0 * sp * sp - 2.0 * cph * cos(curvA.z) * sl * sl;
  float r = EARTH_R + p.y;
  vec3 q = vec3(curvA.x + r * east, EARTH_R * upLess1 + p.y * (1.0 + upLess1), curvA.y - r * north);
  return mix(p, q, curvA.w);
}`;

interface CurveUniforms {
  readonly curvA?: {
    value: { w: number; set(x: number, y: number, z: number, w: number): unknown };
  };
  readonly curvB?: { value: { set(x: number, y: number): unknown } };
}

export function setCurveUniforms({ curvA, curvB }: CurveUniforms, bend?: BendParams | null): void {
  if (!curvA) return;
  if (!bend || !(bend.k > 0)) {
    curvA.value.w = 0;
    return;
  }
  curvA.value.set(bend.xT, bend.zT, bend.phiT, bend.k);
  curvB?.value.set(1 / bend.mx, 1 / bend.my);
}

/** The flat place under a point of the true globe, and its height above the sphere. */
export function uncurveSphere({ xT, zT, phiT, mx, my }: BendParams, q: Readonly<Point>) {
  const [cx, cy, cz] = [q.x - xT, q.y + EARTH_R, q.z - zT];
  const r = Math.hypot(cx, cy, cz);
  const [east, up, north] = [cx / r, cy / r, -cz / r];
  const [sT, cT] = [Math.sin(phiT), Math.cos(phiT)];
  const lat = Math.asin(Math.min(1, Math.max(-1, north * cT + up * sT)));
  return {
    x: xT + Math.atan2(east, up * cT - north * sT) * mx,
    z: zT - (lat - phiT) * my,
    h: r - EARTH_R,
  };
}

/** Whether a bent point lies on the near side of the Earth; always on a nearly flat map. */
export function facesCamera(
  bend: BendParams | null | undefined,
  p: Readonly<Point>,
  camera: Readonly<Point>,
): boolean {
  if (!bend || bend.k < 0.3) return true;
  const { k, xT, zT } = bend;
  const up = (p.y + EARTH_R) * k + (1 - k) * EARTH_R;
  return (
    (p.x - xT) * k * (camera.x - p.x) + up * (camera.y - p.y) + (p.z - zT) * k * (camera.z - p.z) >
    0
  );
}

/** The look point moved onto the usable Earth; null when it needs no change. */
export function wrapTarget(frame: Frame, x: number, z: number): [x: number, z: number] | null {
  const [lon, lat] = frame.toGeo(x, z);
  const usable = Math.min(GLOBE_LAT_MAX, Math.max(-GLOBE_LAT_MAX, lat));
  const wrapped = lon > 180 ? lon - 360 : lon < -180 ? lon + 360 : lon;
  return usable === lat && wrapped === lon ? null : frame.toWorld(wrapped, usable);
}
