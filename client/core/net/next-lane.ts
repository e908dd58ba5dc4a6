// Which lane of the download queue starts its first job next. Pure.
import { ON_SCREEN, yieldsToFocus } from './job-priority.ts';

export interface LaneState {
  readonly name: string;
  /** The most reads that run at once, and how many do. */
  readonly max: number;
  readonly inflight: number;
  /** Best first; background work comes last, and is not for this rule. */
  readonly queued: readonly {
    readonly idle: boolean;
    readonly focused: boolean;
    /** With the lift of a focus, and without it. */
    readonly prio: number;
    readonly basePrio: number;
  }[];
}

/** What holds while one fill starts job after job. */
export interface Fill<Lane> {
  readonly isSlow: boolean;
  readonly isGateShut: boolean;
  /** The most unfocused reads that run behind the shut gate, and how many do. */
  readonly gateOthers: number;
  others: number;
  /** With fewer reads than this, a lane need not wait for another lane's better job. */
  readonly reserve: number;
  /** Where this fill last started a job that is on screen. */
  lastOnScreen: Lane | undefined;
}

/** On a slow link fewer pictures load at once. */
export function hasSlot({ name, max, inflight }: LaneState, isSlow: boolean): boolean {
  const isCut = isSlow && name === 'imagery';
  return inflight < (isCut ? Math.min(max, max <= 8 ? 3 : 5) : max);
}

/**
 * The best job of all that may start. One that is off screen waits while any lane, even a full one,
 * has on-screen work queued, and leaves the other lanes to the next fill once this one has started
 * on-screen work.
 */
export function nextLane<Lane extends LaneState>(
  lanes: readonly Lane[],
  fill: Fill<Lane>,
): Lane | undefined {
  let best: Lane | undefined;
  let bestPrio = Infinity;
  let isOnScreenQueued = false;
  for (const lane of lanes) {
    const prio = headPrio(lane);
    isOnScreenQueued ||= prio < ON_SCREEN;
    if (prio < bestPrio && hasSlot(lane, fill.isSlow) && !isHeldBack(lane, fill)) {
      best = lane;
      bestPrio = prio;
    }
  }
  if (!best || bestPrio < ON_SCREEN) return best;
  if (isOnScreenQueued) return undefined;
  const lane = fill.lastOnScreen ?? best;
  const prio = hasSlot(lane, fill.isSlow) ? headPrio(lane) : Infinity;
  const isItsTurn = prio === bestPrio || (prio < Infinity && lane.inflight < fill.reserve);
  return isItsTurn ? lane : undefined;
}

function headPrio({ queued }: LaneState): number {
  const head = queued.at(0);
  return head?.idle === false ? head.prio : Infinity;
}

function isHeldBack(lane: LaneState, fill: Fill<unknown>): boolean {
  const [head] = lane.queued;
  if (!fill.isGateShut || head.focused) return false;
  if (yieldsToFocus(head.prio)) return true;
  // Pictures on screen pass while their lane is under half full.
  const passes =
    lane.name === 'imagery' &&
    head.basePrio < ON_SCREEN &&
    !fill.isSlow &&
    lane.inflight < Math.floor(lane.max / 2);
  return fill.others >= fill.gateOthers && !passes;
}
