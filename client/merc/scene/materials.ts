// The nodes' materials: one program, and a set of uniforms for each node.
//
// The renderer sends all uniforms of a material each time that it comes to another one. What all nodes share
// would so go out hundreds of times a frame. A program keeps its numbers, though: an empty mesh, drawn before
// the nodes, sends them once. Textures are bound to units anew for each material, so nodes keep them all.
import { BufferGeometry, GLSL3, type IUniform, Mesh, ShaderMaterial, Texture } from 'three';
import { nodeUniforms, resetNodeUniforms } from '../../ground/shader/terrain-uniforms.ts';
import { TILE_FRAG } from '../../ground/shader/tile-frag.ts';
import type { NodeMaterial } from '../node.ts';
import { MERC_VERT } from '../node-shader.ts';
import type { SceneState } from './state.ts';

export const featureDefines = ({ features: { AVY, CAST_SHADOWS } }: SceneState) => ({
  MERC_NODE: 1,
  ...(AVY && { AVY: 1 }),
  ...(CAST_SHADOWS && { CAST_SHADOWS: 1 }),
});

function makeMaterial(s: SceneState, uniforms: Record<string, IUniform>): ShaderMaterial {
  const material = new ShaderMaterial({
    glslVersion: GLSL3,
    vertexShader: MERC_VERT,
    fragmentShader: TILE_FRAG,
    defines: featureDefines(s),
    uniforms,
  });
  s.materials.add(material);
  material.addEventListener('dispose', () => s.materials.delete(material));
  return material;
}

/** A moving view lets go of nodes while it makes others, and for the renderer each new material is work. */
const MOST_SPARE = 64;

export const takeNodeMaterial = (s: SceneState): NodeMaterial =>
  s.spareMaterials.pop() ?? makeNodeMaterial(s);

/** Of a node that has gone. */
export function giveBackMaterial(s: SceneState, material: NodeMaterial): void {
  if (s.disposed || s.spareMaterials.length >= MOST_SPARE) {
    material.dispose();
    return;
  }
  resetNodeUniforms(material.uniforms);
  s.spareMaterials.push(material);
}

function makeNodeMaterial(s: SceneState): NodeMaterial {
  const uniforms: Record<string, IUniform> = nodeUniforms();
  const shared: Record<string, IUniform> = s.shared;
  for (const name in shared) {
    if (shared[name].value instanceof Texture) uniforms[name] = shared[name];
  }
  // A copy: what was filled name by name is slow to read, and the renderer reads it in each frame.
  return makeMaterial(s, { ...uniforms }) as unknown as NodeMaterial;
}

/**
 * Sends the shared uniforms. It has a node's attributes, on which the program depends, and asks for less than
 * nothing to be drawn: the renderer then stops short of the draw call, which would fail without textures.
 */
export function makeSharedMesh(s: SceneState): Mesh<BufferGeometry, ShaderMaterial> {
  const geometry = new BufferGeometry();
  const { attributes } = s.geometries[0];
  for (const name in attributes) geometry.setAttribute(name, attributes[name]);
  geometry.setDrawRange(0, -1);
  const mesh = new Mesh(geometry, makeMaterial(s, s.shared));
  mesh.frustumCulled = false;
  mesh.renderOrder = -1;
  return mesh;
}
