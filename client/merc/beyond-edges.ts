// A tile's edge samples also hold the heights next to them in the neighbouring tile: light falls on both
// sides of an edge as if there were none.
import { SAMPLES, SEG } from '../geo/mercator.ts';
import type { HeightsEntry } from './heights-entry.ts';

/** Of the texture's second channel; the last bit is water. */
const HEIGHT_BITS = 0xfffe;

/** Steps in x and y to the neighbour, and samples by their place along the edge: its own and the next inside. */
const SIDES = [
  { dx: 0, dy: -1, edge: (i: number) => i, inner: (i: number) => SAMPLES + i },
  {
    dx: 1,
    dy: 0,
    edge: (i: number) => i * SAMPLES + SEG,
    inner: (i: number) => i * SAMPLES + SEG - 1,
  },
  {
    dx: 0,
    dy: 1,
    edge: (i: number) => SEG * SAMPLES + i,
    inner: (i: number) => (SEG - 1) * SAMPLES + i,
  },
  { dx: -1, dy: 0, edge: (i: number) => i * SAMPLES, inner: (i: number) => i * SAMPLES + 1 },
] as const;

type Joined = Pick<HeightsEntry, 'z' | 'x' | 'y' | 'tex' | 'scale' | 'offset'>;

const pairsOf = ({ tex }: Joined) => (tex.image as { data: Uint16Array }).data;

function look(from: Joined, side: number, to: Joined): void {
  const [own, other] = [pairsOf(from), pairsOf(to)];
  const { edge, dy } = SIDES[side];
  const { inner } = SIDES[(side + 2) % 4];
  // Corners belong to the north and south edge.
  const skip = dy ? 0 : 1;
  for (let i = skip; i < SAMPLES - skip; i++) {
    const at = 2 * edge(i) + 1;
    own[at] = (own[at] & 1) | (other[2 * inner(i)] & HEIGHT_BITS);
  }
  from.tex.needsUpdate = true;
}

/** Joins a new tile with those around it. `tileAt` answers the ones at hand of its level. */
export function joinTiles(
  tile: Joined,
  tileAt: (z: number, x: number, y: number) => Joined | undefined | null,
): void {
  for (const [side, { dx, dy }] of SIDES.entries()) {
    const other = tileAt(tile.z, tile.x + dx, tile.y + dy);
    // The finest levels count from an offset of their own.
    if (!other || other.scale !== tile.scale || other.offset !== tile.offset) continue;
    look(tile, side, other);
    look(other, (side + 2) % 4, tile);
  }
}
