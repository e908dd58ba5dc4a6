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
  draw([point(0), point(0.0008)]);
  S.frame = new Frame({ lon0: 1, lat0: 0, latRef: 0 });
  redrapeLines();
  expect(drawn()?.polys[0]?.x?.[0]).toBeCloseTo(-S.frame.kx, 0);
  expect(drawn()?.marks.map(({ x, kind }) => [Math.round(x), kind])).toEqual([
    [-111_320, 0],
    [-111_231, 1],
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
  const linesOf = (...points: ReturnType<typeof point>[]) => {
    draw(points);
    return drawn()!.polys.map(({ lon }) => lon);
  };
  const parts = [
    [0, 0.0008],
    [0.018, 0.0188],
  ];
  expect(linesOf(point(0), point(0.0008, 9), point(0.018, 24), point(0.0188, 25))).toEqual(parts);
  expect(drawn()!.core.visible).toBe(true);
  // 2 km with the phone in the pocket.
  expect(linesOf(point(0), point(0.0008, 0.1), point(0.018, 9), point(0.0188, 9.1))).toEqual(parts);
  // Somebody who only stands and looks leaves single points.
  linesOf(point(0), point(0.005, 5), point(0.01, 10));
  expect(drawn()!.marks.map(({ lon, kind }) => [lon, kind])).toEqual([
    [0, 0],
    [0.005, 0],
    [0.01, 0],
    [0.01, 1],
  ]);
  // The last one has no ground yet.
  const { visible, geometry } = drawn()!.dots;
  expect([visible, geometry.getAttribute('position').count]).toEqual([true, 2]);
});
