// Which reads are held back while the camera moves too fast for them to be of use, when failed ones are
// asked for again, and what the caches may let go.
import { holdMs } from '../../core/net/job-priority.ts';
import type { HeightsEntry } from '../heights/heights-entry.ts';
import type { SceneState } from './state.ts';

/** Below this the camera counts as resting. */
const MOVING_MPS = 0.5;
const SETTLE_MS = 220;
/** After a flight the camera settles slowly, which is no motion of the person's. */
const FLY_TAIL_MS = 3000;
const FLY_TAIL_MPS = 20;
/** Not for ever: some devices call themselves offline that are not. */
const OFFLINE_WAITS = 6;

export function noteLatency(s: SceneState, kind: 'h' | 'p', ms: number): void {
  const before = s.latencyMs[kind];
  s.latencyMs[kind] = before ? 0.8 * before + 0.2 * ms : ms;
}

/** Milliseconds until a tile asked for now will be there. */
const etaMs = ({ latencyMs: { h, p } }: SceneState): number =>
  Math.min(1500, Math.max(300, 1.5 * Math.max(h, p)));

/** It would come after the camera has moved on. */
export const isTooLate = (s: SceneState, widthM: number, distM: number): boolean =>
  s.capActive && holdMs({ speedMps: s.speedMps, widthM, distM }) < etaMs(s);

export interface Motion {
  readonly moved: boolean;
  /** Metres a second. */
  readonly mps: number;
  /** How long the last frame took; 0 where no movement is under way. */
  readonly frameMs: number;
  readonly nowMs: number;
}

export function updateCap(s: SceneState, { moved, mps, frameMs, nowMs }: Motion): void {
  if (s.wasFlying && !s.flying) {
    s.flightEndedMs = nowMs;
    s.speedMps = 0;
  }
  s.wasFlying = s.flying;
  const isSettling = !s.flying && nowMs - s.flightEndedMs < FLY_TAIL_MS && mps < FLY_TAIL_MPS;
  s.speedMps = moved && !isSettling ? 0.6 * mps + 0.4 * s.speedMps : 0;
  const isOn = s.speedMps > MOVING_MPS && s.options.speedCap !== false;
  if (isOn || s.capActive) {
    // A slow device draws no frame for so long while the camera moves.
    s.cancelSettle = s.settleAfter(Math.max(SETTLE_MS, 2 * frameMs));
  }
  s.capActive = isOn;
}

/** How long a failed read rests. */
export const restMs = ({ retryMs, options }: SceneState): number =>
  retryMs * (options.isOffline?.() ? OFFLINE_WAITS : 1);

/** What has failed may come now. */
export function forgetFailures(s: SceneState): void {
  s.failedHeights.clear();
  s.failedPics.clear();
  s.hurryMeta?.();
  s.changed();
}

/** Wakes the scene when the first of the failed reads that it still wants may be tried again. */
export function armRetry(s: SceneState): void {
  s.cancelRetry?.();
  s.cancelRetry = undefined;
  if (s.disposed) return;
  let dueMs = Infinity;
  for (const key of s.wantedHeights.keys()) {
    if (s.heightsPending.has(key)) continue;
    dueMs = Math.min(dueMs, s.failedHeights.get(key) ?? s.missing404.get(key) ?? Infinity);
  }
  for (const key of s.wantedPics.keys()) {
    if (s.pictures.reads.has(key)) continue;
    dueMs = Math.min(dueMs, s.failedPics.get(key) ?? Infinity);
  }
  if (dueMs === Infinity) return;
  const waitMs = Math.max(0, Math.ceil(dueMs - s.now()));
  s.cancelRetry = s.options.clock.after(waitMs, () => s.changed());
}

export function areHeightsInUse(s: SceneState, entry: HeightsEntry): boolean {
  if (s.isChoosing) return true;
  if (s.wantedHeights.has(entry.key) || s.keptHeights.has(entry.key)) return true;
  for (const { hSrc, pSrc } of s.nodes.values()) if (hSrc === entry || pSrc === entry) return true;
  return false;
}
