import { Scene, type WebGLRenderer } from 'three';
import { expect, test } from 'vitest';
import { Frame } from '../../geo/frame.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { Draped } from '../../ground/draped/draped.ts';
import type { MapEnv } from '../../map/env.ts';
import { createLinesInPlace } from '../../map/scene/lines-in-place.ts';
import { createTrackLine } from './track-line.ts';

const point = (lon: number, minute = 0) => ({
  t: 60_000 * minute,
  lon,
  lat: 0,
  alt: null,
  acc: null,
  dem: null,
});

function trackLine(S: Partial<Pick<MapEnv['S'], 'frame' | 'ts'>>) {
  const { makeDraped, redrapeLines } = createLinesInPlace({
    env: { S: S as MapEnv['S'] },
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
  return { draw, redrapeLines, drawn: () => drawn };
}

test('a track from before the map is there once there is ground, with a dot at each end', () => {
  const S: { frame?: Frame } = {};
  const { draw, redrapeLines, drawn } = trackLine(S);
  draw([point(0), point(0.001)]);
  S.frame = new Frame({ lon0: 1, lat0: 0, latRef: 0 });
  redrapeLines();
  expect(drawn()?.polys[0]?.x?.[0]).toBeCloseTo(-S.frame.kx, 0);
  expect(drawn()?.marks.map(({ x, kind }) => [Math.round(x), kind])).toEqual([
    [-111_320, 0],
    [-111_209, 1],
  ]);

  draw([point(1)]);
  draw([]);
  expect(drawn()?.has).toBe(false);
});

test('no line leads over what nobody recorded, and each part comes with its own ground', () => {
  const ts = {
    finestHeightAt: (x: number) => (x < 1000 ? 700 : Number.NaN),
  } as unknown as CellStore;
  const { draw, drawn } = trackLine({ frame: new Frame({ lon0: 0, lat0: 0, latRef: 0 }), ts });
  draw([point(0), point(0.001, 9), point(0.1, 24), point(0.101, 25)]);
  expect(drawn()?.polys.map(({ lon }) => lon)).toEqual([
    [0, 0.001],
    [0.1, 0.101],
  ]);
  expect(drawn()?.core.visible).toBe(true);
});
