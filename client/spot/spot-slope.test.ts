/*
 * Follows one spot while the read of the finest ground first fails and then succeeds. The stubbed
 * read checks `hasLink`, and the fake clock brings the retry, so the order of the steps matters.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { Frame } from '../geo/frame.ts';
import { SAMPLES, sampleLonLat } from '../geo/mercator.ts';
import { REGIONS } from '../geo/regions.ts';
import type { FinestGround } from '../ground/ground-questions.ts';
import { createSpotSlope } from './spot-slope.ts';

const LEVEL = 13;

test('a spot has the slope of the finest ground from wherever it is seen, and that of the drawn ground until it can be read', async () => {
  const runtime = fakeRuntime();
  let hasLink = false;
  const finest: FinestGround = {
    ready: Promise.resolve(),
    levelAt: () => LEVEL,
    async read(z, x, y) {
      if (!hasLink) throw new TypeError('Failed to fetch');
      // It rises to the south by one in five.
      const h = Float32Array.from({ length: SAMPLES ** 2 }, (_, i) => Math.floor(i / SAMPLES) * 4);
      return { z, x, y, h, texelM: [20, 20] };
    },
  };
  const drawn = { spacingM: 800, slope: { slope_deg: 16, aspect_deg: 180 } };
  const ts = {
    frame: new Frame(REGIONS.alps.frame),
    surface: { finest },
    slopeAspectAt: () => drawn.slope,
    finestResAt: () => drawn.spacingM,
    availableResAt: () => 30,
  };
  let landed = 0;
  const slopeAt = createSpotSlope({ S: { ts }, runtime } as never, () => landed++);
  const [x, z] = ts.frame.toWorld(...sampleLonLat(LEVEL, 4346, 2882, 64, 64));
  const told = () => slopeAt({ x, z, h: 0 });

  expect(told()).toEqual({ slope: drawn.slope, isCoarse: true });
  await runtime.advance(0);
  hasLink = true;
  // The wait after the failure has to run out first, and even then it takes the next call of
  // `told` to start a new read.
  await runtime.advance(15_100);
  told();
  await runtime.advance(0);
  expect(landed).toBeGreaterThan(0);
  // Rows 4 m apart in height and 20 m on the ground give 0.2, and atan 0.2 is 11.3°. Ground that
  // rises to the south faces north: 0°.
  const slope = { slope_deg: expect.closeTo(11.3, 1), aspect_deg: expect.closeTo(0, 1) };
  expect(told()).toEqual({ slope, isCoarse: false });
  // The slope that was read is kept for these coordinates, so other drawn ground no longer changes
  // the answer.
  drawn.slope = { slope_deg: 30, aspect_deg: 90 };
  expect(told()).toEqual({ slope, isCoarse: false });
});
