// Where nodes of different detail meet, both draw the same heights along their edge, or the sky would show
// through. The coarser side leads, and the finer one's vertices lie on its lines.
import { EAST, NORTH, nid, SAMPLES, SEG, SOUTH, WEST } from '../../geo/mercator.ts';
import { coarseNeighbour, coarsestZ } from '../cut/select-nodes.ts';
import type { HeightsEntry } from '../heights/heights-entry.ts';
import { rowsOf, sampleNodeHeight } from '../heights/row-polynomial.ts';
import type { MercNode } from './node.ts';

/** The lattice on which corners are compared: the sides of tiles of this level. */
const LATTICE_Z = 18;
const LATTICE = 2 ** LATTICE_Z;
const WHOLE = [0, 0, 1, 1] as const;

interface Edge {
  readonly node: MercNode;
  readonly side: number;
}

interface Group extends Edge {
  source: HeightsEntry;
  readonly neighbours: Edge[];
}

interface Corner {
  source: HeightsEntry;
  /** The source's, once it was asked for, or that of a coarser edge in whose middle a finer one ends. */
  height?: number;
}

/** Heights of a side's vertices, with the lowest and the highest. */
export interface SeamLine {
  readonly heights: Float32Array;
  readonly min: number;
  readonly max: number;
}

interface Memo {
  /** Key of the tile read, and metres at both ends. */
  readonly source: string;
  readonly from: number;
  readonly to: number;
  readonly ids: readonly number[];
  readonly owner: SeamLine;
  readonly neighbours: readonly SeamLine[];
}

/**
 * By edge and level. Heights of a release never change: equal edges have equal heights. Those that went
 * out of view are kept for a while, since a view that turns comes back to them: once the map in use is full,
 * it becomes the older one, and what nobody has asked for since then goes.
 */
let memo = new Map<number, Memo>();
let olderMemo = new Map<number, Memo>();
const MEMO_MAX = 1500;
/** More than there are. */
const LEVELS = 32;

export function clearSeamMemo(): void {
  memo.clear();
  olderMemo.clear();
}

function remember(id: number, heights: Memo): void {
  memo.set(id, heights);
  if (memo.size < MEMO_MAX) return;
  olderMemo = memo;
  memo = new Map();
}

const spanOf = ({ z }: { readonly z: number }) => 1 << (LATTICE_Z - z);

/** One number for a side of a node. */
const edgeId = ({ node: { z, x, y }, side }: Edge) => 4 * nid(z, x, y) + side;

const isRow = (side: number) => side === NORTH || side === SOUTH;

// The lattice point at a share of a side, which runs from the west or from the north. Two numbers in place
// of a pair: thousands are asked for when the view turns.
const pointX = ({ node, side }: Edge, t: number) =>
  (node.x + (side === EAST ? 1 : side === WEST ? 0 : t)) * spanOf(node);
const pointY = ({ node, side }: Edge, t: number) =>
  (node.y + (side === SOUTH ? 1 : side === NORTH ? 0 : t)) * spanOf(node);

const pointKey = (px: number, py: number) => px * (LATTICE + 1) + py;

/** Metres, 0 where there is no data: what the shader draws there. */
function heightAt(source: HeightsEntry, px: number, py: number): number {
  const span = spanOf(source);
  const { h, N, x, y } = source;
  return sampleNodeHeight(h, N, WHOLE, px / span - x, py / span - y) || 0;
}

const isShallower = (a: HeightsEntry, b: HeightsEntry) =>
  a.z < b.z || (a.z === b.z && a.key < b.key);

/** Whether two nodes of a level would draw different heights along their edge, now or on their way. */
const differ = (a: MercNode, b: MercNode) => a.srcZ !== b.srcZ || a.pSrc !== b.pSrc;

function cornersOf(nodes: Iterable<MercNode>): Map<number, Corner> {
  const corners = new Map<number, Corner>();
  for (const node of nodes) {
    const span = spanOf(node);
    for (let corner = 0; corner < 4; corner++) {
      const px = (node.x + (corner & 1)) * span;
      const py = (node.y + (corner >> 1)) * span;
      const at = pointKey(px, py);
      const known = corners.get(at);
      if (!known) corners.set(at, { source: node.hSrc });
      else if (isShallower(node.hSrc, known.source)) known.source = node.hSrc;
    }
  }
  return corners;
}

function groupsOf(nodes: readonly MercNode[]): Group[] {
  const index = new Map<number, MercNode>();
  for (const node of nodes) index.set(nid(node.z, node.x, node.y), node);
  const groups = new Map<number, Group>();
  const coarsest = coarsestZ(nodes);
  for (const node of nodes) {
    for (let side = 0; side < 4; side++) {
      const other = coarseNeighbour(index, node, side, coarsest);
      if (!other || other === node) continue;
      const joins = other.z < node.z || (differ(node, other) && other.key < node.key);
      if (!joins) continue;
      const ownerSide = (side + 2) % 4;
      const id = edgeId({ node: other, side: ownerSide });
      let group = groups.get(id);
      if (!group) {
        group = { node: other, side: ownerSide, source: other.hSrc, neighbours: [] };
        groups.set(id, group);
      }
      if (isShallower(node.hSrc, group.source)) group.source = node.hSrc;
      group.neighbours.push({ node, side });
    }
  }
  return [...groups.values()].sort((a, b) => a.node.z - b.node.z);
}

/** World metres along an edge of one of its vertices. */
function alongOf({ node, side }: Edge, vertex: number): number {
  return isRow(side) ? node.rect[0] + (vertex / SEG) * node.rect[2] : rowsOf(node)[vertex];
}

/** Where a neighbour's side lies along its owner's: its start and its length as shares. */
function placeOf(owner: Edge, neighbour: Edge): [offset: number, scale: number] {
  const span = spanOf(owner.node);
  const pointAt = isRow(owner.side) ? pointX : pointY;
  const start = pointAt(neighbour, 0) - pointAt(owner, 0);
  return [start / span, spanOf(neighbour.node) / span];
}

/** The neighbour's vertices on the lines between the owner's, as both lie in the world. */
function follow(owner: Edge, heights: Float32Array, neighbour: Edge): Float32Array {
  const [offset, scale] = placeOf(owner, neighbour);
  const line = new Float32Array(SAMPLES);
  for (let i = 0; i < SAMPLES; i++) {
    const at = (offset + (i / SEG) * scale) * SEG;
    if (at <= 0 || at >= SEG) {
      line[i] = heights[at <= 0 ? 0 : SEG];
      continue;
    }
    let from = Math.floor(at);
    const p = alongOf(neighbour, i);
    if (from > 0 && p < alongOf(owner, from)) from--;
    const a = alongOf(owner, from);
    const t = Math.min(1, Math.max(0, (p - a) / (alongOf(owner, from + 1) - a)));
    line[i] = heights[from] + (heights[from + 1] - heights[from]) * t;
  }
  return line;
}

function lineOf(heights: Float32Array): SeamLine {
  let [min, max] = [Infinity, -Infinity];
  for (const height of heights) {
    if (height < min) min = height;
    if (height > max) max = height;
  }
  return { heights, min, max };
}

function stitch({ node, side }: Edge, line: SeamLine): void {
  node.seamHeights ??= new Float32Array(4 * SAMPLES);
  if (node.seamFrom[side] !== line) {
    node.seamHeights.set(line.heights, side * SAMPLES);
    node.seamFrom[side] = line;
    node.movedAt = Infinity;
  }
  node.seamMin = Math.min(node.seamMin, line.min);
  node.seamMax = Math.max(node.seamMax, line.max);
  node.edgeFlags |= 1 << side;
}

function endHeight(group: Group, corners: ReadonlyMap<number, Corner>, t: 0 | 1): number {
  const px = pointX(group, t);
  const py = pointY(group, t);
  const corner = corners.get(pointKey(px, py)) as Corner;
  corner.height ??= heightAt(corner.source, px, py);
  return corner.height;
}

/** All but its ends, on which other edges have a say. */
function sampleEdge(group: Group): Float32Array {
  const heights = new Float32Array(SAMPLES);
  for (let i = 1; i < SEG; i++) {
    heights[i] = heightAt(group.source, pointX(group, i / SEG), pointY(group, i / SEG));
  }
  return heights;
}

function edgeHeights(group: Group, corners: ReadonlyMap<number, Corner>, id: number): Memo {
  const from = endHeight(group, corners, 0);
  const to = endHeight(group, corners, 1);
  const source = group.source.key;
  const known = memo.get(id) ?? olderMemo.get(id);
  const isKnown =
    known?.source === source &&
    known.from === from &&
    known.to === to &&
    known.ids.length === group.neighbours.length &&
    group.neighbours.every((edge, i) => edgeId(edge) === known.ids[i]);
  if (isKnown) return known;
  const heights = known?.source === source ? known.owner.heights.slice() : sampleEdge(group);
  heights[0] = from;
  heights[SEG] = to;
  const owner = lineOf(heights);
  // Nodes of a level have their vertices in the same places.
  const neighbours = group.neighbours.map((edge) =>
    edge.node.z === group.node.z ? owner : lineOf(follow(group, heights, edge)),
  );
  const ids = group.neighbours.map(edgeId);
  return { source, from, to, ids, owner, neighbours };
}

/** Finds all edges that need it, and gives both of their sides the same heights: in the last step, all at once. */
export function* updateSeams(drawn: Iterable<MercNode>): Generator<void, void> {
  const nodes = [...drawn];
  const corners = cornersOf(nodes);
  const groups = groupsOf(nodes);
  const found: Memo[] = [];
  for (const group of groups) {
    yield;
    // Each level that an edge is read from has its own: a turning view goes to and fro between them.
    const id = LEVELS * edgeId(group) + group.source.z;
    const heights = edgeHeights(group, corners, id);
    remember(id, heights);
    found.push(heights);
    for (let i = 0; i < group.neighbours.length; i++) {
      const neighbour = group.neighbours[i];
      if (neighbour.node.z <= group.node.z) continue;
      const [offset, scale] = placeOf(group, neighbour);
      for (let t = 0; t <= 1; t++) {
        const place = offset + t * scale;
        if (place <= 0 || place >= 1) continue;
        const corner = corners.get(pointKey(pointX(neighbour, t), pointY(neighbour, t)));
        if (corner) corner.height = heights.neighbours[i].heights[t * SEG];
      }
    }
  }
  const before = nodes.map((node) => node.edgeFlags);
  for (const node of nodes) {
    node.edgeFlags = 0;
    node.seamMin = Infinity;
    node.seamMax = -Infinity;
  }
  for (const [at, { owner, neighbours }] of found.entries()) {
    stitch(groups[at], owner);
    for (const [i, line] of neighbours.entries()) stitch(groups[at].neighbours[i], line);
  }
  for (const [i, node] of nodes.entries()) {
    const is = node.edgeFlags;
    if (is === before[i]) continue;
    node.movedAt = Infinity;
    node.mat.uniforms.edgeStitch.value.set(is & 1, (is >> 1) & 1, (is >> 2) & 1, (is >> 3) & 1);
  }
}
