// Finds where contour lines cross the rows and columns of a drawn node, on the very triangles that the
// ground's shader draws its lines on.
import { SEG } from '../../geo/mercator.ts';
import type { WorldCorners } from '../../geo/rectangles.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { MapTerrainScene } from '../../map/scene/terrain-scene.ts';
import type { MercNode } from '../../merc/node/node.ts';
import { CONTOUR_LIFT_M } from '../../shading/contours.ts';
import type { Crossing } from './choose.ts';

/** Scanned lines stand this part of a cell apart. */
const LINES_A_CELL = 4;
/** Samples between two heights of a line, at most. */
const WIDEST_STEP = 4;
const TRIES = 24;
/** Metres that a crossing may be off its level. */
const EXACT_M = 0.001;

export interface ScanRule {
  readonly scene: Pick<MapTerrainScene, 'nodeAt' | 'nodeRowZ' | 'nodeSurfaceAt'>;
  readonly heightAt: HeightFunction;
  readonly cellM: number;
  /** Metres between the levels that carry numbers. */
  readonly labelM: number;
  /** Ground beyond is not looked at. */
  readonly box: WorldCorners;
}

export interface Sample {
  readonly x: number;
  readonly z: number;
  /** Of the ground, less the lines' lift. */
  readonly h: number;
}

/** Two neighbouring samples of a row or column with a level between them. */
export interface Stretch {
  readonly node: MercNode;
  readonly a: Sample;
  readonly b: Sample;
  readonly v: number;
}

/** The highest level between two heights. */
export function levelBetween(a: number, b: number, labelM: number): number | undefined {
  const [below, above] = [Math.floor(a / labelM), Math.floor(b / labelM)];
  return below === above ? undefined : Math.max(below, above) * labelM;
}

/** Of a node's columns or rows, which lie at rising places: those from and to which a span reaches. */
function reached(place: (at: number) => number, from: number, to: number): [number, number] {
  let [first, last] = [0, SEG];
  while (first < SEG && place(first + 1) < from) first++;
  while (last > first && place(last - 1) > to) last--;
  return [first, last];
}

/** Rests after each line. */
export function* scanNode(node: MercNode, rule: ScanRule): Generator<void, Stretch[]> {
  const found: Stretch[] = [];
  const { scene, cellM, labelM, box } = rule;
  const [x0, , width, depth] = node.rect;
  const rowZ = scene.nodeRowZ(node);
  const apart = Math.max(1, Math.round((cellM / LINES_A_CELL / Math.max(width, depth)) * SEG));
  const step = Math.max(1, Math.min(WIDEST_STEP, Math.floor(apart / 2)));
  const columnX = (column: number) => x0 + (column / SEG) * width;
  const columns = reached(columnX, box[0], box[2]);
  const rows = reached((row) => rowZ[row], box[1], box[3]);

  function scanLine(line: number, isRow: boolean): void {
    const [first, last] = isRow ? columns : rows;
    const heightAt = (at: number) =>
      scene.nodeSurfaceAt(node, (isRow ? at : line) / SEG, (isRow ? line : at) / SEG) -
      CONTOUR_LIFT_M;
    const sample = (at: number, h: number): Sample => ({
      x: columnX(isRow ? at : line),
      z: rowZ[isRow ? line : at],
      h,
    });
    // Wherever the box begins, the samples are the same, and so are the crossings.
    let from = first - (first % step);
    let fromH = heightAt(from);
    while (from < last) {
      const to = Math.min(SEG, from + step);
      const toH = heightAt(to);
      const v = levelBetween(fromH, toH, labelM);
      // A missing height makes it NaN.
      if (v !== undefined && Number.isFinite(v)) {
        found.push({ node, a: sample(from, fromH), b: sample(to, toH), v });
      }
      from = to;
      fromH = toH;
    }
  }

  const isIn = (line: number, [first, last]: readonly number[]) => line >= first && line <= last;
  for (let line = 0; line <= SEG; line += apart) {
    if (isIn(line, rows)) scanLine(line, true);
    if (isIn(line, columns)) scanLine(line, false);
    yield;
  }
  return found;
}

/** Where the level would be crossed if the surface were straight between the samples. */
export function estimate({ a, b, v }: Stretch): Crossing {
  const t = (v - a.h) / (b.h - a.h);
  return { x: a.x + t * (b.x - a.x), z: a.z + t * (b.z - a.z), v };
}

/** It need not be straight: coarser meshes fan out toward a node's edge. Null where no crossing is found. */
export function findCrossing(
  { node, a, b, v }: Stretch,
  { scene, heightAt }: Pick<ScanRule, 'scene' | 'heightAt'>,
): Crossing | null {
  let t = (v - a.h) / (b.h - a.h);
  let [low, high] = [0, 1];
  for (let tries = 0; tries < TRIES; tries++) {
    const [x, z] = [a.x + t * (b.x - a.x), a.z + t * (b.z - a.z)];
    // Ground of a neighbour is the neighbour's to scan.
    if (scene.nodeAt(x, z) !== node) return null;
    const offM = heightAt(x, z) - CONTOUR_LIFT_M - v;
    if (!Number.isFinite(offM)) return null;
    if (Math.abs(offM) < EXACT_M) return { x, z, v };
    if (offM < 0 === a.h < v) low = t;
    else high = t;
    t = (low + high) / 2;
  }
  return null;
}
