// Runs in the page: the ground shader drawn over one flat mesh, seen from above.
import {
  DataTexture,
  FloatType,
  GLSL3,
  Mesh,
  OrthographicCamera,
  PlaneGeometry,
  RGBAFormat,
  Scene,
  ShaderMaterial,
  type Texture,
  UnsignedByteType,
  Vector2,
  Vector4,
  WebGLRenderer,
} from 'three';
import { Frame } from '../../client/geo/frame.ts';
import { CURVE_GLSL, curve, curveParams, setCurveUniforms } from '../../client/geo/globe-bend.ts';
import { halfTexture, heightTexture, landcoverTexture } from '../../client/ground/data-textures.ts';
import { gridGeometry } from '../../client/ground/grid-geometry.ts';
import { isAtRest, restDefines } from '../../client/ground/shader/at-rest.ts';
import { definesOf, noFeatures, syncFeatures } from '../../client/ground/shader/features.ts';
import { LAYER_POWDER } from '../../client/ground/shader/layer-codes.ts';
import { tileMaterial } from '../../client/ground/shader/overview-material.ts';
import {
  MESH_UNIFORMS,
  makeUniforms,
  type NodeUniforms,
  nodeUniforms,
  type SharedUniforms,
  sharedUniforms,
} from '../../client/ground/shader/terrain-uniforms.ts';
import { TILE_FRAG } from '../../client/ground/shader/tile-frag.ts';
import { groundVaryings } from '../../client/ground/shader/varyings.ts';
import { makeLUT } from '../../client/shading/lookup-textures.ts';
import { CMAPS } from '../../client/shading/ramps.ts';
import { drawStrip } from '../shading/strip.ts';

const SIDE_PX = 64;
/** Intervals and metres a side. */
const N = 128;
const SIDE_M = 1280;

const VERTEX = `${groundVaryings('out')}
uniform vec4 rect;
uniform float heightM;
uniform float insideM;
uniform float rise;
void main() {
  vUv = vec2(uv.x, 1.0 - uv.y);
  vLocal = vUv * rect.zw;
  vWorld = vec3(rect.x + vLocal.x, heightM, rect.y + vLocal.y);
  // The ground's own heights rise evenly.
  vRise = heightM - 2000.0 - rise * vLocal.x;
  vInside = insideM;
  vCurved = vWorld;
  gl_Position = vec4(2.0 * uv - 1.0, 0.0, 1.0);
}`;

type Defines = Record<string, 1>;

function material(defines: Defines): ShaderMaterial {
  const own = 'MERC_NODE' in defines ? nodeUniforms() : makeUniforms(MESH_UNIFORMS);
  return new ShaderMaterial({
    glslVersion: GLSL3,
    defines,
    vertexShader: VERTEX,
    fragmentShader: TILE_FRAG,
    uniforms: {
      ...sharedUniforms(),
      ...own,
      heightM: { value: 2003 },
      insideM: { value: 0 },
      rise: { value: 0 },
    },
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
    for (const parts of [
      [],
      ['SLOPES', 'LANDCOVER', 'CAST_SHADOWS'],
      ['AVY'],
      ['AVY', 'SLOPES', 'LANDCOVER', 'CAST_SHADOWS'],
    ]) {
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
  /** Of the whole range's relief, in place of the finer ground. */
  isOverview?: boolean;
  /** Rise toward the east in metres a metre; the ground faces west. */
  rise?: number;
  depthM?: number;
  /** One for all ground, or four from west to east. */
  depthBM?: number | number[];
  /** The day's snow before `depthM`, still fading out. */
  depthBeforeM?: number;
  landcover?: number;
  /** By uniform. */
  values?: Record<string, number | number[]>;
  /** By uniform: texels by rows from the north-west, each of four bytes or floats. */
  textures?: Record<string, { width: number; texels: number[][]; isFloat?: boolean }>;
}

/** Pairs as the ground's shader reads them: the second number says where water is. */
const withWater = (codes: Uint16Array) =>
  Uint16Array.from({ length: 2 * codes.length }, (_, at) => (at % 2 ? 0 : codes[at / 2]));

function pixelsOf(ground: ShaderMaterial): Uint8Array {
  draw(ground);
  const gl = renderer.getContext();
  const pixels = new Uint8Array(4 * SIDE_PX * SIDE_PX);
  gl.readPixels(0, 0, SIDE_PX, SIDE_PX, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  return pixels;
}

/** The pixels by rows, with relief, haze and sky switched off unless `values` sets them. */
function paint({
  layer,
  isOverview = false,
  rise = 0,
  landcover,
  values = {},
  textures = {},
  ...depths
}: Case) {
  const ground = material(isOverview ? {} : { MERC_NODE: 1 });
  const u = ground.uniforms;
  const set = (all: Record<string, unknown>) => {
    for (const [name, value] of Object.entries(all)) {
      if (Array.isArray(value)) u[name].value.set(...value);
      else u[name].value = value;
    }
  };
  const codes = Uint16Array.from({ length: (N + 1) ** 2 }, (_, at) =>
    Math.round(1 + 10 * (2000 + rise * (at % (N + 1)) * (SIDE_M / N))),
  );
  set({
    hmap: heightTexture(withWater(codes), N + 1),
    ...(!isOverview && { hScale: 0.1, hOff: 0 }),
    texelM: [SIDE_M / N, SIDE_M / N],
    rect: [0, 0, SIDE_M, SIDE_M],
    rise,
  });
  const ramp = (texture: Texture) => Object.assign(texture, { colorSpace: '' });
  const snow = ramp(makeLUT(CMAPS.snow));
  const isChange = layer === LAYER_POWDER;
  set({
    cmap: isChange ? ramp(makeLUT(CMAPS.powder)) : snow,
    vrange: isChange ? [-0.5, 1.2] : [0, 2],
  });
  set({ cmapP: snow, vrangeP: [0, 2], prevOpacity: 1 });
  set({ layerMode: layer, layerOpacity: 1, shadeMix: 0, fogFar: 1e8 });
  const field = (depth: number | number[]) => {
    const columns = Array.isArray(depth) ? depth : Array(4).fill(depth);
    return halfTexture(
      Uint16Array.from({ length: 16 }, (_, at) => HALVES[columns[at % 4]]),
      4,
      4,
    );
  };
  const { depthM, depthBM, depthBeforeM } = depths;
  if (depthM !== undefined) set({ fieldA: field(depthM), hasA: 1 });
  if (depthBM !== undefined) set({ fieldB: field(depthBM), hasB: 1 });
  if (depthBeforeM !== undefined) set({ fieldAP: field(depthBeforeM), hasAP: 1 });
  if (landcover) set({ lcTex: landcoverTexture(new Uint8Array(9).fill(landcover), 3), hasLC: 1 });
  for (const [name, { width, texels, isFloat }] of Object.entries(textures)) {
    const data = isFloat ? new Float32Array(texels.flat()) : new Uint8Array(texels.flat());
    const type = isFloat ? FloatType : UnsignedByteType;
    const texture = new DataTexture(data, width, texels.length / width, RGBAFormat, type);
    texture.needsUpdate = true;
    set({ [name]: texture });
  }
  set(values);
  const features = noFeatures();
  const uniforms = ground.uniforms as unknown as NodeUniforms & SharedUniforms;
  syncFeatures(features, uniforms);
  Object.assign(ground.defines, definesOf(features));
  const pixels = pixelsOf(ground);
  if (isOverview || !isAtRest(uniforms, [0, 0, SIDE_M, SIDE_M], uniforms)) return pixels;
  // Its own program has to draw the same.
  Object.assign(ground.defines, restDefines(uniforms));
  ground.needsUpdate = true;
  const off = pixelsOf(ground).map((value, at) => Math.abs(value - pixels[at]));
  if (Math.max(...off) > 1) throw new Error(`${Math.max(...off)} off at rest`);
  return pixels;
}

/** In the middle. */
export function colourOf(ground: Case): number[] {
  const at = 4 * (SIDE_PX / 2) * (SIDE_PX + 1);
  return [...paint(ground).subarray(at, at + 3)];
}

/** Every colour drawn, and its share of the pixels. */
export function coloursOf(ground: Case): { colour: number[]; share: number }[] {
  const pixels = paint(ground);
  const counts = new Map<string, number>();
  for (let at = 0; at < pixels.length; at += 4) {
    const colour = pixels.subarray(at, at + 3).join();
    counts.set(colour, (counts.get(colour) ?? 0) + 1);
  }
  return [...counts].map(([colour, count]) => ({
    colour: colour.split(',').map(Number),
    share: count / SIDE_PX ** 2,
  }));
}

/** Kilometres between where shader and page bend points of a map looked at in its middle. */
export function bendMissKm(points: { east: number; up: number; south: number; k: number }[]) {
  const frame = new Frame({ lon0: 4, lat0: 49, latRef: 46.5 });
  const [xT, zT] = frame.toWorld(11, 46.5);
  return points.map(({ east, up, south, k }) => {
    const bend = curveParams(frame, xT, zT, k);
    const flat = { x: Math.fround(xT + east), y: up, z: Math.fround(zT + south) };
    const bent = curve(bend, { ...flat });
    const uniforms = { curvA: { value: new Vector4() }, curvB: { value: new Vector2() } };
    setCurveUniforms(uniforms, bend);
    const functions = `${CURVE_GLSL.replaceAll('uniform ', '')}
vec4 missOf(vec3 p) {
  curvA = vec4(${uniforms.curvA.value.toArray()});
  curvB = vec2(${uniforms.curvB.value.toArray()});
  return vec4(distance(curveWorld(p), texelFetch(inputs, ivec2(1, 0), 0).xyz) / 255000.0);
}`;
    const inputs = [flat, bent].map(({ x, y, z }) => [x, y, z, 0]);
    return drawStrip(functions, 'missOf(v.xyz)', inputs)[0];
  });
}

/** Draws a flat overview mesh from the south and answers the height of its top and foot, world metres. */
export function overviewFromTheSide(groundM: number, values: Record<string, number>) {
  const codes = new Uint16Array(91 * 91).fill(groundM * 10);
  const heights = heightTexture(withWater(codes), 91);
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
