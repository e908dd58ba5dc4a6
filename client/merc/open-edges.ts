// Where the drawn ground ends for good: its outermost nodes fade out there.
import { ancestorAt, key } from '../geo/mercator.ts';
import type { CoverageQuestions } from './coverage.ts';
import type { MercNode } from './node.ts';

/** Steps in x and y to the tile north, east, south and west, as the uniform has them. */
const SIDES = [
  [0, -1],
  [1, 0],
  [0, 1],
  [-1, 0],
] as const;

type Drawn = Pick<MercNode, 'z' | 'x' | 'y'>;

/** A 1 for each side without ground. What is only not loaded yet is ground too. */
export function openEdges(
  { z, x, y }: Drawn,
  cov: Pick<CoverageQuestions, 'exists'>,
  drawn: ReadonlyMap<string, Drawn>,
  rootZ: number,
): [north: number, east: number, south: number, west: number] {
  function isOpen(side: number): number {
    const [dx, dy] = SIDES[side];
    if (cov.exists(z, x + dx, y + dy)) return 0;
    // A coarser neighbour reaches farther than the release's tiles of this level.
    for (let level = z - 1; level >= rootZ; level--) {
      if (drawn.has(key(...ancestorAt(z, x + dx, y + dy, level)))) return 0;
    }
    return 1;
  }
  return [isOpen(0), isOpen(1), isOpen(2), isOpen(3)];
}
