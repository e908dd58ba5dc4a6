// Puts together what many nodes wear of the avalanche layer, for the one that takes over to start on.
import type { Texture } from 'three';
import { SEG, subRect } from '../../../geo/mercator.ts';
import type { UnitRect } from '../../../geo/rectangles.ts';
import { rg8NearestTexture, rgba8NearestTexture } from '../../../ground/data-textures.ts';
import type { MercNode } from '../../node/node.ts';
import { makeNodeTexture } from '../../node/node-textures.ts';
import { FIELD_SIZE } from '../../node-fields.ts';
import type { SceneState } from '../state.ts';
import { density, joinRegions, joinTerrain, type WornRaster } from './joined-rasters.ts';
import { keepAvyMemo, memoOf, OWN_TERRAIN_Z, WHOLE } from './nodes.ts';
import { isLive, wantsAvalanche } from './state.ts';

interface Target {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  readonly key: string;
}

export function composeMergeAvalanche(
  s: SceneState,
  target: Target,
  leaving: readonly MercNode[],
): void {
  if (!wantsAvalanche(s)) return;
  const worn = leaving.flatMap((node) => {
    const memo = memoOf(node);
    return memo ? [{ ...memo, place: subRect(node.z, node.x, node.y, target.z) }] : [];
  });
  // Shares of the target: with a gap, its ancestors' are the better start.
  const covered = worn.reduce((sum, { place: [, , width, height] }) => sum + width * height, 0);
  if (covered < 1) return;
  const slopes = worn.map(({ avyTer, avyDim: [n], avyTerRect, place }) =>
    rasterOf(avyTer, n, avyTerRect, place),
  );
  // As the node's own heights give it, or idle work where it has none: on level 12 no slope is lost.
  const most = target.z < OWN_TERRAIN_Z ? 2 * SEG : SEG;
  const gaps = Math.min(most, Math.max(...slopes.map(density)));
  const known = s.avalanche.memos.get(target.key);
  if (known && isLive(known.avyTer) && isLive(known.avyReg)) {
    const { avyDim, avyTerRect } = known;
    // Else it was seen from near only in passing, or is a part of what an ancestor had.
    if ((avyDim[0] - 1) * avyTerRect[2] >= gaps) return;
  }
  const regions = joinRegions(
    worn.map(({ avyReg, avyRegRect, place }) => rasterOf(avyReg, FIELD_SIZE, avyRegRect, place)),
    FIELD_SIZE,
  );
  const n = gaps + 1;
  const regionEntry = makeNodeTexture(
    `${target.key}|avyRegMerge|${s.fields.nextId++}`,
    rgba8NearestTexture(regions, FIELD_SIZE, FIELD_SIZE),
  );
  const terrainEntry = makeNodeTexture(
    `${target.key}|avyTerMerge|${s.fields.nextId++}`,
    rg8NearestTexture(joinTerrain(slopes, n), n, n),
  );
  // Remembered first: a full cache would let go of one for the other.
  keepAvyMemo(s, target.key, {
    avyTer: terrainEntry.tex,
    avyDim: [n, 0, 0, 0],
    avyTerRect: WHOLE,
    avyReg: regionEntry.tex,
    avyRegRect: WHOLE,
  });
  s.avalanche.regions.set(regionEntry.key, regionEntry);
  s.avalanche.seeds.set(terrainEntry.key, terrainEntry);
}

function rasterOf({ image }: Texture, n: number, rect: UnitRect, place: UnitRect): WornRaster {
  const { data, width } = image as { data: Uint8Array; width: number };
  return { bytes: data, stride: width, n, rect, place };
}
