// Each node's triangles on the graphics card. They are made when it is drawn: nobody else needs to know of them, since
// they show the same ground to within a pixel.
import { SAMPLES, SEG } from '../../geo/mercator.ts';
import type { HeightsEntry } from '../heights/heights-entry.ts';
import { sampleNodeHeight } from '../heights/row-polynomial.ts';
import { leanTriangles } from './lean-triangles.ts';
import type { MercNode } from './node.ts';

interface Shape {
  readonly buffer: WebGLBuffer;
  /** Numbers in it, and what it was made for. */
  readonly count: number;
  readonly of: HeightsEntry;
  readonly mayBeOffM: number;
}

const heights = new Float32Array(SAMPLES * SAMPLES);

/** As drawn at rest: 0 m where there is no data. */
function heightsOf({ hSrc, hRect }: MercNode): Float32Array {
  const isOwn = hRect[2] === 1;
  for (let at = 0; at < heights.length; at++) {
    const [column, row] = [at % SAMPLES, Math.floor(at / SAMPLES)];
    const metres = isOwn
      ? hSrc.h[at]
      : sampleNodeHeight(hSrc.h, hSrc.N, hRect, column / SEG, row / SEG);
    heights[at] = metres || 0;
  }
  return heights;
}

export class NodeShapes {
  readonly #shapes = new Map<MercNode, Shape>();
  #gl: WebGL2RenderingContext | undefined;

  /** Leaves a node's triangles bound, and answers how many numbers they are. */
  bind(gl: WebGL2RenderingContext, node: MercNode): number {
    this.#gl = gl;
    const { hSrc, mesh } = node;
    const { mayBeOffM } = mesh;
    const held = this.#shapes.get(node);
    const buffer = held?.buffer ?? gl.createBuffer();
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, buffer);
    if (held?.of === hSrc && held.mayBeOffM === mayBeOffM) return held.count;
    const triangles = leanTriangles(heightsOf(node), mayBeOffM);
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, triangles, gl.STATIC_DRAW);
    this.#shapes.set(node, { buffer, count: triangles.length, of: hSrc, mayBeOffM });
    return triangles.length;
  }

  drop(node: MercNode): void {
    this.#gl?.deleteBuffer(this.#shapes.get(node)?.buffer ?? null);
    this.#shapes.delete(node);
  }

  /** A lost graphics context has taken them along. */
  forget(): void {
    this.#shapes.clear();
  }
}
