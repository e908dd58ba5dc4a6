// Every uniform of the ground's materials with its GLSL type and first value. Materials make their
// uniform objects from these tables, shader text its declarations.
//
// Lengths are metres of the range's frame (x east, y up, z south), `...Rect` is [x, z, width, depth]
// there or [left, top, width, height] of a texture, shares run from 0 to 1, and a flag is 0 or 1.
import { Color, type IUniform, type Texture, Vector2, Vector3, Vector4 } from 'three';
import { castShadowUniforms } from '../../shading/cast-shadow.ts';
import { RELIEF_SUN } from '../../shading/map-look.ts';
import { EMPTY_F16, EMPTY_LC, EMPTY_R8, EMPTY_RG16UI, EMPTY_RGBA } from '../placeholders.ts';
import { LAYER_NONE, VIEW_NORMAL } from './layer-codes.ts';
import { PackedTable } from './packed-uniforms.ts';

export interface UniformRow<Value = unknown> {
  readonly glsl: 'float' | 'int' | 'vec2' | 'vec3' | 'vec4' | 'sampler2D' | 'usampler2D';
  /** A new object each time, but for textures. */
  start(): Value;
}

/** The uniform objects made from a table. */
export type UniformsOf<Table extends Record<string, UniformRow>> = {
  [Name in keyof Table]: IUniform<ReturnType<Table[Name]['start']>>;
};

/** New uniform objects with their first values. */
export function makeUniforms<Table extends Record<string, UniformRow>>(table: Table) {
  const uniforms: Record<string, IUniform> = {};
  for (const name in table) uniforms[name] = { value: table[name].start() };
  return uniforms as UniformsOf<Table>;
}

const float = (value: number): UniformRow<number> => ({ glsl: 'float', start: () => value });
const int = (value: number): UniformRow<number> => ({ glsl: 'int', start: () => value });
const vec2 = (x: number, y: number): UniformRow<Vector2> => ({
  glsl: 'vec2',
  start: () => new Vector2(x, y),
});
const vec3 = (x: number, y: number, z: number): UniformRow<Vector3> => ({
  glsl: 'vec3',
  start: () => new Vector3(x, y, z),
});
const vec4 = (x: number, y: number, z: number, w: number): UniformRow<Vector4> => ({
  glsl: 'vec4',
  start: () => new Vector4(x, y, z, w),
});
/** Display values, as the shader writes them: never converted between colour spaces. */
const colour = (r: number, g: number, b: number): UniformRow<Color> => ({
  glsl: 'vec3',
  start: () => new Color(r, g, b),
});
const sampler = (empty: Texture): UniformRow<Texture> => ({
  glsl: 'sampler2D',
  start: () => empty,
});
const usampler = (empty: Texture): UniformRow<Texture> => ({
  glsl: 'usampler2D',
  start: () => empty,
});

/** The distance haze, a muted blue-grey like the foot of the sky. */
export const HAZE = 0x4b5869;

/**
 * One set a range: every material holds the same objects, so that one write reaches them all. The cast
 * shadows' uniforms belong to it too; their own shader text declares them.
 */
export const SHARED_UNIFORMS = {
  /** World y is metres times this. */
  exag: float(1),
  /** Toward the hillshade's light, which never moves. */
  sunDir: { glsl: 'vec3', start: () => new Vector3(...RELIEF_SUN).normalize() },
  /** Strength of the hillshade. */
  shadeMix: float(1),
  /** Share of the imagery shown. */
  orthoOpacity: float(1),

  layerMode: int(LAYER_NONE),
  viewMode: int(VIEW_NORMAL),
  /** Metres a CSS pixel at the view's centre. */
  topoMpp: float(10),
  /** How wide a CSS pixel is there, in radians. */
  pixelRad: float(0.001),

  // The layer that fades out, and how much of it is left.
  prevMode: int(LAYER_NONE),
  prevMix: float(0),
  prevOpacity: float(0.78),
  cmapP: sampler(EMPTY_RGBA),
  vrangeP: vec2(0, 1),

  // The looks of `viewMode` as they fade in.
  topoMix: float(0),
  photoMix: float(0),

  /** The layer's colour table, and the lowest and highest value laid over it. */
  cmap: sampler(EMPTY_RGBA),
  vrange: vec2(0, 1),
  layerOpacity: float(0.78),
  /** Metres of snow below which none is coloured. */
  snowFloor: float(0.05),

  // Haze by distance from the camera, from its start to its full strength.
  fogNear: float(60_000),
  fogFar: float(400_000),
  fogColor: colour((HAZE >> 16) / 255, ((HAZE >> 8) & 255) / 255, (HAZE & 255) / 255),

  // The sky of the hour. The sky puts its own objects in place of these.
  skyK: float(0),
  skyTop: colour(0.15, 0.39, 0.8),
  skyLow: colour(0.58, 0.74, 0.92),
  skyLowA: colour(0.58, 0.74, 0.92),
  skyGrey: colour(0.55, 0.58, 0.63),
  skyCover: float(0),
  skySun: vec3(0, -1, 0),
  skySunC: colour(1, 0.95, 0.86),
  skyGlow: float(0),

  // The day's snow over the whole range in one picture. `ovDmax` is the metres of its highest code;
  // B is the day that a depth change is counted from, PA the shown day to the centimetre.
  ovTex: sampler(EMPTY_RGBA),
  ovRect: vec4(0, 0, 1, 1),
  ovOn: float(0),
  /** Flag: the day has no such picture, as far as is known. */
  ovNone: float(0),
  ovDmax: float(8),
  /** Metres that the overview terrain sinks while nodes lie over it. */
  ovDrop: float(0),
  ovTexB: sampler(EMPTY_RGBA),
  ovOnB: float(0),
  ovDmaxB: float(8),
  ovTexPA: sampler(EMPTY_RGBA),
  /** Flag: `ovTexPA` and `ovTexB` hold whole centimetres. */
  ovPrec: float(0),
  /** The overview terrain's extent, and the width over which its edge fades into the globe. */
  ovEdge: vec4(0, 0, 1, 1),
  ovFeather: float(0),
  /** West, north, east and south of the finer ground that it leaves out. */
  ovHole: vec4(0, 0, 0, 0),

  /** The globe's bend: x, z and latitude (radians) of the point it keeps in place, and its strength. */
  curvA: vec4(0, 0, 0, 0),
  /** Radians a metre, east and north. */
  curvB: vec2(1, 1),

  // Where winter imagery exists.
  winterOn: float(0),
  winterCov: sampler(EMPTY_R8),
  covRect: vec4(0, 0, 1, 1),
  covOn: float(0),

  // Metres to the border of the forecast's area.
  borderTex: sampler(EMPTY_F16),
  borderRect: vec4(0, 0, 1, 1),
  borderOn: float(0),

  /** A highlighted square by its edges: west, north, east, south. */
  hlRect: vec4(0, 0, 0, 0),
  /** A position: x, z and the radius of its accuracy, 0 for no ring. */
  hlGps: vec3(0, 0, 0),
  hlOn: float(0),
  /** Flag: the ground around the square is darkened. */
  hlDim: float(1),

  /** Where the user stands: x, z and the radius of the accuracy, 0 for no disc. */
  mePos: vec3(0, 0, 0),

  // Avalanche danger painted from afar: region numbers with a colour table below them.
  avyFar: sampler(EMPTY_RGBA),
  /** Width and height of the region part, and the number of regions; the last is not read. */
  avyFarDim: vec4(1, 1, 1, 0),
  avyFarRect: vec4(0, 0, 1, 1),
  /** Flag, and the distances where it starts and stops giving way to the near layer. */
  avyFarK: vec3(0, 0, 1),
  /** Seconds, on the clock of `avyT0`: now, and when the layer or its day was chosen. */
  avyNow: float(0),
  avyChosen: float(0),
  /** The day's danger by region. */
  avyBul: sampler(EMPTY_RGBA),
  /** Device pixels a CSS pixel. */
  uAvydpr: float(1),
} satisfies Record<string, UniformRow>;

export type SharedUniforms = UniformsOf<typeof SHARED_UNIFORMS> &
  ReturnType<typeof castShadowUniforms>;

export const sharedUniforms = (): SharedUniforms => ({
  ...castShadowUniforms(EMPTY_RGBA),
  ...makeUniforms(SHARED_UNIFORMS),
});

/** A mesh of the overview terrain has these of its own. */
export const MESH_UNIFORMS = {
  // Each mesh brings its own values of these. `hN` is the heights' intervals a side, `texelM`
  // one of them in metres.
  hmap: usampler(EMPTY_RG16UI),
  hN: float(128),
  /** Samples of its neighbours that lie around the heights on each side. */
  hPad: float(1),
  /** Of overview terrain: column and row of the first sample in `hmap`. */
  hFirst: vec2(1, 1),
  rect: vec4(0, 0, 1, 1),
  texelM: vec2(1, 1),

  // The picture, and the one before it while `omix` runs to 1.
  ortho: sampler(EMPTY_RGBA),
  hasOrtho: float(0),
  orect: vec4(0, 0, 1, 1),
  orthoP: sampler(EMPTY_RGBA),
  hasOrthoP: float(0),
  orectP: vec4(0, 0, 1, 1),
  omix: float(1),
  /** Colour and strength. */
  dbgTint: vec4(0, 0, 0, 0),

  lcTex: usampler(EMPTY_LC),
  hasLC: float(0),

  // Avalanche terrain and regions. `avyDim`: texels a side of the coarse block and of the fine one
  // (0 for none), the fine block's first row, and 0.
  avyTer: sampler(EMPTY_RGBA),
  avyDim: vec4(1, 0, 0, 0),
  avyTerRect: vec4(0, 0, 1, 1),
  avyReg: sampler(EMPTY_RGBA),
  avyRegRect: vec4(0, 0, 1, 1),
  hasAvy: float(0),
  /** Seconds when the computed terrain came, from when it fades in, or since when it is waited for; else 0. */
  avyT0: float(0),

  // Snow in metres, -1 for no data: A the shown day, B the day that a change is counted from, and
  // the pair before them while `fmix` runs to 1.
  fieldA: sampler(EMPTY_F16),
  fieldB: sampler(EMPTY_F16),
  hasA: float(0),
  hasB: float(0),
  frectA: vec4(0, 0, 1, 1),
  fieldAP: sampler(EMPTY_F16),
  fieldBP: sampler(EMPTY_F16),
  hasAP: float(0),
  hasBP: float(0),
  frectP: vec4(0, 0, 1, 1),
  fmix: float(1),

  /** Flag: overview terrain. */
  ovTerr: float(0),
  /** Share of the overview image shown here: 1 until the mesh has a field of its own. */
  ovTile: float(1),
  ov1Tex: sampler(EMPTY_RGBA),
  ov1Rect: vec4(0, 0, 1, 1),
  ov1On: float(0),
} satisfies Record<string, UniformRow>;

export type MeshUniforms = UniformsOf<typeof MESH_UNIFORMS>;

/** A node of the terrain scene has the same and more. */
export const NODE_UNIFORMS = {
  ...MESH_UNIFORMS,

  // Metres are (code - 1) * `hScale` + `hOff`; `hRect` is the node's part of the heights' tile.
  hScale: float(0),
  hOff: float(0),
  hRect: vec4(0, 0, 1, 1),

  // The surface that the node comes from or goes to: its own alone at `morph` 1.
  hmapP: usampler(EMPTY_RG16UI),
  hPadP: float(1),
  hScaleP: float(0),
  hOffP: float(0),
  pRect: vec4(0, 0, 1, 1),
  morph: float(1),

  /** Metres to either side over which slope is measured; the second is 0 where it is not used. */
  slopeReach: float(15),
  slopeSkiReach: float(0),

  /** Flags: the north, east, south and west edge take the seam's heights. */
  edgeStitch: vec4(0, 0, 0, 0),
  seamH: sampler(EMPTY_F16),
  /** Flags: no ground lies beyond the north, east, south and west edge. */
  edgeOpen: vec4(0, 0, 0, 0),
  /** The node's first texel there: column, row. */
  seamOrigin: vec2(0, 0),

  /** The node's north-west corner at height 0 as the camera has it. */
  viewAt: vec3(0, 0, 0),

  /** The world z of the north and south edge, and what bends the rows between them. */
  zEnds: vec2(0, 0),
  zPoly: vec3(0, 0, 0),
} satisfies Record<string, UniformRow>;

export type NodeUniforms = UniformsOf<typeof NODE_UNIFORMS>;

/** The array that holds all numbers of a node. */
export const NODE_VALUES = 'nodeValues';
const PACKED = new PackedTable(NODE_VALUES, NODE_UNIFORMS);

export const NODE_SAMPLERS = PACKED.samplers;

/** Declares a node's uniforms. */
export const NODE_GLSL = PACKED.glsl;

/** What a node is drawn with, at first. */
export const packedNode = () => PACKED.make();
export const nodeUniforms = () => packedNode().uniforms as unknown as NodeUniforms;
