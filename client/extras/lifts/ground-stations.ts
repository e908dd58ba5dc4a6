// Stations of lifts that run on the ground or in a tunnel, often mapped in pieces. Pure.
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { StationSign } from './lift-geometry.ts';

/** A piece of a lift, in world metres. */
export interface LiftPiece {
  /** Pieces of one lift share it. */
  readonly lift: string;
  readonly x: ArrayLike<number>;
  readonly z: ArrayLike<number>;
  readonly color: number;
}

const JOIN_M = 30;
/** Shorter lifts get no signs. */
const SHORTEST_M = 150;

interface End {
  readonly piece: number;
  readonly x: number;
  readonly z: number;
}

function lengthOf({ x, z }: LiftPiece): number {
  let length = 0;
  for (let i = 1; i < x.length; i++) {
    length += Math.hypot(
      (x[i] as number) - (x[i - 1] as number),
      (z[i] as number) - (z[i - 1] as number),
    );
  }
  return length;
}

const touch = (a: End, b: End) => Math.hypot(a.x - b.x, a.z - b.z) <= JOIN_M;

const endsOf = (pieces: readonly LiftPiece[]): End[] =>
  pieces.flatMap(({ x, z }, piece) =>
    [0, x.length - 1].map((i) => ({ piece, x: x[i] as number, z: z[i] as number })),
  );

/** Pieces whose ends touch, directly or by others between them. */
function runsOf(pieces: readonly LiftPiece[]): LiftPiece[][] {
  const ends = endsOf(pieces);
  const left = new Set(pieces.keys());
  const runs: LiftPiece[][] = [];
  for (const start of pieces.keys()) {
    if (!left.delete(start)) continue;
    const run = [start];
    for (const member of run) {
      for (const end of ends.filter(({ piece }) => piece === member)) {
        for (const other of ends) {
          if (touch(end, other) && left.delete(other.piece)) run.push(other.piece);
        }
      }
    }
    runs.push(run.map((member) => pieces[member] as LiftPiece));
  }
  return runs;
}

function signsOfRun(run: readonly LiftPiece[], heightAt: HeightFunction): StationSign[] {
  if (run.reduce((sum, piece) => sum + lengthOf(piece), 0) < SHORTEST_M) return [];
  const ends = endsOf(run);
  const free = ends.filter(
    (end) => !ends.some((other) => other.piece !== end.piece && touch(end, other)),
  );
  const heights = free.map(({ x, z }) => heightAt(x, z));
  if (!heights.every(Number.isFinite)) return [];
  const [low, high] = [Math.min(...heights), Math.max(...heights)];
  return free.map(({ x, z, piece }, i) => {
    const y = heights[i] as number;
    const kind = high > low && y >= (low + high) / 2 ? 'mountain' : 'valley';
    return { x, y, z, kind, color: (run[piece] as LiftPiece).color, ropeM: 0 };
  });
}

export function groundStations(
  pieces: readonly LiftPiece[],
  heightAt: HeightFunction,
): StationSign[] {
  const lifts = new Set(pieces.map(({ lift }) => lift));
  return [...lifts]
    .flatMap((lift) => runsOf(pieces.filter((piece) => piece.lift === lift)))
    .flatMap((run) => signsOfRun(run, heightAt));
}

/** Halfway along a lift. */
export function starOn(
  piece: LiftPiece,
  heightAt: HeightFunction,
  color: number,
): StationSign | null {
  const half = lengthOf(piece) / 2;
  const { x, z } = piece;
  let along = 0;
  for (let i = 1; i < x.length; i++) {
    const [ax, az, bx, bz] = [x[i - 1], z[i - 1], x[i], z[i]] as [number, number, number, number];
    const step = Math.hypot(bx - ax, bz - az);
    if (along + step >= half && step > 0) {
      const t = (half - along) / step;
      const place = { x: ax + t * (bx - ax), z: az + t * (bz - az) };
      const y = heightAt(place.x, place.z);
      return Number.isFinite(y) ? { ...place, y, kind: 'star', color, ropeM: 0 } : null;
    }
    along += step;
  }
  return null;
}
