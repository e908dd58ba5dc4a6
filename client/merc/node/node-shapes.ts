// Each node's triangles on the graphics card. They are made when it is drawn: nobody else needs to know of them, since
// they show the same ground to within a pixel.
import { SAMPLES, SEG } from '../../geo/mercator.ts';
import { sampleNodeHeight } from '../heights/row-polynomial.ts';
import { leanTriangles } from './lean-triangles.ts';
import type { MercNode } from './node.ts';

interface Shape {
  readonly buffer: WebGLBuffer;
  /** Numbers in it, and what it was made for. */
  readonly count: number;
  readonly mayBeOffM: number;
}

const heights = new Float32Array(SAMPLES * SAMPLES);

/** As drawn at rest, with the seams: 0 m where there is no data. */
function heightsOf({ hSrc, hRect, edgeFlags, seamHeights }: MercNode): Float32Array {
  const isOwn = hRect[2] === 1;
  for (let row = 0, at = 0; row < SAMPLES; row++) {
    for (let column = 0; column < SAMPLES; column++, at++) {
      heights[at] =
        (isOwn ? hSrc.h[at] : sampleNodeHeight(hSrc.h, hSrc.N, hRect, column / SEG, row / SEG)) ||
        0;
    }
  }
  if (!seamHeights) return heights;
  for (let i = 0; i < SAMPLES; i++) {
    if (edgeFlags & 1) heights[i] = seamHeights[i];
    if (edgeFlags & 2) heights[i * SAMPLES + SEG] = seamHeights[SAMPLES + i];
    if (edgeFlags & 4) heights[SEG * SAMPLES + i] = seamHeights[2 * SAMPLES + i];
    if (edgeFlags & 8) heights[i * SAMPLES] = seamHeights[3 * SAMPLES + i];
  }
  return heights;
}

export class NodeShapes {
  readonly #shapes = new Map<MercNode, Shape>();
  #gl: WebGL2RenderingContext | undefined;

  /** Leaves a node's triangles bound, and answers how many numbers they are. */
  bind(gl: WebGL2RenderingContext, node: MercNode): number {
    this.#gl = gl;
    const { mayBeOffM, hasMoved } = node.mesh;
    const held = this.#shapes.get(node);
    const buffer = held?.buffer ?? gl.createBuffer();
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, buffer);
    if (held?.mayBeOffM === mayBeOffM && !hasMoved) return held.count;
    const triangles = leanTriangles(heightsOf(node), mayBeOffM);
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, triangles, gl.STATIC_DRAW);
    this.#shapes.set(node, { buffer, count: triangles.length, mayBeOffM });
    node.mesh.hasMoved = false;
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
