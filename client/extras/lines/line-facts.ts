// What a line's card tells of its course. Pure.
import type { DrapedPolyState } from '../../ground/draped-line.ts';
import { lengthM } from '../../route/line/distance.ts';
import type { DrawnLine, LineFeature } from './line-feature.ts';

/** Metres. Heights are NaN while the ground there has not come. */
export interface LineFacts<Line> {
  readonly feat: Line;
  /** Of all pieces that it is mapped in, and how many they are. */
  readonly length: number;
  readonly pieces: number;
  readonly top: number;
  readonly bottom: number;
  /** Between the heights that these were read from, where they lie farthest apart; infinite for unknown. */
  readonly spacingM: number;
}

export function factsOf<Line extends DrawnLine & Partial<Pick<LineFeature, 'type'>>>(
  feat: Line,
  pieces: readonly { readonly line: Line; readonly drawn: DrapedPolyState }[],
  spacingAt: (x: number, z: number) => number,
): LineFacts<Line> {
  let length = 0;
  let top = Number.NEGATIVE_INFINITY;
  let bottom = Number.POSITIVE_INFINITY;
  let spacingM = 0;
  for (const { line, drawn } of pieces) {
    length += lengthM(line);
    const { x, z } = drawn;
    for (const end of [0, -1]) {
      if (x && z) spacingM = Math.max(spacingM, spacingAt(x.at(end)!, z.at(end)!));
    }
    // Neither a lift nor a tunnel follows the ground between its two ends.
    const isFromEndToEnd = line.type === 'lift' || drawn.chord;
    const heights = isFromEndToEnd ? [drawn.h[0], drawn.h.at(-1)] : drawn.h;
    for (const height of heights) {
      if (height === undefined || !Number.isFinite(height)) continue;
      top = Math.max(top, height);
      bottom = Math.min(bottom, height);
    }
  }
  const isKnown = top >= bottom;
  return {
    feat,
    length,
    pieces: pieces.length,
    top: isKnown ? top : Number.NaN,
    bottom: isKnown ? bottom : Number.NaN,
    spacingM,
  };
}

/** The newer ones, unless they have lost something: the map drops fine ground that is seen from afar. */
export function keepKnown<Line>(known: LineFacts<Line>, now: LineFacts<Line>): LineFacts<Line> {
  const hasLostHeights = Number.isNaN(now.top);
  const hasLostPieces = now.pieces < known.pieces;
  const isCoarser = now.pieces === known.pieces && now.spacingM > known.spacingM;
  return hasLostHeights || hasLostPieces || isCoarser ? known : now;
}
