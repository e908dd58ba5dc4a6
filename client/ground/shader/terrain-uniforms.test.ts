import { type IUniform, Texture } from 'three';
import { expect, test } from 'vitest';
import {
  NODE_UNIFORMS,
  type NodeUniforms,
  nodeUniforms,
  resetNodeUniforms,
  SHARED_UNIFORMS,
} from './terrain-uniforms.ts';

test("no uniform of a mesh's own hides a shared one", () => {
  expect(Object.keys(NODE_UNIFORMS).filter((name) => name in SHARED_UNIFORMS)).toEqual([]);
});

test('a material that has served one node tells nothing of it to the next', () => {
  const look = (uniforms: NodeUniforms) =>
    Object.entries(uniforms).map(([name, { value }]) => [
      name,
      value instanceof Texture ? value.uuid : JSON.stringify(value),
    ]);
  const used = nodeUniforms();
  for (const uniform of Object.values(used) as IUniform[]) {
    if (uniform.value instanceof Texture) uniform.value = new Texture();
    else if (typeof uniform.value === 'number') uniform.value = 7;
    else if ('copy' in uniform.value) uniform.value.set(7, 7, 7, 7);
  }
  expect(look(used)).not.toEqual(look(nodeUniforms()));
  resetNodeUniforms(used);
  expect(look(used)).toEqual(look(nodeUniforms()));
});
