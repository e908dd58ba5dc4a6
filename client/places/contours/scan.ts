// Finds where contour lines cross the rows and columns of a drawn node, on the very triangles that the
// ground's shader draws its lines on.
import { SEG } from '../../geo/mercator.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { MapTerrainScene } from '../../map/terrain-scene.ts';
import type { MercNode } from '../../merc/node.ts';
import type { CellChoice } from './choose.ts';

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
  readonly choice: Pick<CellChoice, 'canWin' | 'keep'>;
}

interface Sample {
  x: number;
  z: number;
  h: number;
}

/** The highest level between two heights. */
export function levelBetween(a: number, b: number, labelM: number): number | undefined {
  const [below, above] = [Math.floor(a / labelM), Math.floor(b / labelM)];
  return below === above ? undefined : Math.max(below, above) * labelM;
}

export function scanNode(node: MercNode, rule: ScanRule): void {
  const { scene, cellM } = rule;
  const [x0, , width, depth] = node.rect;
  const rowZ = scene.nodeRowZ(node);
  const apart = Math.max(1, Math.round((cellM / LINES_A_CELL / Math.max(width, depth)) * SEG));
  const step = Math.max(1, Math.min(WIDEST_STEP, Math.floor(apart / 2)));
  const sampleAt = (column: number, row: number): Sample => ({
    x: x0 + (column / SEG) * width,
    z: rowZ[row],
    h: scene.nodeSurfaceAt(node, column / SEG, row / SEG),
  });
  for (let line = 0; line <= SEG; line += apart) {
    scanLine(node, rule, step, (at) => sampleAt(at, line));
    scanLine(node, rule, step, (at) => sampleAt(line, at));
  }
}

function scanLine(
  node: MercNode,
  rule: ScanRule,
  step: number,
  sampleAt: (at: number) => Sample,
): void {
  let from = sampleAt(0);
  for (let at = 0; at < SEG; ) {
    at = Math.min(SEG, at + step);
    const to = sampleAt(at);
    if (Number.isFinite(from.h) && Number.isFinite(to.h)) {
      const level = levelBetween(from.h, to.h, rule.labelM);
      if (level !== undefined && rule.choice.canWin(from, to, level)) {
        findCrossing(node, rule, from, to, level);
      }
    }
    from = to;
  }
}

/** Between two samples the surface need not be straight: coarser meshes fan out toward a node's edge. */
function findCrossing(node: MercNode, rule: ScanRule, a: Sample, b: Sample, level: number): void {
  const { scene, heightAt, choice } = rule;
  let t = (level - a.h) / (b.h - a.h);
  let [low, high] = [0, 1];
  for (let tries = 0; tries < TRIES; tries++) {
    const [x, z] = [a.x + t * (b.x - a.x), a.z + t * (b.z - a.z)];
    // Ground of a neighbour is the neighbour's to scan.
    if (scene.nodeAt(x, z) !== node) return;
    const offM = heightAt(x, z) - level;
    if (!Number.isFinite(offM)) return;
    if (Math.abs(offM) < EXACT_M) {
      choice.keep(x, z, level);
      return;
    }
    if (offM < 0 === a.h < level) low = t;
    else high = t;
    t = (low + high) / 2;
  }
}
