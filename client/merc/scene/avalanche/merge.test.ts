import { MathUtils, type Texture, Vector4 } from 'three';
import { expect, test } from 'vitest';
import { decodeMsa } from '../../../avalanche/terrain/features.ts';
import { interpTerrain } from '../../../avalanche/terrain/read-raster.ts';
import type { UnitRect } from '../../../geo/rectangles.ts';
import { rg8NearestTexture, rgba8NearestTexture } from '../../../ground/data-textures.ts';
import { LAYER_AVALANCHE } from '../../../ground/shader/layer-codes.ts';
import type { MercNode } from '../../node/node.ts';
import type { SceneState } from '../state.ts';
import { composeMergeAvalanche } from './merge.ts';
import { makeAvalancheState } from './state.ts';

const TARGET = { z: 12, x: 2176, y: 1440, key: '12/2176/1440' };
/**
 * Also the side that the second test assumes for the joined regions when it works out their byte
 * offsets.
 */
const REGIONS = 128;
const WHOLE: UnitRect = [0, 0, 1, 1];

/** What a node wears of the layer. */
interface Worn {
  readonly level: number;
  /** Counted from the target's north-west. */
  readonly x: number;
  readonly y: number;
  /** Two bytes a texel, and the node's square in them. */
  readonly terrain: Uint8Array<ArrayBuffer>;
  readonly rect: UnitRect;
  readonly regions: Uint8Array<ArrayBuffer>;
}

function nodeWith(worn: Worn): MercNode {
  // Two bytes a texel in a square raster: 33282 bytes make 129 a side.
  const n = Math.sqrt(worn.terrain.length / 2);
  const parts = 2 ** (worn.level - TARGET.z);
  const uniforms = {
    hasAvy: { value: 1 },
    avyTer: { value: rg8NearestTexture(worn.terrain, n, n) },
    avyDim: { value: new Vector4(n, 0, 0, 0) },
    avyTerRect: { value: new Vector4(...worn.rect) },
    avyReg: { value: rgba8NearestTexture(worn.regions, REGIONS, REGIONS) },
    avyRegRect: { value: new Vector4(...WHOLE) },
  };
  // With level 13 there are 2 nodes along the target's side, so worn.x = 1 becomes 2176 * 2 + 1 =
  // 4353.
  const [x, y] = [TARGET.x * parts + worn.x, TARGET.y * parts + worn.y];
  return { z: worn.level, x, y, mat: { uniforms } } as unknown as MercNode;
}

const pixelsOf = ({ image }: Texture) => (image as { data: Uint8Array }).data;

/** What the node that takes over starts on. It wore coarser terrain before, as after a quick look from near. */
function merged(worn: readonly Worn[]) {
  const s = {
    options: { cellSource: { avy: {} } },
    shared: {
      layerMode: { value: LAYER_AVALANCHE },
      prevMix: { value: 0 },
      prevMode: { value: 0 },
    },
    avalanche: makeAvalancheState(64, 'lowPerf'),
    fields: { nextId: 0 },
  } as unknown as SceneState;
  const gentle = rg8NearestTexture(new Uint8Array(8).fill(1), 2, 2);
  // The memo is there before the merge. Were it kept, tell would answer from these 2 by 2 gentle
  // samples and the steep stripes would not be found.
  s.avalanche.memos.set(TARGET.key, {
    avyTer: gentle,
    avyDim: [2, 0, 0, 0],
    avyTerRect: WHOLE,
    avyReg: gentle,
    avyRegRect: WHOLE,
  });
  composeMergeAvalanche(s, TARGET, worn.map(nodeWith));
  const memo = s.avalanche.memos.get(TARGET.key);
  if (!memo) throw new Error('nothing was put together');
  const { avyTer, avyDim, avyReg } = memo;
  const terrain = pixelsOf(avyTer);
  return {
    regions: pixelsOf(avyReg),
    tell: (u: number, v: number) => interpTerrain(terrain, avyDim[0], u, v, () => 0),
  };
}

test.each([13, 15])(
  '64 stripes of slopes stay as steep when nodes of level %i give way',
  (level) => {
    const stripes = Array.from({ length: 64 }, (_, i) => (i % 2 ? 40 : 10));
    const parts = 2 ** (level - TARGET.z);
    const regions = new Uint8Array(REGIONS ** 2 * 4);
    const worn = Array.from({ length: parts ** 2 }, (_, i): Worn => {
      const [x, y] = [i % parts, Math.floor(i / parts)];
      const terrain = new Uint8Array(129 * 129 * 2);
      for (let at = 0; at < 129 * 129; at++) {
        const stripe = Math.floor((64 / parts) * (x + (at % 129) / 128));
        // At the east edge of the last node the stripe comes to 64, one past the end; 40 carries
        // on stripe 63.
        terrain[2 * at] = 1 + 4 * (stripes[stripe] ?? 40);
      }
      return { level, x, y, terrain, rect: WHOLE, regions };
    });
    const { tell } = merged(worn);
    // Read in the middle of each stripe and compared exactly, so a gentle stripe that took on its
    // neighbours' 40 fails as well.
    expect(stripes.map((_, i) => tell((i + 0.5) / 64, 0.5).msa)).toEqual(stripes);
  },
);

test('on any ground, each sample is told as steep as before or steeper, and in a region that lies there', () => {
  // Seeds the sequence that all later calls draw from, so each run gets the same ground. One more
  // draw anywhere changes all that follows it.
  MathUtils.seededRandom(7);
  const below = (count: number) => Math.floor(MathUtils.seededRandom() * count);
  const bytes = (length: number, byte: (at: number) => number) =>
    Uint8Array.from({ length }, (_, at) => byte(at));
  /** Mostly gentle, with some holes, rock walls and steep samples. */
  const slope = () => [0, 255, 1 + below(240), 1 + below(240)][below(80)] ?? 41;

  function split(level: number, x: number, y: number): Worn[] {
    // The target itself is always split, so the leaves have levels 13 to 15 and cover it without
    // overlap.
    if (level === TARGET.z || (level < TARGET.z + 3 && below(3) === 0)) {
      const quarters = [0, 1, 2, 3];
      return quarters.flatMap((i) => split(level + 1, 2 * x + (i % 2), 2 * y + (i >> 1)));
    }
    // Gaps of 16 to 128 are powers of two, which keeps all samples on one lattice, and a quarter
    // of them is still a whole number.
    const n = [17, 33, 65, 129][below(4)];
    const terrain = bytes(n * n * 2, (at) => (at % 2 ? below(256) : slope()));
    // Some wear a part of what an ancestor had.
    const rect: UnitRect = below(2) ? WHOLE : [0.25 * below(4), 0.25 * below(4), 0.25, 0.25];
    return [{ level, x, y, terrain, rect, regions: bytes(REGIONS ** 2 * 4, () => below(5)) }];
  }

  const wrong: unknown[] = [];
  for (let round = 0; round < 10; round++) {
    const worn = split(TARGET.z, 0, 0);
    const { regions, tell } = merged(worn);
    for (const { level, x, y, terrain, rect, regions: own } of worn) {
      const parts = 2 ** (level - TARGET.z);
      const gaps = Math.sqrt(terrain.length / 2) - 1;
      for (let i = 0; i < 100; i++) {
        const [column, row] = [0, 1].map((axis) => rect[axis] * gaps + below(rect[2] * gaps + 1));
        // From the raster to the node's square, then to the target: column 6 of 16 gaps, in a rect
        // from 0.25 that is 0.25 wide, is halfway; in the node with x = 1 of 2 that gives u =
        // 0.75.
        const u = (x + (column / gaps - rect[0]) / rect[2]) / parts;
        const v = (y + (row / gaps - rect[1]) / rect[3]) / parts;
        const at = 2 * (row * (gaps + 1) + column);
        const before = decodeMsa(terrain[at]);
        const { msa, mask } = tell(u, v);
        // A sample without a slope has nothing to keep, but its aspects are still compared.
        const isAsSteep = Number.isNaN(before) || msa > before - 1e-9;
        // The mask may gain aspects from neighbours; only a bit that the sample had and the mask
        // lacks is wrong.
        if (!isAsSteep || terrain[at + 1] & ~mask) wrong.push({ round, u, v, before, msa, mask });
      }
      // Inside of the node: on its edges lie its neighbours' regions, too.
      const last = REGIONS - 1;
      for (let i = 0; i < 100; i++) {
        const [column, row] = [x, y].map(
          (from) => Math.floor((from * last) / parts) + 1 + below(last / parts - 1),
        );
        // The same place in the node's own samples, always whole: with 2 parts and x = 1, column
        // 64 is 64 * 2 - 127 = 1.
        const [inX, inY] = [column * parts - x * last, row * parts - y * last];
        const before = own[4 * (Math.round(inY) * REGIONS + Math.round(inX))];
        const now = regions[4 * (row * REGIONS + column)];
        if (now !== before) wrong.push({ round, column, row, before, now });
      }
    }
  }
  expect(wrong).toEqual([]);
});
