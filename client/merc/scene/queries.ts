// What others ask of the drawn ground. A place where nothing is drawn answers NaN or null.
import { gridResM, lat2v, lon2u, nid, SEG, sourceResM } from '../../geo/mercator.ts';
import type { GroundHit, GroundRay, SlopeAspect } from '../../ground/ground-questions.ts';
import { evalZPoly, sampleNodeHeight } from '../heights/row-polynomial.ts';
import { drawnSlope } from '../node/drawn-slope.ts';
import type { MercNode } from '../node/node.ts';
import { surfaceHeight, surfaceRayHit } from '../node/surface.ts';
import type { SceneState } from './state.ts';

/** Nodes found are remembered by the square of ground that was asked about, so many metres wide. */
const SQUARE_M = 512;

/** Of the drawn nodes: all by id, and the levels that there are. */
export interface NodeIndex {
  readonly drawn: ReadonlyMap<string, MercNode>;
  readonly nodes: ReadonlyMap<number, MercNode>;
  readonly levels: readonly number[];
}

function indexOf(s: SceneState): NodeIndex {
  if (s.drawnIndex?.drawn === s.drawn) return s.drawnIndex;
  const nodes = new Map<number, MercNode>();
  for (const node of s.drawn.values()) nodes.set(nid(node.z, node.x, node.y), node);
  const levels = [...new Set([...s.drawn.values()].map(({ z }) => z))];
  s.drawnIndex = { drawn: s.drawn, nodes, levels };
  return s.drawnIndex;
}

const holds = ({ rect }: MercNode, x: number, z: number) =>
  x >= rect[0] && x < rect[0] + rect[2] && z >= rect[1] && z < rect[1] + rect[3];

function mercatorOf(s: SceneState, x: number, z: number): [u: number, v: number] {
  const [lon, lat] = s.frame.toGeo(x, z);
  return [lon2u(lon), lat2v(lat)];
}

/** The node under a point: there is only one. Points of a line mostly lie in the same few. */
export function nodeAt(s: SceneState, x: number, z: number): MercNode | null {
  const square = 31 * Math.floor(x / SQUARE_M) + Math.floor(z / SQUARE_M);
  const slot = square & (s.found.length - 1);
  const found = s.found[slot];
  if (found && holds(found, x, z)) return found;
  // Lines of sight ask thousands of times a frame: a loop by numbers makes no objects.
  const [u, v] = mercatorOf(s, x, z);
  if (!(u >= 0 && u <= 1 && v >= 0 && v <= 1)) return null;
  const { nodes, levels } = indexOf(s);
  for (let i = 0; i < levels.length; i++) {
    const side = 2 ** levels[i];
    const tx = Math.min(side - 1, Math.floor(u * side));
    const ty = Math.min(side - 1, Math.floor(v * side));
    const node = nodes.get(nid(levels[i], tx, ty));
    if (!node) continue;
    s.found[slot] = node;
    return node;
  }
  return null;
}

export const movedAt = (s: SceneState, x: number, z: number): number =>
  nodeAt(s, x, z)?.movedAt ?? Infinity;

export function heightAt(s: SceneState, x: number, z: number): number {
  const node = nodeAt(s, x, z);
  return node && !node.hSrc.dead ? surfaceHeight(node, x, z) : Number.NaN;
}

/** Off the drawn surface by a few metres on steep ground. */
export function sightHeightAt(s: SceneState, x: number, z: number): number {
  const node = nodeAt(s, x, z);
  if (!node || node.hSrc.dead) return Number.NaN;
  const { hSrc, hRect, poly, rect } = node;
  const v = Math.min(1, Math.max(0, (z - poly.z0) / (poly.z1 - poly.z0)));
  return sampleNodeHeight(hSrc.h, hSrc.N, hRect, (x - rect[0]) / rect[2], v);
}

/** The height at a node's own (u, v), on the rows that it is drawn with. */
export function nodeSurfaceAt(node: MercNode, u: number, v: number): number {
  const [x0, , width] = node.rect;
  return node.hSrc.dead ? Number.NaN : surfaceHeight(node, x0 + width * u, evalZPoly(node.poly, v));
}

export const finestResAt = (s: SceneState, x: number, z: number): number =>
  Math.max(...(nodeAt(s, x, z)?.srcTexelM ?? [Number.NaN]));

export function sourceResAt(s: SceneState, x: number, z: number): number {
  const node = nodeAt(s, x, z);
  return node ? sourceResM(node.srcZ, Math.max(...node.srcTexelM)) : Number.NaN;
}

export const slopeReachAt = (s: SceneState, x: number, z: number): number =>
  nodeAt(s, x, z)?.slopeReachM ?? Number.NaN;

export function slopeAspectAt(s: SceneState, x: number, z: number): SlopeAspect | null {
  const node = nodeAt(s, x, z);
  if (!node || node.hSrc.dead) return null;
  const { rect, poly } = node;
  return drawnSlope(node, (x - rect[0]) / rect[2], rowShareOf(poly, z));
}

/** Where a world z lies between a node's north and south edge, by halving. */
export function rowShareOf(poly: MercNode['poly'], z: number): number {
  let [low, high] = [0, 1];
  for (let round = 0; round < 40; round++) {
    const middle = (low + high) / 2;
    if (evalZPoly(poly, middle) < z) low = middle;
    else high = middle;
  }
  return (low + high) / 2;
}

export function drawnSpacingAt(s: SceneState, x: number, z: number): [number, number] | null {
  const node = nodeAt(s, x, z);
  if (!node || node.hSrc.dead) return null;
  return [node.rect[2] / SEG, node.rect[3] / SEG];
}

export function drawnStepAt(s: SceneState, x: number, z: number): number {
  return Math.max(...(drawnSpacingAt(s, x, z) ?? [Number.NaN]));
}

/** The deepest level with heights at a place, and the spacing of its grid. */
function availableAt(s: SceneState, x: number, z: number): { level: number; gridM: number } | null {
  const [u, v] = mercatorOf(s, x, z);
  const [, lat] = s.frame.toGeo(x, z);
  for (let level = s.maxZ; s.cov && level >= 0; level--) {
    const side = 2 ** level;
    if (s.cov.hasHeights(level, Math.floor(u * side), Math.floor(v * side))) {
      return { level, gridM: gridResM(level, lat) };
    }
  }
  return null;
}

export const availableResAt = (s: SceneState, x: number, z: number): number =>
  availableAt(s, x, z)?.gridM ?? Number.NaN;

export function availableSourceResAt(s: SceneState, x: number, z: number): number {
  const found = availableAt(s, x, z);
  return found ? sourceResM(found.level, found.gridM) : Number.NaN;
}

/** Where the release has its finest ground. */
export function finestAnywhere(
  s: SceneState,
  place?: string,
): { res: number; place: string } | null {
  const level = Math.max(0, ...(s.cov?.fine2.values() ?? []));
  if (level === 0) return null;
  const known = s.manifest?.standinTiles ? 'Stubaier Gletscher' : 'Tirol';
  return { res: gridResM(level, 47), place: place ?? known };
}

export const intersect = (s: SceneState, ray: GroundRay, exag = 1): GroundHit | null =>
  s.group.visible ? surfaceRayHit(s.drawn.values(), ray, exag) : null;
