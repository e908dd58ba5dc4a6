// Makes ground near another route dearer, so that a variant finds a way of its own.
import { eachNear } from '../search/corridor.ts';
import type { RouteGrid, XZ } from '../search/route-grid.ts';

/** World metres. */
export interface AvoidedRoute {
  readonly lines: readonly (readonly XZ[])[];
  /** How far its effect reaches, and how much dearer its own line is. */
  readonly r: number;
  readonly k: number;
  /** Where the variant leaves and rejoins it. */
  readonly free: readonly (readonly [x: number, z: number, radius: number])[];
}

/** A factor on each sample's cost, at least 1. */
export function avoidLayer(g: RouteGrid, { lines, r, k, free }: AvoidedRoute): Float32Array {
  const distance2 = new Float32Array(g.w * g.h).fill(r * r);
  for (const line of lines) {
    for (let i = 1; i < line.length; i++) {
      eachNear(g, line[i - 1]!, line[i]!, r, (at, d2) => {
        if (d2 < distance2[at]!) distance2[at] = d2;
      });
    }
  }
  const layer = distance2.map((d2) => {
    return d2 < r * r ? 1 + k * (1 - Math.sqrt(d2) / r) ** 2 : 1;
  });
  for (const [x, z, radius] of free) {
    if (!(radius > 0)) continue;
    eachNear(g, [x, z], [x, z], radius, (at, d2) => {
      const u = Math.sqrt(d2) / radius;
      const fade = u * u * (3 - 2 * u);
      layer[at] = Math.min(layer[at]!, 1 + (layer[at]! - 1) * fade);
    });
  }
  return layer;
}
