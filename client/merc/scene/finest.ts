// The ground at its finest, for whoever needs it where the camera does not look. Nothing of it is drawn or kept.
import { heightsOf } from '../../core/raster/height-stack.ts';
import { ancestorAt, key, SEG } from '../../geo/mercator.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import type { FinestGround } from '../../ground/ground-questions.ts';
import { loadMetres, type MetresRead } from '../heights/load-heights.ts';
import type { SceneState } from './state.ts';

type Release = Pick<
  SceneState,
  'cov' | 'heightCodec' | 'heightRoot' | 'liveHeights' | 'releaseRead'
> & {
  readonly options: Pick<SceneState['options'], 'readHeights' | 'readRaster'>;
  metricsOf(z: number, x: number, y: number): { readonly rect: WorldRect };
};

export function finestGround(s: Release): FinestGround {
  const { readRaster } = s.options;
  const readOne: MetresRead = async (url, request) =>
    heightsOf(await readRaster(url, { ...request, out: 'codes' }));
  const { readHeights: read = readOne } = s.options;

  const metresAt = async (z: number, x: number, y: number) =>
    s.liveHeights(key(z, x, y))?.h ??
    loadMetres(s.heightRoot, z, x, y, { read, codec: s.heightCodec });

  return {
    ready: s.releaseRead,
    levelAt: (z, x, y) => s.cov?.heightsLimit(z, x, y) ?? Number.NaN,
    async read(z, x, y) {
      for (let level = z; level >= 0; level--) {
        const tile = ancestorAt(z, x, y, level);
        const h = s.cov?.hasHeights(...tile) && (await metresAt(...tile));
        if (!h) continue;
        const [, , width, depth] = s.metricsOf(...tile).rect;
        const [, tx, ty] = tile;
        return { z: level, x: tx, y: ty, h, texelM: [width / SEG, depth / SEG] };
      }
      return null;
    },
  };
}
