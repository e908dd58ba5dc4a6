import { Scene, type WebGLRenderer } from 'three';
import { expect, test } from 'vitest';
import { Frame } from '../../geo/frame.ts';
import type { Draped } from '../../ground/draped/draped.ts';
import type { MapEnv } from '../../map/env.ts';
import { createLinesInPlace } from '../../map/scene/lines-in-place.ts';
import { createTrackLine } from './track-line.ts';

const point = (lon: number) => ({ t: 0, lon, lat: 0, alt: null, acc: null, dem: null });

test('a track from before the map is there once there is ground, with a dot at each end', () => {
  const S: { frame: Frame | null; ts: null } = { frame: null, ts: null };
  const { makeDraped, redrapeLines } = createLinesInPlace({
    env: { S: S as unknown as MapEnv['S'] },
    scene: new Scene(),
    renderer: {} as WebGLRenderer,
  });
  let drawn: Draped | undefined;
  const draw = createTrackLine({
    makeDraped: (options) => {
      drawn = makeDraped(options);
      return drawn;
    },
    frame: () => S.frame,
    ts: () => S.ts,
    poke: () => {},
  });
  draw([point(0), point(0.001)]);
  S.frame = new Frame({ lon0: 1, lat0: 0, latRef: 0 });
  redrapeLines();
  expect(drawn?.polys[0]?.x?.[0]).toBeCloseTo(-S.frame.kx, 0);
  expect(drawn?.marks.map(({ x, kind }) => [Math.round(x), kind])).toEqual([
    [-111_320, 0],
    [-111_209, 1],
  ]);

  draw([point(1)]);
  draw([]);
  expect(drawn?.has).toBe(false);
});
