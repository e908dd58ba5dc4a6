// Chooses the ground points where contour lines may carry their heights: after the ground has changed or
// the view has moved on, never in a frame.
import type { Clock } from '../../core/runtime.ts';
import { createSlices, whenLate } from '../../core/slices.ts';
import { FAR_MAP_D } from '../../geo/farmap.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { TopoLabelsOptions } from '../../map/ports/name-layers.ts';
import type { MapTerrainScene } from '../../map/scene/terrain-scene.ts';
import {
  contourMpp,
  contourStep,
  labelCellM,
  labelFrame,
  labelMppStep,
} from '../../shading/contours.ts';
import { CellChoice, type CrossingCandidate, rankOf } from './choose.ts';
import type { ContourAnchor, NumberState } from './number-state.ts';
import { estimate, findCrossing, type ScanRule, type Stretch, scanNode } from './scan.ts';

/** CSS pixels between numbers: on a phone, and elsewhere. */
export const LABEL_SEP = [145, 190] as const;
const LABEL_MAX = [7, 15] as const;
const ANCHOR_MULT = 6;
/** Metres to either side over which a line's direction is measured. */
const GRAD_M = 5;
/** A number that was drawn more strongly than this keeps its place. */
const HELD_ALPHA = 0.5;

export interface BuildStats {
  builds: number;
  ms: number;
  lastMs: number;
}

export interface AnchorOptions
  extends Pick<TopoLabelsOptions, 'getScene' | 'camera' | 'getTarget' | 'isOn' | 'size'> {
  readonly clock: Clock;
  /** No room for many numbers. */
  isPhone(): boolean;
  readonly labels: Pick<TopoLabelsOptions['labels'], 'poke'>;
}

/** Metres to the look point, and metres of ground a pixel there. */
interface View {
  readonly d: number;
  readonly mpp: number;
}

export interface Anchors {
  /** Chooses anew where the ground, the zoom or the place has changed, and draws a frame with the new places. */
  refresh(): readonly ContourAnchor[];
  readonly stats: BuildStats;
}

export function createAnchors(options: AnchorOptions, state: NumberState): Anchors {
  const { camera } = options;
  const stats: BuildStats = { builds: 0, ms: 0, lastMs: 0 };
  let builtKey: string | undefined;
  const slices = createSlices(options.clock, undefined, (ms) => {
    stats.lastMs += ms;
    stats.ms += ms;
  });

  /** Null while no numbers are wanted. */
  function view(): View | null {
    const d = camera.position.distanceTo(options.getTarget());
    const mpp = contourMpp(d, options.size()[1], camera.fov);
    const isWanted = options.isOn() && d < FAR_MAP_D && mpp > 0 && Number.isFinite(mpp);
    return isWanted ? { d, mpp } : null;
  }

  function keyOf(mpp: number): string {
    const { x, z } = options.getTarget();
    const cellM = labelCellM(labelMppStep(mpp), LABEL_SEP[0]);
    return [
      options.getScene().merc?.surfaceRevision ?? 0,
      ...options.size(),
      contourStep(mpp).label,
      cellM,
      Math.round(x / cellM),
      Math.round(z / cellM),
    ].join('/');
  }

  /** Rests at each `yield`. The places chosen before stay until the new ones are complete. */
  function* build({ d, mpp }: View, ts: CellStore, scene: MapTerrainScene): Generator<void> {
    const revision = scene.surfaceRevision;
    const form = options.isPhone() ? 0 : 1;
    const { label, index } = contourStep(mpp);
    const cellM = labelCellM(labelMppStep(mpp), LABEL_SEP[form]);
    const target = options.getTarget().clone();
    // All ground in view, with the far side of a tilted one.
    const reachM = 1.5 * d + 0.5 * Math.hypot(...options.size()) * mpp;
    const heightAt = ts.finestHeightAt.bind(ts);
    const { x, z } = target;
    const box = [x - reachM, z - reachM, x + reachM, z + reachM] as const;
    const rule = { scene, heightAt, cellM, labelM: label, box };
    const heldNumbers = state.mem.filter(({ won, a }) => won && a > HELD_ALPHA);
    const choice = new CellChoice({ cellM, indexM: index, heldNumbers });
    for (const node of [...scene.nodes.values()]) {
      if (node.leaving || node.hSrc.dead || distanceTo(node.rect, target) > reachM) continue;
      yield* fillCells(choice, yield* scanNode(node, rule), rule);
    }

    const off = ({ x, z, held }: CrossingCandidate) =>
      held ? -1 : Math.hypot(x - target.x, z - target.z);
    const nearest = choice.candidates().sort((a, b) => off(a) - off(b));
    const anchors: ContourAnchor[] = [];
    for (const candidate of nearest) {
      if (anchors.length >= ANCHOR_MULT * LABEL_MAX[form]) break;
      const anchor = anchorOf(candidate, heightAt, revision);
      if (anchor) anchors.push(anchor);
      yield;
    }
    Object.assign(state, { anchors, cellM });
    options.labels.poke?.();
  }

  return {
    stats,

    refresh() {
      const { ts, merc } = options.getScene();
      const seen = view();
      const key = seen ? keyOf(seen.mpp) : '';
      if (key === builtKey && ts === state.store) return state.anchors;
      slices.cancel();
      builtKey = key;
      if (!seen || !merc || ts !== state.store) state.anchors = [];
      state.store = ts;
      stats.builds++;
      stats.lastMs = 0;
      if (seen && ts && merc) {
        slices.run((isLate) => whenLate(build(seen, ts, merc), isLate), true);
      }
      return state.anchors;
    },
  };
}

/**
 * A search costs much more than a look at the samples. So the likeliest winners come first, and most others need
 * none.
 */
function* fillCells(
  choice: CellChoice,
  stretches: readonly Stretch[],
  rule: ScanRule,
): Generator<void> {
  const likely = stretches.map((stretch) => ({
    stretch,
    score: choice.scoreOf(estimate(stretch)),
  }));
  yield;
  likely.sort((a, b) => a.score - b.score);
  for (const { stretch } of likely) {
    if (!choice.canWin(stretch.a, stretch.b, stretch.v)) continue;
    const crossing = findCrossing(stretch, rule);
    if (crossing) choice.keep(crossing);
    yield;
  }
}

/** Metres from a point to the nearest of a rectangle. */
function distanceTo([left, top, width, depth]: WorldRect, { x, z }: { x: number; z: number }) {
  const east = Math.max(left - x, 0, x - left - width);
  return Math.hypot(east, Math.max(top - z, 0, z - top - depth));
}

function anchorOf(
  candidate: CrossingCandidate,
  heightAt: (x: number, z: number) => number,
  revision: number,
): ContourAnchor | null {
  const { x, z, v } = candidate;
  const gx = (heightAt(x + GRAD_M, z) - heightAt(x - GRAD_M, z)) / (2 * GRAD_M);
  const gz = (heightAt(x, z + GRAD_M) - heightAt(x, z - GRAD_M)) / (2 * GRAD_M);
  // None on level ground, and none beside a missing height.
  const frame = labelFrame(gx, gz);
  if (!frame) return null;
  const { tx, tz } = frame;
  const untested = { testedRevision: revision, isOnLine: true, sightKey: '', sight: 1 };
  return { x, z, v, tx, tz, gx, gz, rank: rankOf(candidate), ...untested };
}
