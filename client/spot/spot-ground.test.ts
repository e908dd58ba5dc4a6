import { expect, test } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { Frame } from '../geo/frame.ts';
import { SAMPLES, SEG, sampleLonLat } from '../geo/mercator.ts';
import { REGIONS } from '../geo/regions.ts';
import type { FinestGround } from '../ground/ground-questions.ts';
import { createSpotGround } from './spot-ground.ts';

const LEVEL = 13;

/** Whoever looks from afar sees no cliff, another slope and another height. */
const DRAWN = {
  heightM: 90,
  slope: { slope_deg: 16, aspect_deg: 180 },
  isCoarse: true,
  read: null,
};
const heightM = expect.closeTo(40, 0);
const slope = { slope_deg: expect.closeTo(11.3, 1), aspect_deg: expect.closeTo(0, 1) };

test('a spot has the height, the slope and the cliff of the finest ground from wherever it is seen, and those of the drawn ground until it can be read', async () => {
  const runtime = fakeRuntime();
  const [column, row] = [4346, 2882];
  const unreached = new Set([row, row - 1]);
  const finest: FinestGround = {
    ready: Promise.resolve(),
    levelAt: () => LEVEL,
    async read(z, x, y) {
      if (unreached.has(y)) throw new TypeError('Failed to fetch');
      // It falls to the north by one in five, and by 60 m more in the tile beyond.
      const h = Float32Array.from({ length: SAMPLES ** 2 }, (_, i) => {
        const south = Math.floor(i / SAMPLES) + (y - row) * SEG;
        return 4 * south - (south < -1 ? 60 : 0);
      });
      return { z, x, y, h, texelM: [20, 20] };
    },
  };
  const ts = {
    frame: new Frame(REGIONS.alps.frame),
    surface: { finest },
    slopeAspectAt: () => DRAWN.slope,
    sightHeightAt: () => DRAWN.heightM,
    finestResAt: () => 800,
    availableResAt: () => 30,
  };
  let landed = 0;
  const groundAt = createSpotGround({ S: { ts }, runtime } as never, () => landed++);
  const [x, z] = ts.frame.toWorld(...sampleLonLat(LEVEL, column, row, 64.3, 10));
  async function told(afterMs: number) {
    await runtime.advance(afterMs);
    groundAt({ x, z, h: 0 });
    await runtime.advance(0);
    return groundAt({ x, z, h: 0 });
  }

  expect(await told(0)).toEqual(DRAWN);
  unreached.delete(row);
  const terrain = expect.objectContaining({ n: 2, u: expect.closeTo(0.3) });
  const alone = { heightM, slope, cliff: undefined, terrain };
  expect(await told(15_100)).toEqual({ heightM, slope, isCoarse: false, read: alone });
  unreached.clear();
  const whole = { heightM, slope, cliff: expect.objectContaining({ at: 220, drop: 65 }), terrain };
  expect(await told(60_100)).toEqual({ heightM, slope, isCoarse: false, read: whole });
  expect(landed).toBeGreaterThan(1);
});
