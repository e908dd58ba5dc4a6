// A mesh's edge samples also hold the heights next to them in the neighbouring mesh: light falls on both
// sides of an edge as if there were none.
import type { Texture } from 'three';
import type { HeightsEntry } from './heights-entry.ts';

/** Of the texture's second channel; the last bit is water. */
const HEIGHT_BITS = 0xfffe;

/**
 * Steps east and south to the neighbour, and samples by their place `i` along an edge of `n`: its own and
 * the next inside.
 */
const SIDES = [
  { dx: 0, dy: -1, edge: (i: number) => i, inner: (i: number, n: number) => n + i },
  {
    dx: 1,
    dy: 0,
    edge: (i: number, n: number) => i * n + n - 1,
    inner: (i: number, n: number) => i * n + n - 2,
  },
  {
    dx: 0,
    dy: 1,
    edge: (i: number, n: number) => (n - 1) * n + i,
    inner: (i: number, n: number) => (n - 2) * n + i,
  },
  {
    dx: -1,
    dy: 0,
    edge: (i: number, n: number) => i * n,
    inner: (i: number, n: number) => i * n + 1,
  },
] as const;

type Joined = Pick<HeightsEntry, 'z' | 'x' | 'y' | 'tex' | 'scale' | 'offset'>;

const imageOf = ({ image }: Texture) => image as { width: number; data: Uint16Array };

function look(from: Texture, side: number, to: Texture): void {
  const { width: n, data: own } = imageOf(from);
  const { data: other } = imageOf(to);
  const { edge, dy } = SIDES[side];
  const { inner } = SIDES[(side + 2) % 4];
  // Corners belong to the north and south edge.
  const skip = dy ? 0 : 1;
  for (let i = skip; i < n - skip; i++) {
    const at = 2 * edge(i, n) + 1;
    own[at] = (own[at] & 1) | (other[2 * inner(i, n)] & HEIGHT_BITS);
  }
  from.needsUpdate = true;
}

/** Joins new heights with those around them: `at` answers the ones at hand, by steps east and south. */
export function joinHeights(
  heights: Texture,
  at: (dx: number, dy: number) => Texture | undefined | null,
): void {
  for (const [side, { dx, dy }] of SIDES.entries()) {
    const other = at(dx, dy);
    if (!other) continue;
    look(heights, side, other);
    look(other, (side + 2) % 4, heights);
  }
}

/** Joins a new tile with those around it. `tileAt` answers the ones at hand of its level. */
export function joinTiles(
  tile: Joined,
  tileAt: (z: number, x: number, y: number) => Joined | undefined | null,
): void {
  joinHeights(tile.tex, (dx, dy) => {
    const other = tileAt(tile.z, tile.x + dx, tile.y + dy);
    // The finest levels count from an offset of their own.
    const isAlike = other?.scale === tile.scale && other.offset === tile.offset;
    return isAlike ? other.tex : null;
  });
}
