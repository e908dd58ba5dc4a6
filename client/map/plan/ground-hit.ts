// The ground that a view ray meets: that of the cells near by, of the overview beyond and far out, bent or flat.
import { Vector3 } from 'three';
import { curvedHit } from '../../geo/globe-pick.ts';
import { isBeyondGround } from '../gestures/range-ground.ts';
import type { MapContext } from '../map-context.ts';

export function createGroundHit(
  ctx: Pick<MapContext, 'env' | 'ovShowing'>,
): Pick<MapContext, 'groundHit'> {
  const { S } = ctx.env;

  return {
    groundHit(ray) {
      const { ts, ov, bend, exag } = S;
      const relief = ctx.ovShowing() ? ov?.terrain : undefined;
      if (!bend) {
        const hit = (relief ?? ts)?.intersect(ray, exag) ?? null;
        if (hit || relief || !ov?.terrain.ready) return hit;
        const beyond = ov.terrain.intersect(ray, exag);
        return beyond && isBeyondGround(S, beyond.x, beyond.z) ? beyond : null;
      }
      const heightAt = (x: number, z: number) => {
        const h = relief ? Number.NaN : (ts?.finestHeightAt(x, z) ?? Number.NaN);
        return Number.isNaN(h) ? (ov?.terrain.heightAt(x, z) ?? Number.NaN) : h;
      };
      const direction = new Vector3().copy(ray.direction).normalize();
      return curvedHit(bend, { origin: ray.origin, direction }, heightAt, exag);
    },
  };
}
