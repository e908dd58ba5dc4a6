import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { gridGeometry } from './grid-geometry.ts';
import { rendererSupportError } from './renderer-check.ts';

/** Where the shaders put a vertex of a mesh 1 m wide over level ground. */
function placed(geometry: ReturnType<typeof gridGeometry>, at: number): Vector3 {
  const { uv, position } = geometry.attributes;
  return new Vector3(uv.getX(at), -position.getY(at), uv.getY(at));
}

test('ground faces up, and skirts hang from the edges and face outward', () => {
  const geometry = gridGeometry(2);
  const index = [...(geometry.index?.array ?? [])];
  expect(geometry.attributes.uv.count).toBe(9 + 12);
  expect(index.length).toBe(24 + 48);
  expect(placed(geometry, 4)).toEqual(new Vector3(0.5, -0, 0.5));
  expect(placed(geometry, 9)).toEqual(new Vector3(0, -0.5, 0));

  const facing = (triangle: number) => {
    const [a, b, c] = index.slice(3 * triangle, 3 * triangle + 3).map((at) => placed(geometry, at));
    const normal = b.sub(a).cross(c.sub(a)).normalize();
    return normal.toArray().map((each) => Math.round(each) + 0);
  };
  const ways = Array.from({ length: 24 }, (_, triangle) => facing(triangle).join());
  const four = (way: string) => Array(4).fill(way);
  expect(ways).toEqual([
    ...Array(8).fill('0,1,0'),
    ...four('0,0,-1'),
    ...four('0,0,1'),
    ...four('-1,0,0'),
    ...four('1,0,0'),
  ]);
});

function driver({ units = 16, sizePx = 4096, precision = [23, 23], isNew = true } = {}) {
  const gl = {
    ...(isNew && { texStorage2D() {} }),
    MAX_TEXTURE_IMAGE_UNITS: 1,
    MAX_TEXTURE_SIZE: 2,
    FRAGMENT_SHADER: 0,
    VERTEX_SHADER: 1,
    getParameter: (name: number) => (name === 1 ? units : sizePx),
    getShaderPrecisionFormat: (stage: number) => ({ precision: precision[stage] }),
  };
  return { getContext: () => gl as unknown as WebGL2RenderingContext };
}

test.each([
  ['nothing to complain of', driver(), null],
  ['no renderer', null, /did not give the map a WebGL context/],
  ['an old context', driver({ isNew: false }), /does not expose WebGL 2/],
  ['few units', driver({ units: 8 }), /gives 8 fragment texture units/],
  ['no number of units', driver({ units: Number.NaN }), /gives NaN/],
  ['small textures', driver({ sizePx: 512 }), /caps textures at 512 px/],
  ['coarse vertices', driver({ precision: [23, 0] }), /precision in the vertex shader/],
])('a driver with %s', (_, renderer, message) => {
  const answer = rendererSupportError(renderer);
  if (message) expect(answer).toMatch(message);
  else expect(answer).toBeNull();
});
