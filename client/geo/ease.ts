// Motion that goes on toward a goal by the same part of what is left in the same time.

const FRAME_MS = 16;

/** The part that is gone in `since`: 63 % in `tau`. After a pause it goes on as if that had been `longest`. */
export const easeShare = (since: number, tau: number, longest = Number.POSITIVE_INFINITY): number =>
  -Math.expm1(-Math.min(longest, Math.max(0, since)) / tau);

/** The share of each frame, for one who asks in every frame. */
export function frameShares(tauMs: number, longestMs: number): (nowMs: number) => number {
  let lastMs: number | undefined;
  return (nowMs) => {
    const share = easeShare(nowMs - (lastMs ?? nowMs - FRAME_MS), tauMs, longestMs);
    lastMs = nowMs;
    return share;
  };
}
