// Each node's triangles on the graphics card. They are made for the frame that draws it: nobody else needs to know of
// them, since they show its ground to within a pixel, but for the cells beside a seam.
import type { Texture } from 'three';
import { SAMPLES, SEG } from '../../geo/mercator.ts';
import type { SharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import { sampleNodeHeight } from '../heights/row-polynomial.ts';
import { type Kept, MercLRU } from '../merc-lru.ts';
import { addBorder } from './border-distance.ts';
import { leanTriangles } from './lean-triangles.ts';
import type { MercNode } from './node.ts';

interface Shape extends Kept {
  readonly buffer: WebGLBuffer;
  /** Numbers in it, and what it was made for: the heights' tile, the forecast's border, and how far it may lie off. */
  readonly count: number;
  readonly of: string;
  readonly border: Texture;
  readonly mayBeOffM: number;
}

/** Mostly more than are in view: who turns back finds them again. Some 30 kB each. */
export const MOST_SHAPES = 512;

const heights = new Float32Array(SAMPLES * SAMPLES);

/** As drawn at rest: 0 m where there is no data. */
function heightsOf({ hSrc: { h, N }, hRect }: MercNode): Float32Array {
  if (hRect[2] === 1) {
    for (let at = 0; at < heights.length; at++) heights[at] = h[at] || 0;
    return heights;
  }
  for (let row = 0, at = 0; row <= SEG; row++) {
    for (let column = 0; column <= SEG; column++, at++) {
      heights[at] = sampleNodeHeight(h, N, hRect, column / SEG, row / SEG) || 0;
    }
  }
  return heights;
}

export class NodeShapes extends MercLRU<Shape> {
  readonly #shared: SharedUniforms;

  constructor(shared: SharedUniforms) {
    super(MOST_SHAPES);
    this.#shared = shared;
  }

  /** Makes what nodes lack, in steps before a frame draws them. What others have is not to make room for it. */
  *make(gl: WebGL2RenderingContext, nodes: readonly MercNode[]): Generator<void, void> {
    // The screenshot mode draws over a thousand.
    this.max = Math.max(MOST_SHAPES, nodes.length);
    this.trim();
    const lacking = nodes.filter((node) => !this.#isFit(this.get(node.key), node));
    for (const node of lacking) {
      this.#renew(gl, node);
      yield;
    }
  }

  /** Leaves a node's triangles bound, and answers how many numbers they are. */
  bind(gl: WebGL2RenderingContext, node: MercNode): number {
    const held = this.get(node.key);
    const { buffer, count } = this.#isFit(held, node) ? held : this.#renew(gl, node);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, buffer);
    return count;
  }

  #isFit(made: Shape | undefined, { hSrc, mesh }: MercNode): made is Shape {
    const { borderTex } = this.#shared;
    return (
      made?.of === hSrc.key && made.border === borderTex.value && made.mayBeOffM === mesh.mayBeOffM
    );
  }

  #renew(gl: WebGL2RenderingContext, node: MercNode): Shape {
    const { mayBeOffM } = node.mesh;
    const triangles = leanTriangles(addBorder(heightsOf(node), node, this.#shared), mayBeOffM);
    const buffer = this.peek(node.key)?.buffer ?? gl.createBuffer();
    // Triangles belong to whatever was drawn last.
    const drawn = gl.getParameter(gl.VERTEX_ARRAY_BINDING) as WebGLVertexArrayObject | null;
    gl.bindVertexArray(null);
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, buffer);
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, triangles, gl.STATIC_DRAW);
    gl.bindVertexArray(drawn);
    const shape: Shape = {
      buffer,
      count: triangles.length,
      of: node.hSrc.key,
      border: this.#shared.borderTex.value,
      mayBeOffM,
      dispose: () => gl.deleteBuffer(buffer),
    };
    this.set(node.key, shape);
    return shape;
  }
}
