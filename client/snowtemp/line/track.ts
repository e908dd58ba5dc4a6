// A line's segments on one axis, with visible gaps where they do not meet.

import { clamp } from '../../core/clamp.ts';
import { densify } from '../../route/line/densify.ts';
import { lengthM } from '../../route/line/distance.ts';
import type { LineSegment } from './pieces.ts';

export interface TrackPoint {
  readonly lon: number;
  readonly lat: number;
  /** Metres along the track, gaps left out, and on the axis. */
  readonly s: number;
  readonly x: number;
  readonly seg: number;
  /** Within its segment. */
  readonly i: number;
}

export interface TrackGap {
  /** On the axis. */
  readonly x0: number;
  readonly x1: number;
  /** Along the track. */
  readonly s: number;
}

export interface PisteTrack {
  readonly pts: readonly TrackPoint[];
  readonly gaps: readonly TrackGap[];
  /** Metres of axis that a gap takes. */
  readonly gapPad: number;
  readonly total: number;
  readonly xTotal: number;
  readonly nSeg: number;
}

/** Points that each segment may have, however short. */
const FEWEST = 40;
const NARROWEST_GAP_M = 40;
const GAP_SHARE = 0.025;

export function buildTrack(
  segments: readonly LineSegment[],
  { stepM = 25, maxN = 4000 } = {},
): PisteTrack {
  const lengths = segments.map(lengthM);
  const raw = lengths.reduce((sum, length) => sum + length, 0);
  const gapPad = segments.length > 1 ? Math.max(NARROWEST_GAP_M, GAP_SHARE * raw) : 0;
  const pts: TrackPoint[] = [];
  const gaps: TrackGap[] = [];
  let total = 0;
  for (const [seg, { lon, lat }] of segments.entries()) {
    const pad = gapPad * seg;
    if (seg) gaps.push({ x0: total + pad - gapPad, x1: total + pad, s: total });
    const share = raw > 0 ? Math.round((maxN * lengths[seg]!) / raw) : 0;
    const line = densify(lon, lat, stepM, Math.max(FEWEST, share + 2));
    for (let i = 0; i < line.s.length; i++) {
      const s = total + line.s[i]!;
      pts.push({ lon: line.lon[i]!, lat: line.lat[i]!, s, x: s + pad, seg, i });
    }
    total += line.L;
  }
  const xTotal = total + gapPad * Math.max(0, segments.length - 1);
  return { pts, gaps, gapPad, total, xTotal, nSeg: segments.length };
}

export function axisToTrackM({ gaps, gapPad, total }: PisteTrack, x: number): number {
  let s = x;
  for (const gap of gaps) {
    if (x > gap.x0 && x < gap.x1) return gap.s;
    if (gap.x1 <= x) s -= gapPad;
  }
  return clamp(s, 0, total);
}
