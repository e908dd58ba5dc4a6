// The ground at its finest, for whoever needs it where the camera does not look. Nothing of it is drawn or kept.
import { ancestorAt, key, SEG } from '../../geo/mercator.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import type { FinestGround } from '../../ground/ground-questions.ts';
import { loadHeights } from '../heights/load-heights.ts';
import type { SceneState } from './state.ts';

type Release = Pick<
  SceneState,
  'cov' | 'heightCodec' | 'heightRoot' | 'liveHeights' | 'releaseRead'
> & {
  readonly options: Pick<SceneState['options'], 'readRaster'>;
  metricsOf(z: number, x: number, y: number): { readonly rect: WorldRect };
};

export function finestGround(s: Release): FinestGround {
  async function heightsOf(z: number, x: number, y: number): Promise<Float32Array | undefined> {
    const held = s.liveHeights(key(z, x, y));
    if (held) return held.h;
    const { readRaster: read } = s.options;
    const request = { read, codec: s.heightCodec, tag: { what: 'route' } } as const;
    return (await loadHeights(s.heightRoot, z, x, y, request))?.h;
  }

  return {
    ready: s.releaseRead,
    levelAt: (z, x, y) => s.cov?.heightsLimit(z, x, y) ?? Number.NaN,
    async read(z, x, y) {
      for (let level = z; level >= 0; level--) {
        const tile = ancestorAt(z, x, y, level);
        const h = s.cov?.hasHeights(...tile) && (await heightsOf(...tile));
        if (!h) continue;
        const [, , width, depth] = s.metricsOf(...tile).rect;
        const [, tx, ty] = tile;
        return { z: level, x: tx, y: ty, h, texelM: [width / SEG, depth / SEG] };
      }
      return null;
    },
  };
}
