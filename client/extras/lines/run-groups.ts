// Finds the pieces that one run, or one funicular, was mapped in. Pure.

import type { IsLate } from '../../core/slices.ts';
import { METRES_PER_DEGREE, metresPerLon } from '../../geo/frame.ts';
import { joinedPieces } from './joined-pieces.ts';
import type { LineFeature } from './line-feature.ts';

const JOIN_M = 30;

type Piece = Pick<
  LineFeature,
  'type' | 'name' | 'sid' | 'area' | 'difficulty' | 'lift' | 'lon' | 'lat'
>;

/** Both ends in metres, east and north. */
function endsOf({ lon, lat }: Piece, eastM: number) {
  return [0, lon.length - 1].map(
    (i) => [(lon[i] as number) * eastM, (lat[i] as number) * METRES_PER_DEGREE] as const,
  );
}

function joinedIn(bucket: readonly number[], feats: readonly Piece[], joinM: number): number[][] {
  const pieces = bucket.map((index) => feats[index] as Piece);
  const eastM = metresPerLon(pieces[0]?.lat[0] as number);
  const ends = pieces.map((piece) => endsOf(piece, eastM));
  return joinedPieces(ends, joinM).map((run) => run.map((member) => bucket[member] as number));
}

export type RunGroups = readonly (readonly number[] | null)[];

/**
 * For each line the places of all its pieces, itself among them, ascending; null for a line in one piece. Pieces share
 * one list, which is known by its identity. They have the same name, ski area and difficulty, and an end of each lies
 * near an end of the next. Other lifts than funiculars are never joined: sections of one name are lifts of their own.
 * Pauses whenever `isLate`.
 */
export function* groupRuns(
  feats: readonly Piece[],
  isLate: IsLate,
  joinM = JOIN_M,
): Generator<void, RunGroups> {
  const buckets = new Map<string, number[]>();
  for (const [index, { type, name, sid, area, difficulty, lift, lon }] of feats.entries()) {
    const mayJoin = type === 'run' ? name !== '' : lift === 'funicular';
    if (!mayJoin || lon.length < 2) continue;
    const key = `${type}\n${difficulty}\n${sid || area}\n${name}`;
    const bucket = buckets.get(key);
    if (bucket) bucket.push(index);
    else buckets.set(key, [index]);
    if (isLate()) yield;
  }
  const groups: (readonly number[] | null)[] = feats.map(() => null);
  for (const bucket of buckets.values()) {
    if (bucket.length < 2) continue;
    for (const run of joinedIn(bucket, feats, joinM)) {
      if (run.length > 1) for (const index of run) groups[index] = run;
    }
    if (isLate()) yield;
  }
  return groups;
}
