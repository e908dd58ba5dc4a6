// Runs in the page: one square of ground drawn straight from above, lit and marked.
import {
  DataTexture,
  GLSL3,
  Mesh,
  OrthographicCamera,
  Scene,
  ShaderMaterial,
  SRGBColorSpace,
  WebGLRenderer,
} from 'three';
import { coverageTexture, heightTexture } from '../../client/ground/data-textures.ts';
import { gridGeometry } from '../../client/ground/grid-geometry.ts';
import { tileMaterial } from '../../client/ground/overview-material.ts';
import { TILE_FRAG } from '../../client/ground/shader/tile-frag.ts';
import {
  makeUniforms,
  NODE_UNIFORMS,
  sharedUniforms,
} from '../../client/ground/terrain-uniforms.ts';
import { MERC_VERT } from '../../client/merc/node-shader.ts';

const SIDE_PX = 64;
const N = 128;
const SIDE_M = 1280;

export interface Ground {
  /** A node of the terrain scene, else a mesh of the overview. */
  isNode?: boolean;
  heightM: number;
  /** Metres a metre toward the east. */
  rise?: number;
  /** Bytes of a picture of one colour. */
  picture?: [number, number, number];
  hasWater?: boolean;
  /** Metres from the mesh's north-west corner at `heightM`: east, up, south. */
  camera?: [number, number, number];
  /** Uniforms; vectors and colours as lists. */
  values?: Record<string, number | number[]>;
}

const renderer = new WebGLRenderer({ antialias: false, preserveDrawingBuffer: true });
renderer.setSize(SIDE_PX, SIDE_PX);
renderer.setClearColor(0, 0);

function material({ isNode, heightM, rise = 0, picture, hasWater }: Ground): ShaderMaterial {
  const side = N + 1;
  const codes = Uint16Array.from(
    { length: side * side },
    (_, at) => 10 * (heightM + rise * ((at % side) - N / 2) * (SIDE_M / N)) + (isNode ? 1 : 0),
  );
  const heights = heightTexture(
    codes,
    side,
    side,
    new Uint8Array(side * side).fill(hasWater ? 1 : 0),
  );
  const ground = tileMaterial(sharedUniforms(), heights, N, [0, 0, SIDE_M, SIDE_M]);
  const u = ground.uniforms;
  u.winterCov.value = coverageTexture(new Uint8Array([255]), 1, 1);
  u.covRect.value.set(0, 0, SIDE_M, SIDE_M);
  if (picture) {
    const texture = new DataTexture(new Uint8Array([...picture, 255]), 1, 1);
    texture.colorSpace = SRGBColorSpace;
    texture.needsUpdate = true;
    u.ortho.value = texture;
    u.hasOrtho.value = 1;
  }
  if (!isNode) return ground;
  const own = makeUniforms(NODE_UNIFORMS);
  own.hScale.value = 0.1;
  own.zEnds.value.set(0, SIDE_M);
  return new ShaderMaterial({
    glslVersion: GLSL3,
    defines: { MERC_NODE: 1 },
    vertexShader: MERC_VERT,
    fragmentShader: TILE_FRAG,
    uniforms: { ...own, ...u },
  });
}

/** Colours and alpha at pixels, [column, row] from the north-west of 64 x 64, 20 m each. */
export function coloursAt(ground: Ground, pixels: [number, number][]): number[][] {
  const mat = material(ground);
  mat.transparent = true;
  for (const [name, value] of Object.entries({ fogFar: 1e8, ...ground.values })) {
    const uniform = mat.uniforms[name];
    if (!Array.isArray(value)) uniform.value = value;
    else if (uniform.value.isColor) uniform.value.setRGB(...value);
    else uniform.value.set(...value);
  }
  const mesh = new Mesh(gridGeometry(N), mat);
  mesh.frustumCulled = false;
  const scene = new Scene();
  scene.add(mesh);
  const [x, y, z] = ground.camera ?? [SIDE_M / 2, 400, SIDE_M / 2];
  const camera = new OrthographicCamera(-x, SIDE_M - x, z, z - SIDE_M, y - 10_000, y + 10_000);
  camera.position.set(x, ground.heightM + y, z);
  camera.up.set(0, 0, -1);
  camera.lookAt(x, 0, z);
  renderer.render(scene, camera);
  const gl = renderer.getContext();
  const all = new Uint8Array(4 * SIDE_PX * SIDE_PX);
  gl.readPixels(0, 0, SIDE_PX, SIDE_PX, gl.RGBA, gl.UNSIGNED_BYTE, all);
  return pixels.map(([column, row]) => {
    const at = 4 * ((SIDE_PX - 1 - row) * SIDE_PX + column);
    return [...all.subarray(at, at + 4)];
  });
}
