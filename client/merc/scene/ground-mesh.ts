// Draws the nodes. The renderer takes a whole material through its checks, numbers and textures for each mesh of its
// own, hundreds of times a frame. It gets an empty mesh for each program instead, by which it sets that, the shared
// uniforms and the vertices; the nodes follow with no more than what is theirs.
import {
  type BufferGeometry,
  type Camera,
  GLSL3,
  Mesh,
  ShaderMaterial,
  type Texture,
  type WebGLRenderer,
} from 'three';
import { SEG } from '../../geo/mercator.ts';
import { gridVertices } from '../../ground/grid-geometry.ts';
import { isAtRest, isMadeFor, restDefines } from '../../ground/shader/at-rest.ts';
import { definesOf, type ShaderFeatures } from '../../ground/shader/features.ts';
import {
  NODE_SAMPLERS,
  NODE_VALUES,
  type NodeUniforms,
  nodeUniforms,
  packedNode,
  type SharedUniforms,
} from '../../ground/shader/terrain-uniforms.ts';
import { TILE_FRAG } from '../../ground/shader/tile-frag.ts';
import type { MercNode, NodeMaterial } from '../node/node.ts';
import { MERC_VERT } from '../node/node-shader.ts';
import type { SceneState } from './state.ts';

type GroundMesh = Mesh<BufferGeometry, ShaderMaterial>;

const nodeDefines = (features: ShaderFeatures) => ({ MERC_NODE: 1, ...definesOf(features) });

/** For the scene's layer and features. Nodes at rest are drawn like all others until their program is linked. */
export function applyFeatures({ features, shared, mesh, restMesh }: SceneState): void {
  if (!mesh || !restMesh) return;
  mesh.material.defines = nodeDefines(features);
  mesh.material.needsUpdate = true;
  restMesh.material.defines = { ...nodeDefines(features), ...restDefines(shared) };
  restMesh.material.needsUpdate = true;
  restMesh.removeFromParent();
}

/** Linked or not: whether it is the right one. */
export const hasRestProgram = ({ restMesh, shared }: SceneState): boolean =>
  restMesh !== undefined && isMadeFor(restMesh.material.defines, shared);

export function makeNodeMaterial(): NodeMaterial {
  const { uniforms, ...packed } = packedNode();
  // A copy: what was filled name by name is slow to read.
  return { uniforms: { ...uniforms } as unknown as NodeUniforms, ...packed };
}

/** What the renderer knows of a texture and of a material, and its types leave out. */
interface TextureRecord {
  readonly __webglTexture?: WebGLTexture;
  readonly __version?: number;
}
interface MaterialRecord {
  readonly currentProgram: { getUniforms(): ProgramUniforms };
}
interface ProgramUniforms {
  readonly map: Record<string, ProgramUniform>;
}
interface ProgramUniform {
  readonly addr: WebGLUniformLocation;
  /** Of a sampler: the unit that it reads. */
  readonly cache: readonly number[];
}

/** Uploads a texture that the GPU lacks or has otherwise. */
function handleOf(renderer: WebGLRenderer, gl: WebGL2RenderingContext, texture: Texture) {
  const { properties, state } = renderer;
  const record = properties.get(texture) as TextureRecord;
  if (texture.version > 0 && record.__version !== texture.version) {
    // It takes the first unit for that, and leaves it empty.
    state.activeTexture(gl.TEXTURE0);
    const bound = gl.getParameter(gl.TEXTURE_BINDING_2D);
    renderer.initTexture(texture);
    state.bindTexture(gl.TEXTURE_2D, bound, gl.TEXTURE0);
  }
  return record.__webglTexture as WebGLTexture;
}

/** What the nodes in view lack is made in steps, before the frame that draws them. */
export function* readyShapes({ nodes, options, shapes }: SceneState): Generator<void, void> {
  const { renderer } = options;
  if (!renderer) return;
  const seen = [...nodes.values()].filter(({ mesh }) => mesh.visible);
  const gl = renderer.getContext() as WebGL2RenderingContext;
  yield* shapes.make(gl, seen);
}

/** What the program takes from a node: it leaves out the samplers that it does not use. */
function inputsOf(uniforms: ProgramUniforms) {
  const { map } = uniforms;
  const samplers = NODE_SAMPLERS.flatMap((name, at) =>
    map[name] ? [{ at, cache: map[name].cache, last: null as Texture | null }] : [],
  );
  return { uniforms, samplers, values: map[NODE_VALUES].addr };
}

/** Where the node lies for this camera: the vertices need it exactly, and the nearest are drawn first. */
function place({ rect: [west, north, width, depth], mat, mesh }: MercNode, camera: Camera) {
  const m = camera.matrixWorldInverse.elements;
  const z = m[2] * west + m[10] * north + m[14];
  mat.uniforms.viewAt.value.set(
    m[0] * west + m[8] * north + m[12],
    m[1] * west + m[9] * north + m[13],
    z,
  );
  mesh.awayM = -z - 0.5 * (m[2] * width + m[10] * depth);
}

const nearestFirst = (a: MercNode, b: MercNode) => a.mesh.awayM - b.mesh.awayM;

function isOpen({ uniforms }: NodeMaterial): boolean {
  const { x, y, z, w } = uniforms.edgeOpen.value;
  return x + y + z + w > 0;
}

/**
 * Leaves samples of a pixel to what is drawn behind, as the colour's alpha says; the page must not shine through.
 * It keeps a graphics card from skipping hidden ground early, so only nodes that need it get it.
 */
function startMelting(gl: WebGL2RenderingContext): void {
  gl.enable(gl.SAMPLE_ALPHA_TO_COVERAGE);
  gl.colorMask(true, true, true, false);
}

function endMelting(gl: WebGL2RenderingContext): void {
  gl.disable(gl.SAMPLE_ALPHA_TO_COVERAGE);
  gl.colorMask(true, true, true, true);
}

export const groundMaterial = (shared: SharedUniforms, features: ShaderFeatures) =>
  new ShaderMaterial({
    glslVersion: GLSL3,
    vertexShader: MERC_VERT,
    fragmentShader: TILE_FRAG,
    defines: nodeDefines(features),
    uniforms: { ...shared, ...nodeUniforms() },
  });

/** Draws the nodes at rest, or all others. */
export function makeGroundMesh(s: SceneState, isForRest: boolean): GroundMesh {
  const material = groundMaterial(s.shared, s.features);
  const geometry = gridVertices(SEG);
  // Each node brings triangles of its own.
  geometry.setDrawRange(0, 0);
  const mesh = new Mesh(geometry, material);
  mesh.frustumCulled = false;
  const seen: MercNode[] = [];
  let inputs: ReturnType<typeof inputsOf> | undefined;

  mesh.onBeforeRender = (_renderer, _scene, camera) => {
    const hasRest = s.restMesh?.parent === s.group && hasRestProgram(s);
    seen.length = 0;
    for (const node of s.nodes.values()) {
      if (!node.mesh.visible) continue;
      const isApart = hasRest && isAtRest(node.mat.uniforms, node.rect, s.shared);
      if (isApart !== isForRest) continue;
      place(node, camera);
      seen.push(node);
    }
    seen.sort(nearestFirst);
  };

  mesh.onAfterRender = (renderer, _scene, _camera, _geometry, drawn) => {
    const gl = renderer.getContext() as WebGL2RenderingContext;
    // The renderer hears of a lost context a little later. A program that is made meanwhile has no inputs.
    if (!seen.length || gl.isContextLost()) return;
    const { properties, state, info } = renderer;
    const { currentProgram } = properties.get(drawn) as MaterialRecord;
    const uniforms = currentProgram.getUniforms();
    if (inputs?.uniforms !== uniforms) inputs = inputsOf(uniforms);
    const { samplers, values } = inputs;
    const liesOnOverview = s.shared.ovDrop.value > 0;
    for (const sampler of samplers) sampler.last = null;
    for (const node of seen) {
      const { mat } = node;
      const melts = liesOnOverview && isOpen(mat);
      for (const sampler of samplers) {
        const texture = mat.textures[sampler.at];
        // Many nodes share theirs.
        if (sampler.last === texture) continue;
        sampler.last = texture;
        const unit = gl.TEXTURE0 + sampler.cache[0];
        state.bindTexture(gl.TEXTURE_2D, handleOf(renderer, gl, texture), unit);
      }
      gl.uniform4fv(values, mat.values);
      const count = s.shapes.bind(gl, node);
      if (melts) startMelting(gl);
      gl.drawElements(gl.TRIANGLES, count, gl.UNSIGNED_SHORT, 0);
      if (melts) endMelting(gl);
      info.update(count, gl.TRIANGLES, 1);
    }
  };
  return mesh;
}
