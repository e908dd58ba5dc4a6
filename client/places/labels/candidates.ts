// Which labels could stand on the map in this view, where, and how strongly. Tens of thousands pass here
// each time, so the cheapest questions come first.

import { smoothstep } from '../../geo/smoothstep.ts';
import { HIGHEST_M, inViewBand, LOWEST_M } from '../../ground/readouts/line-of-sight.ts';
import { isOnAxis, type Label } from './label.ts';
import { type PlacingView, type Seen, screenX, screenY, see } from './label-view.ts';
import { OV_RANGE_FROM, ovLabelShows } from './overview-labels.ts';

/** Half-width of the tilted view's band, 1 the screen's edge: a label takes its room before it slides in. */
const EDGE_NDC = 1.35;
const SCREEN_NDC = 1.02;
/** In the tilted view a label fades out up to this share of its reach. */
const REACH_FADE = 1.2;
/** On a flat map this share of the view's distance stands for a label's. */
const FLAT_SHARE = 0.2;
/** Of the squared distance. Nearer labels neither shrink nor fade, so their distance need not be known. */
const NEAR_SHARE = 0.07;
/** Names fainter than this are not worth drawing. */
export const FAINTEST = 0.06;
const INSET_GAP_PX = 8;

export interface CandidateView extends PlacingView {
  /** Only names chosen by hand are left, up to `secondTierD` those of the second tier. */
  readonly isCurated: boolean;
  readonly secondTierD: number;
  /** What distance leaves of all other names. */
  readonly farShare: number;
  /** Metres between which names fade into the haze. */
  readonly haze: readonly [fromM: number, toM: number] | null;
  readonly insetTop: number;
  readonly insetBottom: number;
  /** Metres above the sea, or NaN. */
  groundHeight(label: Label): number;
}

/** Writes the label's place on the screen and its opacity when the answer is true. */
export const isCandidate = (label: Label, view: CandidateView): boolean =>
  isWanted(label, view) &&
  isInReach(label, view) &&
  isInBand(label, view) &&
  findAnchor(label, view) &&
  isInWindow(label, view) &&
  isStrong(label, view);

const isSeenFromAfar = ({ kind, ovr, globe, passLead }: Label) =>
  kind === 'range' || !!ovr || !!globe || passLead > 0;

function isWanted(label: Label, view: CandidateView): boolean {
  const { force, globe, ovr, passLead } = label;
  const bendK = view.bend?.k ?? 0;
  if ((label.off || label.kindOff) && !force) return false;
  if (globe) return bendK >= 0.5;
  if (bendK > 0.6 && !force) return false;
  if (label.kind === 'range' && view.viewD > OV_RANGE_FROM) return false;
  const isChosen = force || passLead > 0;
  if ((ovr || (view.overview && !isChosen)) && !ovLabelShows(label, view.viewD)) return false;
  return !label.curOnly || view.isCurated;
}

/** Distance alone decides whether a name is in reach, but for the few that are seen from anywhere. */
export const isByDistance = ({ flat, overview, isCurated }: CandidateView): boolean =>
  flat <= 0 && !overview && !isCurated;

/** Whether an eye up to so many metres from this one may have the name in reach, where distance decides. */
export function mayReach(label: Label, { eye }: CandidateView, wayM: number): boolean {
  const reachM = REACH_FADE * label.maxDist + wayM;
  const isNear = (label.x - eye.x) ** 2 + (label.z - eye.z) ** 2 <= reachM ** 2;
  return isNear || label.force || isSeenFromAfar(label);
}

function isInReach(label: Label, view: CandidateView): boolean {
  const { cur, force, maxDist } = label;
  const { flat, viewD, eye } = view;
  label.rr = 0;
  if (force || view.overview || isSeenFromAfar(label)) return true;
  if (view.isCurated && cur !== undefined) {
    return cur > 0 && !(cur === 2 && viewD > view.secondTierD);
  }
  const flatD = FLAT_SHARE * viewD;
  if (view.isUniform) return flatD <= maxDist;
  const squared = (label.x - eye.x) ** 2 + (label.z - eye.z) ** 2;
  if (flat > 0) {
    const near = Math.sqrt(squared);
    label.rr = (near + (flatD - near) * flat) / maxDist;
    return label.rr <= 1;
  }
  const farthest = (REACH_FADE * maxDist) ** 2;
  if (squared > farthest) return false;
  if (squared > NEAR_SHARE * farthest) label.rr = Math.sqrt(squared) / maxDist;
  return true;
}

/** Spares names beside the view the question how high their ground is. */
function isInBand(label: Label, { bend, exag, matrix }: CandidateView): boolean {
  if (bend || label.force || isOnAxis(label)) return true;
  const highest = HIGHEST_M * exag + label.lift;
  return inViewBand(matrix, label.x, label.z, LOWEST_M * exag, highest, EDGE_NDC);
}

function findAnchor(label: Label, view: CandidateView): boolean {
  const { exag } = view;
  if (label.globe) label.y = label.lift;
  else if (isOnAxis(label)) label.y = (label.axisY ?? 0) * exag;
  else if (exag <= 0) label.y = label.lift;
  else {
    const ground = view.groundHeight(label);
    if (Number.isFinite(ground)) label.y = ground * exag + label.lift;
    else return label.force && Number.isFinite(label.y);
  }
  return true;
}

const seen: Seen = { nx: 0, ny: 0, nz: 0 };

function isInWindow(label: Label, view: CandidateView): boolean {
  const { x, y, z } = label;
  if (!see(view, x, y, z, seen)) return false;
  const isFree = isOnAxis(label);
  const band = view.isUniform ? SCREEN_NDC : EDGE_NDC;
  const isInBand = seen.nz < 1 && Math.abs(seen.nx) < band && Math.abs(seen.ny) < SCREEN_NDC;
  if (!isFree && !isInBand) return false;
  label.sx = screenX(seen, view);
  label.sy = screenY(seen, view);
  if (label.kind === 'peak') {
    see(view, x, y - label.lift, z, seen);
    label.gsy = screenY(seen, view);
  }
  if (isFree || label.force) return true;
  const bottom = view.h - view.insetBottom - INSET_GAP_PX;
  return label.sy >= view.insetTop + INSET_GAP_PX && label.sy <= bottom;
}

function isStrong(label: Label, view: CandidateView): boolean {
  const { force, globe, cur = 0, rr } = label;
  const { eye, haze } = view;
  let share = 1;
  if (haze && !force && !globe) {
    const distance = Math.hypot(label.x - eye.x, label.y - eye.y, label.z - eye.z);
    share = 1 - smoothstep(distance, haze[0], Math.max(haze[1], haze[0] + 1));
  }
  if (label.kind && !force && !isSeenFromAfar(label) && !(cur > 0)) share *= view.farShare;
  if (rr > 1) share *= 1 - smoothstep(rr, 1, REACH_FADE);
  label.fo = share;
  return share >= FAINTEST;
}
