// Runs in the page: one square of ground drawn straight from above, lit and marked.
import {
  DataTexture,
  GLSL3,
  Mesh,
  OrthographicCamera,
  Scene,
  ShaderMaterial,
  SRGBColorSpace,
  Vector3,
  WebGLRenderer,
} from 'three';
import { heightTexture } from '../../client/ground/data-textures.ts';
import { gridGeometry } from '../../client/ground/grid-geometry.ts';
import { tileMaterial } from '../../client/ground/shader/overview-material.ts';
import { nodeUniforms, sharedUniforms } from '../../client/ground/shader/terrain-uniforms.ts';
import { TILE_FRAG } from '../../client/ground/shader/tile-frag.ts';
import { MERC_VERT } from '../../client/merc/node/node-shader.ts';
import { slopeAspectAt } from '../../client/merc/scene/queries.ts';

const SIDE_PX = 64;
const N = 128;
const SIDE_M = 1280;
/** Samples of neighbours around a tile's own. */
const MARGIN = 20;

export interface Ground {
  /** A node of the terrain scene, else a mesh of the overview. */
  isNode?: boolean;
  heightM: number;
  /** Metres a metre toward the east. */
  rise?: number;
  /** Bytes of a picture of one colour. */
  picture?: [number, number, number];
  hasWater?: boolean;
  /** Water lies south of a line that falls so many samples a sample, as each sample's yes or no. */
  shoreFall?: number;
  /** Metres from the mesh's north-west corner at `heightM`: east, up, south. */
  camera?: [number, number, number];
  /** Uniforms; vectors and colours as lists. */
  values?: Record<string, number | number[]>;
}

const renderer = new WebGLRenderer({ antialias: false, preserveDrawingBuffer: true });
renderer.setSize(SIDE_PX, SIDE_PX);
renderer.setClearColor(0, 0);

/** Pairs as the ground's shader reads them. */
const withWater = (codes: Uint16Array, isWater: (at: number) => boolean = () => false) =>
  Uint16Array.from({ length: 2 * codes.length }, (_, at) =>
    at % 2 ? Number(isWater((at - 1) / 2)) : codes[at / 2],
  );

function material({
  isNode,
  heightM,
  rise = 0,
  picture,
  hasWater,
  shoreFall,
}: Ground): ShaderMaterial {
  const side = N + 1;
  const codes = Uint16Array.from(
    { length: side * side },
    (_, at) => 10 * (heightM + rise * ((at % side) - N / 2) * (SIDE_M / N)) + (isNode ? 1 : 0),
  );
  const isWater = (at: number) =>
    shoreFall === undefined
      ? hasWater === true
      : Math.floor(at / side) > 3 + shoreFall * (at % side);
  const heights = heightTexture(withWater(codes, isWater), side);
  const ground = tileMaterial(sharedUniforms(), heights, N, [0, 0, SIDE_M, SIDE_M]);
  const u = ground.uniforms;
  if (picture) {
    const texture = new DataTexture(new Uint8Array([...picture, 255]), 1, 1);
    texture.colorSpace = SRGBColorSpace;
    texture.needsUpdate = true;
    u.ortho.value = texture;
    u.hasOrtho.value = 1;
  }
  if (!isNode) return ground;
  const own = nodeUniforms();
  own.hScale.value = 0.1;
  own.zEnds.value.set(0, SIDE_M);
  own.rect.value.copy(u.rect.value);
  own.texelM.value.copy(u.texelM.value);
  own.hasOrtho.value = u.hasOrtho.value;
  return new ShaderMaterial({
    glslVersion: GLSL3,
    defines: { MERC_NODE: 1, SLOPES: 1 },
    vertexShader: MERC_VERT,
    fragmentShader: TILE_FRAG,
    uniforms: { ...u, ...own, hmap: u.hmap, ortho: u.ortho },
  });
}

/** Answers the bytes of a pixel, counted from the north-west. */
function draw(ground: ShaderMaterial, [x, y, z]: [number, number, number], groundM: number) {
  const mesh = new Mesh(gridGeometry(N), ground);
  mesh.frustumCulled = false;
  const scene = new Scene();
  scene.add(mesh);
  const camera = new OrthographicCamera(-x, SIDE_M - x, z, z - SIDE_M, y - 10_000, y + 10_000);
  camera.position.set(x, groundM + y, z);
  camera.up.set(0, 0, -1);
  camera.lookAt(x, 0, z);
  camera.updateMatrixWorld();
  const corner = new Vector3().applyMatrix4(camera.matrixWorldInverse);
  ground.uniforms.viewAt?.value.copy(corner);
  renderer.render(scene, camera);
  const gl = renderer.getContext();
  const all = new Uint8Array(4 * SIDE_PX * SIDE_PX);
  gl.readPixels(0, 0, SIDE_PX, SIDE_PX, gl.RGBA, gl.UNSIGNED_BYTE, all);
  return (column: number, row: number) => {
    const at = 4 * ((SIDE_PX - 1 - row) * SIDE_PX + column);
    return [...all.subarray(at, at + 4)];
  };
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
  const pixel = draw(mat, ground.camera ?? [SIDE_M / 2, 400, SIDE_M / 2], ground.heightM);
  return pixels.map(([column, row]) => pixel(column, row));
}

/**
 * The most degrees by which the slope that the shader colours and the one that people read differ, over
 * rough ground with cliffs. The node draws the north-west part of its heights' tile, which has a neighbour in the
 * north alone.
 */
export function slopesApart(part: number, reachM: number, skiReachM: number): number {
  const side = N + 1;
  const codes = Uint16Array.from({ length: side * side }, (_, at) => {
    const [i, j] = [at % side, Math.floor(at / side)];
    const cliff = (i + j) % 23 > 11 ? 25 : 0;
    return 20_000 + 10 * (60 * Math.sin(i / 5) * Math.cos(j / 7) + 9 * Math.sin(i * j) + cliff);
  });
  const texelM = SIDE_M / N / part;
  const mat = material({ isNode: true, heightM: 0 });
  mat.fragmentShader = TILE_FRAG.replace(
    /fragColor = edgeOpen[^;]*;/,
    'float bytes = slopeAsp(vUv).x / 90.0 * 255.0; fragColor = vec4(floor(bytes) / 255.0, fract(bytes), 0.0, 1.0);',
  );
  const u = mat.uniforms;
  const tex = heightTexture(withWater(codes), side, MARGIN);
  const data = tex.image.data as Uint16Array;
  const north = 2 * MARGIN * (side + 2 * MARGIN);
  for (let at = 0; at < north; at += 2) data[at] = 20_000 + 400 * Math.sin(at / 9);
  u.hmap.value = tex;
  u.hPad.value = MARGIN;
  u.hRect.value.set(0, 0, part, part);
  u.texelM.value.set(texelM, texelM);
  u.slopeReach.value = reachM;
  u.slopeSkiReach.value = skiReachM;
  const pixels = draw(mat, [SIDE_M / 2, 400, SIDE_M / 2], 0);

  const node = {
    z: 0,
    x: 0,
    y: 0,
    rect: [0, 0, SIDE_M, SIDE_M],
    poly: { z0: 0, z1: SIDE_M, c0: 0, c1: 0, c2: 0 },
    hSrc: { N, pad: MARGIN, tex, scale: 0.1, offset: 0, dead: false },
    hRect: [0, 0, part, part],
    srcTexelM: [texelM, texelM],
    slopeReachM: reachM,
    slopeSkiReachM: skiReachM,
    picAncestors: ['0/0/0'],
  };
  const scene = {
    drawn: new Map([['0/0/0', node]]),
    found: [null],
    frame: { toGeo: () => [0, 0] },
  } as unknown as Parameters<typeof slopeAspectAt>[0];
  let worst = 0;
  for (let row = 0; row < SIDE_PX; row++) {
    for (let column = 0; column < SIDE_PX; column++) {
      const [x, z] = [column, row].map((at) => ((at + 0.5) * SIDE_M) / SIDE_PX);
      const [high, low] = pixels(column, row);
      const drawn = ((high + low / 255) / 255) * 90;
      const read = slopeAspectAt(scene, x, z)?.slope_deg ?? Number.NaN;
      const apart = Math.abs(drawn - read);
      if (!(apart <= worst)) worst = apart;
    }
  }
  return worst;
}
