// Runs in the page: the ground shader drawn over one flat mesh, seen from above.
import {
  GLSL3,
  Mesh,
  OrthographicCamera,
  PlaneGeometry,
  Scene,
  ShaderMaterial,
  type Texture,
  WebGLRenderer,
} from 'three';
import { halfTexture, heightTexture, landcoverTexture } from '../../client/ground/data-textures.ts';
import { gridGeometry } from '../../client/ground/grid-geometry.ts';
import { tileMaterial } from '../../client/ground/overview-material.ts';
import { TILE_FRAG } from '../../client/ground/shader/tile-frag.ts';
import {
  MESH_UNIFORMS,
  makeUniforms,
  NODE_UNIFORMS,
  sharedUniforms,
} from '../../client/ground/terrain-uniforms.ts';
import { makeLandcoverLUT, makeLUT } from '../../client/shading/lookup-textures.ts';
import { CMAPS } from '../../client/shading/ramps.ts';

const SIDE_PX = 64;
/** Intervals and metres a side. */
const N = 128;
const SIDE_M = 1280;

const VERTEX = `out vec2 vUv; out vec2 vUvT; out vec3 vWorld; out float vH; out vec2 vLocal; out vec3 vCurved;
uniform vec4 rect;
uniform float heightM;
void main() {
  vUv = vec2(uv.x, 1.0 - uv.y);
  vUvT = (vUv * ${N}.0 + 0.5) / ${N + 1}.0;
  vLocal = vUv * rect.zw;
  vWorld = vec3(rect.x + vLocal.x, heightM, rect.y + vLocal.y);
  vH = heightM;
  vCurved = vWorld;
  gl_Position = vec4(2.0 * uv - 1.0, 0.0, 1.0);
}`;

type Defines = Record<string, 1>;

function material(defines: Defines): ShaderMaterial {
  const own = 'MERC_NODE' in defines ? makeUniforms(NODE_UNIFORMS) : makeUniforms(MESH_UNIFORMS);
  return new ShaderMaterial({
    glslVersion: GLSL3,
    defines,
    vertexShader: VERTEX,
    fragmentShader: TILE_FRAG,
    uniforms: { ...sharedUniforms(), ...own, heightM: { value: 2003 } },
  });
}

const renderer = new WebGLRenderer({ antialias: false, preserveDrawingBuffer: true });
renderer.setSize(SIDE_PX, SIDE_PX);
document.body.append(renderer.domElement);

function draw(ground: ShaderMaterial): void {
  const mesh = new Mesh(new PlaneGeometry(2, 2), ground);
  mesh.frustumCulled = false;
  const scene = new Scene();
  scene.add(mesh);
  renderer.render(scene, new OrthographicCamera());
}

/** Samplers that each set of optional parts really uses; throws when one does not compile. */
export function samplers(): Record<string, number> {
  const counts: Record<string, number> = {};
  const errors: string[] = [];
  renderer.debug.onShaderError = (gl, program, _, fragment) => {
    errors.push(`${gl.getShaderInfoLog(fragment)} ${gl.getProgramInfoLog(program)}`);
  };
  const gl = renderer.getContext();
  const kinds = [gl.SAMPLER_2D, 0x8dd2]; // the latter is an unsigned integer sampler
  for (const variant of ['', 'MERC_NODE']) {
    for (const parts of [[], ['CAST_SHADOWS'], ['AVY'], ['AVY', 'CAST_SHADOWS']]) {
      const names = [variant, ...parts].filter(Boolean);
      draw(material(Object.fromEntries(names.map((name) => [name, 1]))));
      const program = gl.getParameter(gl.CURRENT_PROGRAM) as WebGLProgram;
      const all = gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) as number;
      const uniforms = Array.from({ length: all }, (_, i) => gl.getActiveUniform(program, i));
      counts[names.join(' ')] = uniforms.filter((each) => each && kinds.includes(each.type)).length;
    }
  }
  if (errors.length) throw new Error(errors.join('\n'));
  return counts;
}

/** Bits of the half floats that the tests need. */
const HALVES: Record<number, number> = { [-1]: 0xbc00, 0: 0, 0.5: 0x3800, 1: 0x3c00, 2: 0x4000 };

export interface Case {
  layer: number;
  /** Rise toward the east in metres a metre; the ground faces west. */
  rise?: number;
  depthM?: number;
  depthBM?: number;
  landcover?: number;
  values?: Record<string, number>;
}

/** The colour in the middle, with relief, haze and sky switched off unless `values` sets them. */
export function colourOf({ layer, rise = 0, depthM, depthBM, landcover, values }: Case): number[] {
  const ground = material({ MERC_NODE: 1 });
  const u = ground.uniforms;
  const set = (all: Record<string, unknown>) => {
    for (const [name, value] of Object.entries(all)) u[name].value = value;
  };
  const codes = Uint16Array.from({ length: (N + 1) ** 2 }, (_, at) =>
    Math.round(1 + 10 * (2000 + rise * (at % (N + 1)) * (SIDE_M / N))),
  );
  set({
    hmap: heightTexture(codes, N + 1, N + 1, new Uint8Array(codes.length)),
    hScale: 0.1,
    hOff: 0,
  });
  u.texelM.value.set(SIDE_M / N, SIDE_M / N);
  u.rect.value.set(0, 0, SIDE_M, SIDE_M);
  const ramp = (texture: Texture) => Object.assign(texture, { colorSpace: '' });
  const table = layer === 5 ? makeLandcoverLUT() : makeLUT(layer === 2 ? CMAPS.powder : CMAPS.snow);
  set({ cmap: ramp(table), layerMode: layer, layerOpacity: 1, shadeMix: 0, fogFar: 1e8 });
  u.vrange.value.set(...(layer === 2 ? [-0.5, 1.2] : [0, 2]));
  const field = (depth: number) => halfTexture(new Uint16Array(16).fill(HALVES[depth]), 4, 4);
  if (depthM !== undefined) set({ fieldA: field(depthM), hasA: 1 });
  if (depthBM !== undefined) set({ fieldB: field(depthBM), hasB: 1 });
  if (landcover) set({ lcTex: landcoverTexture(new Uint8Array(9).fill(landcover), 3), hasLC: 1 });
  if (values) set(values);
  draw(ground);
  const gl = renderer.getContext();
  const pixel = new Uint8Array(4);
  gl.readPixels(SIDE_PX / 2, SIDE_PX / 2, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
  return [...pixel.subarray(0, 3)];
}

/** Draws a flat overview mesh from the south and answers the height of its top and foot, world metres. */
export function overviewFromTheSide(groundM: number, values: Record<string, number>) {
  const codes = new Uint16Array(91 * 91).fill(groundM * 10);
  const heights = heightTexture(codes, 91, 91, new Uint8Array(codes.length));
  const ground = tileMaterial(sharedUniforms(), heights, 90, [0, 0, 9000, 9000]);
  const uniforms = ground.uniforms as Record<string, { value: unknown }>;
  for (const [name, value] of Object.entries(values)) uniforms[name].value = value;
  const mesh = new Mesh(gridGeometry(45), ground);
  mesh.frustumCulled = false;
  const scene = new Scene();
  scene.add(mesh);
  const camera = new OrthographicCamera(0, 9000, 6400, 0, 0, 20_000);
  camera.position.z = 10_000;
  renderer.setClearColor(0, 0);
  renderer.render(scene, camera);
  const gl = renderer.getContext();
  const column = new Uint8Array(4 * SIDE_PX);
  gl.readPixels(SIDE_PX / 2, 0, 1, SIDE_PX, gl.RGBA, gl.UNSIGNED_BYTE, column);
  const drawn = Array.from({ length: SIDE_PX }, (_, row) => column[4 * row + 3] > 0);
  const metres = 6400 / SIDE_PX;
  return { top: metres * (drawn.lastIndexOf(true) + 1), foot: metres * drawn.indexOf(true) };
}
