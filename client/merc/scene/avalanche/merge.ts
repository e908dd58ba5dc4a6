// Puts together what many nodes wear of the avalanche layer, for the one that takes over to start on.
import type { Texture } from 'three';
import type { UnitRect } from '../../../geo/rectangles.ts';
import { rg8NearestTexture, rgba8NearestTexture } from '../../../ground/data-textures.ts';
import { FIELD_SIZE } from '../../field-plan.ts';
import type { MercNode } from '../../node/node.ts';
import { makeNodeTexture } from '../../node/node-textures.ts';
import type { SceneState } from '../state.ts';
import { keepAvyMemo, memoOf, WHOLE } from './nodes.ts';
import { isLive, wantsAvalanche } from './state.ts';

const TERRAIN_SIZE = 64;

interface Target {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  readonly key: string;
}

/** A square raster inside a texture's top rows, texel i of n lying at i / (n - 1). */
interface Raster {
  readonly texture: Texture;
  readonly n: number;
  readonly rect: UnitRect;
}

export function composeMergeAvalanche(
  s: SceneState,
  target: Target,
  leaving: readonly MercNode[],
): void {
  if (!wantsAvalanche(s)) return;
  const known = s.avalanche.memos.get(target.key);
  if (known && isLive(known.avyTer) && isLive(known.avyReg)) return;
  const worn = leaving.flatMap((node) => {
    const memo = memoOf(node);
    return memo ? [{ node, memo }] : [];
  });
  const regions = new Uint8Array(FIELD_SIZE * FIELD_SIZE * 4);
  const terrain = new Uint8Array(TERRAIN_SIZE * TERRAIN_SIZE * 2);
  let [regionTexels, terrainTexels] = [0, 0];
  for (const { node, memo } of worn) {
    const ofRegions = { texture: memo.avyReg, n: FIELD_SIZE, rect: memo.avyRegRect };
    const ofTerrain = { texture: memo.avyTer, n: memo.avyDim[0], rect: memo.avyTerRect };
    regionTexels += paste(regions, FIELD_SIZE, 4, ofRegions, node, target);
    terrainTexels += paste(terrain, TERRAIN_SIZE, 2, ofTerrain, node, target);
  }
  if (regionTexels < FIELD_SIZE ** 2 || terrainTexels < TERRAIN_SIZE ** 2) return;
  const regionEntry = makeNodeTexture(
    `${target.key}|avyRegMerge|${s.fields.nextId++}`,
    rgba8NearestTexture(regions, FIELD_SIZE, FIELD_SIZE),
  );
  const terrainEntry = makeNodeTexture(
    `${target.key}|avyTerMerge|${s.fields.nextId++}`,
    rg8NearestTexture(terrain, TERRAIN_SIZE, TERRAIN_SIZE),
  );
  // Remembered first: a full cache would let go of one for the other.
  keepAvyMemo(s, target.key, {
    avyTer: terrainEntry.tex,
    avyDim: [TERRAIN_SIZE, 0, 0, 0],
    avyTerRect: WHOLE,
    avyReg: regionEntry.tex,
    avyRegRect: WHOLE,
  });
  s.avalanche.regions.set(regionEntry.key, regionEntry);
  s.avalanche.seeds.set(terrainEntry.key, terrainEntry);
}

/** Copies a node's square of a raster into its place in the target's; answers how many texels. */
function paste(
  out: Uint8Array,
  size: number,
  channels: number,
  { texture, n, rect: [left, top, width, height] }: Raster,
  node: MercNode,
  target: Target,
): number {
  const { data, width: stride } = texture.image as { data?: Uint8Array; width: number };
  const parts = 2 ** (node.z - target.z);
  const side = size / parts;
  if (!data || side < 1) return 0;
  const column = (node.x - target.x * parts) * side;
  const row = (node.y - target.y * parts) * side;
  for (let j = 0; j < side; j++) {
    const y = Math.round((top + ((j + 0.5) / side) * height) * (n - 1));
    for (let i = 0; i < side; i++) {
      const x = Math.round((left + ((i + 0.5) / side) * width) * (n - 1));
      const from = (y * stride + x) * channels;
      const to = ((row + j) * size + column + i) * channels;
      for (let c = 0; c < channels; c++) out[to + c] = data[from + c];
    }
  }
  return side * side;
}
