import { Scene } from 'three';
import { expect, test } from 'vitest';
import { Frame } from '../../geo/frame.ts';
import { Draped } from '../../ground/draped/draped.ts';
import { createTrackLine } from './track-line.ts';

const point = (lon: number) => ({ t: 0, lon, lat: 0, alt: null, acc: null, dem: null });

test('a track waits for ground, and keeps its place on Earth when the map shows another range', () => {
  let frame: Frame | null = null;
  let drawn: Draped | undefined;
  const line = createTrackLine({
    makeDraped: (options) => {
      drawn = new Draped(new Scene(), options);
      return drawn;
    },
    frame: () => frame,
    ts: () => null,
    poke: () => {},
  });
  line.draw([point(0), point(0.001)]);
  frame = new Frame({ lon0: 0, lat0: 0, latRef: 0 });
  line.redrape();
  expect(drawn?.has).toBe(true);
  frame = new Frame({ lon0: 1, lat0: 0, latRef: 0 });
  line.redrape();
  expect(drawn?.polys[0]?.x?.[0]).toBeCloseTo(-frame.kx, 0);
  expect(drawn?.marks.map(({ x, kind }) => [Math.round(x), kind])).toEqual([
    [-111_320, 0],
    [-111_209, 1],
  ]);

  line.draw([point(1)]);
  line.draw([]);
  expect(drawn?.has).toBe(false);
});
