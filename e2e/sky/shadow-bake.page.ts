// Runs in the page: where light reaches the ground around the frame's zero.
import { Vector3, WebGLRenderer } from 'three';
import { Frame, rectBetween } from '../../client/geo/frame.ts';
import { SEG, sampleLonLat, tileBounds } from '../../client/geo/mercator.ts';
import { towards } from '../../client/sky/bodies.ts';
import { ShadowBake } from '../../client/sky/shadow-bake.ts';
import { tilesUnder, wantWindow, widen } from '../../client/sky/shadow-window.ts';
import { groundM } from './peaks.ts';

const N = 256;
const FRAME = new Frame({ lon0: 11, lat0: 47, latRef: 47 });

function tileAt(z: number, x: number, y: number) {
  const { w, s, e, n } = tileBounds(z, x, y);
  const h = Float32Array.from({ length: (SEG + 1) ** 2 }, (_, at) => {
    const [i, j] = [at % (SEG + 1), Math.floor(at / (SEG + 1))];
    return groundM(...FRAME.toWorld(...sampleLonLat(z, x, y, i, j)));
  });
  return { z, x, y, N: SEG, h, rect: rectBetween(FRAME, w, s, e, n), dead: false };
}

/** For each sun the window's raster as rows from the north: 0 in shadow, 255 in light. */
export function lightUnder(suns: readonly { az: number; el: number }[]) {
  const bake = new ShadowBake(new WebGLRenderer(), N);
  const w = wantWindow({ x: 0, z: 0 }, 1000);
  const tiles = [w, widen(w)].flatMap((each) => tilesUnder(each, N, FRAME));
  const steps = bake.gather(
    w,
    tiles.map((tile) => tileAt(...tile)),
    FRAME,
  );
  while (!steps.next().done);
  const rasters = suns.map((sun) => {
    const light = towards(sun, new Vector3());
    bake.bake({ middle: light, eastEdge: light, southEdge: light });
    const bytes = bake.read();
    return Array.from({ length: N * N }, (_, texel) => bytes[4 * texel]);
  });
  return { w, N, rasters };
}
