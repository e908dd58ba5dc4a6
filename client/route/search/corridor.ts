// The samples near a painted line, where its route may go.
import { nearestShare } from '../../geo/segment.ts';
import type { RouteGrid, XZ } from './route-grid.ts';

/** Squared metres from a point to a segment. */
export function segmentDistance2(x: number, z: number, [ax, az]: XZ, [bx, bz]: XZ): number {
  const t = nearestShare(x, z, ax, az, bx, bz);
  return (x - ax - t * (bx - ax)) ** 2 + (z - az - t * (bz - az)) ** 2;
}

/** Calls for each sample within `radius` metres of the segment, with its squared distance. */
export function eachNear(
  { w, h, x0, z0, dx, dz }: RouteGrid,
  a: XZ,
  b: XZ,
  radius: number,
  visit: (index: number, distance2: number) => void,
): void {
  const span = (from: number, to: number, origin: number, step: number, count: number) => [
    Math.max(0, Math.floor((Math.min(from, to) - radius - origin) / step)),
    Math.min(count - 1, Math.ceil((Math.max(from, to) + radius - origin) / step)),
  ];
  const [c0 = 0, c1 = 0] = span(a[0], b[0], x0, dx, w);
  const [r0 = 0, r1 = 0] = span(a[1], b[1], z0, dz, h);
  for (let r = r0; r <= r1; r++) {
    for (let c = c0; c <= c1; c++) {
      const distance2 = segmentDistance2(x0 + c * dx, z0 + r * dz, a, b);
      if (distance2 <= radius * radius) visit(r * w + c, distance2);
    }
  }
}

/** 1 for each sample near the line; `radii`: metres, one a point. */
export function corridor(g: RouteGrid, line: readonly XZ[], radii: readonly number[]): Uint8Array {
  const mask = new Uint8Array(g.w * g.h);
  for (const [k, point] of line.entries()) {
    const before = Math.max(0, k - 1);
    const radius = Math.max(radii[before]!, radii[k]!);
    eachNear(g, line[before]!, point, radius, (i) => {
      mask[i] = 1;
    });
  }
  return mask;
}
