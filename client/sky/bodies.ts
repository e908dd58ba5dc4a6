// Sun and moon over a place at an instant.
import type { Vector3 } from 'three';
import { moonIllumination, moonPosition } from '../core/days/moon.ts';
import { type SkyPosition, sunPosition } from '../core/days/sun-position.ts';
import type { SkyBodies } from '../map/ports/sky.ts';

const RAD = Math.PI / 180;

export const bodiesAt = (ms: number, lat: number, lon: number): SkyBodies => ({
  sun: sunPosition(ms, lat, lon),
  moon: { ...moonPosition(ms, lat, lon), ...moonIllumination(ms) },
});

/** The unit vector toward a body: x east, y up, z south. */
export function towards({ az, el }: Readonly<SkyPosition>, out: Vector3): Vector3 {
  const level = Math.cos(el * RAD);
  return out.set(Math.sin(az * RAD) * level, Math.sin(el * RAD), -Math.cos(az * RAD) * level);
}
