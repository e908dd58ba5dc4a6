import { expect, test } from 'vitest';
import { NODE_UNIFORMS, SHARED_UNIFORMS } from './terrain-uniforms.ts';

test("no uniform of a mesh's own hides a shared one", () => {
  expect(Object.keys(NODE_UNIFORMS).filter((name) => name in SHARED_UNIFORMS)).toEqual([]);
});
