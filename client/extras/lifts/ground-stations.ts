// Stations of lifts that run on the ground or in a tunnel, often mapped in pieces. Pure.
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { StationSign } from './lift-geometry.ts';
import { alongCourse, pointAt } from './rope.ts';

/** A piece of a lift, in world metres. */
export interface LiftPiece {
  /** Pieces of one lift share it. */
  readonly lift: number;
  readonly x: ArrayLike<number>;
  readonly z: ArrayLike<number>;
  readonly color: number;
}

/**
 * Metres on the plan, heights left out, within which the ends of two pieces count as joined.
 */
const JOIN_M = 30;
/** Shorter lifts get no signs. */
const SHORTEST_M = 150;

interface End {
  readonly piece: LiftPiece;
  readonly x: number;
  readonly z: number;
}

const lengthOf = (piece: LiftPiece) => alongCourse(piece).at(-1) as number;

const touch = (a: End, b: End) => Math.hypot(a.x - b.x, a.z - b.z) <= JOIN_M;

const endsOf = (piece: LiftPiece): End[] =>
  [0, piece.x.length - 1].map((i) => ({ piece, x: piece.x[i] as number, z: piece.z[i] as number }));

function signsOf(lift: readonly LiftPiece[], heightAt: HeightFunction): StationSign[] {
  // The sum over all pieces counts: pieces of 100 m and 60 m pass together, though neither would
  // alone.
  if (lift.reduce((sum, piece) => sum + lengthOf(piece), 0) < SHORTEST_M) return [];
  const ends = lift.flatMap(endsOf);
  // An end that touches another piece is a joint inside the lift, not a station. The two ends of
  // one piece never cancel each other, however close they are.
  const free = ends.filter(
    (end) => !ends.some((other) => other.piece !== end.piece && touch(end, other)),
  );
  const heights = free.map(({ x, z }) => heightAt(x, z));
  // One unknown height drops all signs of the lift, since the split below needs the true lowest
  // and highest.
  if (!heights.every(Number.isFinite)) return [];
  const [low, high] = [Math.min(...heights), Math.max(...heights)];
  return free.map(({ x, z, piece }, i) => {
    const y = heights[i] as number;
    // Split at the middle height: ends at 1000, 1400 and 2000 m have it at 1500, so only the last
    // is a mountain station. On level ground all are valley stations.
    const kind = high > low && y >= (low + high) / 2 ? 'mountain' : 'valley';
    return { x, y, z, kind, color: piece.color, ropeM: 0 };
  });
}

export function groundStations(
  pieces: readonly LiftPiece[],
  heightAt: HeightFunction,
): StationSign[] {
  const lifts = new Set(pieces.map(({ lift }) => lift));
  return [...lifts].flatMap((lift) =>
    signsOf(
      pieces.filter((piece) => piece.lift === lift),
      heightAt,
    ),
  );
}

/** Halfway along a lift. */
export function starOn(
  piece: LiftPiece,
  heightAt: HeightFunction,
  color: number,
): StationSign | null {
  const along = alongCourse(piece);
  // Half of the length, not the middle entry of the list, whose points may be unevenly spaced.
  const [x, z] = pointAt(piece, along, (along.at(-1) as number) / 2);
  const y = heightAt(x, z);
  return Number.isFinite(y) ? { x, y, z, kind: 'star', color, ropeM: 0 } : null;
}
