// Where the drawn ground ends for good: its outermost nodes fade out there.
import { key } from '../../geo/mercator.ts';
import type { CoverageQuestions } from '../release/coverage.ts';
import type { MercNode } from './node.ts';

type Drawn = Pick<MercNode, 'z' | 'x' | 'y'>;

/** A 1 for each side without ground. What is only not loaded yet is ground too. */
export function openEdges(
  { z, x, y }: Drawn,
  cov: Pick<CoverageQuestions, 'exists'>,
  drawn: ReadonlyMap<string, Drawn>,
  rootZ: number,
): [north: number, east: number, south: number, west: number] {
  const isOpen = (tileX: number, tileY: number) =>
    cov.exists(z, tileX, tileY) || isUnderCoarser(z, tileX, tileY, drawn, rootZ) ? 0 : 1;
  return [isOpen(x, y - 1), isOpen(x + 1, y), isOpen(x, y + 1), isOpen(x - 1, y)];
}

/** A coarser neighbour reaches farther than the release's tiles of a level. */
function isUnderCoarser(
  z: number,
  x: number,
  y: number,
  drawn: ReadonlyMap<string, Drawn>,
  rootZ: number,
): boolean {
  for (let level = z - 1; level >= rootZ; level--) {
    if (drawn.has(key(level, x >> (z - level), y >> (z - level)))) return true;
  }
  return false;
}
