import { expect, test } from 'vitest';
import { SAMPLES, SEG } from '../../geo/mercator.ts';
import type { SharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import type { MercNode } from './node.ts';
import { MOST_SHAPES, NodeShapes } from './node-shapes.ts';

test('who turns back after a long way finds the triangles of before, beside new ones', () => {
  let made = 0;
  const gl = {
    createBuffer: () => ({}),
    bindBuffer() {},
    bindVertexArray() {},
    getParameter: () => null,
    bufferData: () => void made++,
    deleteBuffer() {},
  } as unknown as WebGL2RenderingContext;
  const shared = { borderOn: { value: 0 }, borderTex: { value: null } };
  const shapes = new NodeShapes(shared as unknown as SharedUniforms);
  const h = new Float32Array(SAMPLES * SAMPLES);
  function draw(from: number, to: number): number {
    const nodes = Array.from({ length: to - from }, (_, i) => {
      const key = `${from + i}`;
      return { key, hSrc: { key, h, N: SEG }, hRect: [0, 0, 1], mesh: { mayBeOffM: 1 } };
    }) as unknown as MercNode[];
    made = 0;
    for (const _ of shapes.make(gl, nodes));
    for (const node of nodes) shapes.bind(gl, node);
    return made;
  }
  expect(draw(0, MOST_SHAPES)).toBe(MOST_SHAPES);
  expect(draw(-50, 100)).toBe(50);
  const many = 3 * MOST_SHAPES;
  draw(0, many);
  expect(draw(0, many)).toBe(0);
  draw(0, 9);
  expect(shapes.size).toBe(MOST_SHAPES);
});
