// The heights of all seams in one texture. A node keeps its block for as long as it has seams, so that a
// moving camera uploads only what changed.
import { DataTexture, FloatType, NearestFilter, RedFormat, type WebGLRenderer } from 'three';
import { SAMPLES } from '../../geo/mercator.ts';
import type { MercNode } from './node.ts';
import type { SeamLine } from './seams.ts';

/** Blocks lie four in a row, each with a row of texels a side. */
const PER_ROW = 4;
const SIDES = 4;
const WIDTH = PER_ROW * SAMPLES;

interface Block {
  readonly slot: number;
  /** What each of its rows holds. */
  readonly lines: (SeamLine | null)[];
}

export interface SeamAtlas {
  readonly texture: DataTexture;
  readonly slots: Map<string, Block>;
  readonly free: number[];
  next: number;
}

function makeAtlas(nodes: number): SeamAtlas {
  const least = Math.max(SIDES, SIDES * Math.ceil((1.5 * nodes) / PER_ROW));
  const rows = 2 ** Math.ceil(Math.log2(least));
  const texture = new DataTexture(
    new Float32Array(WIDTH * rows),
    WIDTH,
    rows,
    RedFormat,
    FloatType,
  );
  texture.magFilter = NearestFilter;
  texture.minFilter = NearestFilter;
  texture.needsUpdate = true;
  return { texture, slots: new Map(), free: [], next: 0 };
}

const originOf = (slot: number): [column: number, row: number] => [
  (slot % PER_ROW) * SAMPLES,
  Math.floor(slot / PER_ROW) * SIDES,
];

const isSameLine = (a: SeamLine, b: SeamLine) =>
  a.min === b.min && a.max === b.max && a.heights.every((height, i) => height === b.heights[i]);

/** Copies a node's seams into its block; answers whether any changed. */
function fill(data: Float32Array, { slot, lines }: Block, node: MercNode): boolean {
  const [column, row] = originOf(slot);
  let changed = false;
  for (let side = 0; side < SIDES; side++) {
    const line = node.seamFrom[side];
    const before = lines[side];
    if (!line || !(node.edgeFlags & (1 << side)) || before === line) continue;
    lines[side] = line;
    // Often an edge is made anew with the same heights, and an upload costs far more than this look.
    if (before && isSameLine(before, line)) continue;
    data.set(line.heights, (row + side) * WIDTH + column);
    changed = true;
  }
  return changed;
}

interface GpuRecord {
  readonly __webglTexture?: WebGLTexture;
  readonly __version?: number;
}

/** Uploads single blocks; answers false when the texture has to go up whole. */
function uploadBlocks(texture: DataTexture, slots: readonly number[], renderer?: WebGLRenderer) {
  const record = renderer?.properties.get(texture) as GpuRecord | undefined;
  if (!renderer || !record?.__webglTexture || record.__version !== texture.version) return false;
  const gl = renderer.getContext() as WebGL2RenderingContext;
  const { state } = renderer;
  state.bindTexture(gl.TEXTURE_2D, record.__webglTexture);
  // Through the renderer, which sets only what it does not believe to be set already.
  state.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false);
  state.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
  state.pixelStorei(gl.UNPACK_ALIGNMENT, 4);
  state.pixelStorei(gl.UNPACK_ROW_LENGTH, WIDTH);
  const data = texture.image.data as Float32Array;
  for (const slot of slots) {
    const [column, row] = originOf(slot);
    const from = row * WIDTH + column;
    // Firefox copies all that it is given.
    const part = data.subarray(from, from + (SIDES - 1) * WIDTH + SAMPLES);
    gl.texSubImage2D(gl.TEXTURE_2D, 0, column, row, SAMPLES, SIDES, gl.RED, gl.FLOAT, part);
  }
  state.pixelStorei(gl.UNPACK_ROW_LENGTH, 0);
  return true;
}

/** Answers the atlas in force from now on. */
export function bindSeamAtlas(
  drawn: Iterable<MercNode>,
  before: SeamAtlas | null,
  renderer?: WebGLRenderer,
): SeamAtlas | null {
  const nodes = [...drawn];
  const stitched = new Map<string, MercNode>();
  for (const node of nodes) if (node.edgeFlags) stitched.set(node.key, node);
  if (!stitched.size) return before;
  for (const [nodeKey, { slot }] of before?.slots ?? []) {
    if (stitched.has(nodeKey)) continue;
    before?.slots.delete(nodeKey);
    before?.free.push(slot);
  }
  let atlas = before;
  const room = before ? before.texture.image.height - before.slots.size : 0;
  if (!atlas || stitched.size - atlas.slots.size > room) {
    before?.texture.dispose();
    atlas = makeAtlas(stitched.size);
  }
  const data = atlas.texture.image.data as Float32Array;
  for (const { mat } of nodes) mat.uniforms.seamH.value = atlas.texture;
  const dirty: number[] = [];
  for (const node of stitched.values()) {
    let block = atlas.slots.get(node.key);
    if (!block) {
      block = { slot: atlas.free.pop() ?? atlas.next++, lines: [null, null, null, null] };
      atlas.slots.set(node.key, block);
    }
    node.mat.uniforms.seamOrigin.value.set(...originOf(block.slot));
    if (fill(data, block, node)) dirty.push(block.slot);
  }
  if (dirty.length && !uploadBlocks(atlas.texture, dirty, renderer))
    atlas.texture.needsUpdate = true;
  return atlas;
}
