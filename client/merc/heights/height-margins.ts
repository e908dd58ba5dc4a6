// A tile's heights with a margin of its neighbours'. Slopes and what lies around a sample need ground
// beyond the tile: without it, two tiles would disagree along their shared edge.
import { type Tile, v2lat } from '../../geo/mercator.ts';

/** (N + 1) x (N + 1) metres by rows from the north-west, NaN for no data. */
export interface TileHeights {
  readonly N: number;
  readonly h: ArrayLike<number>;
}

/** Tiles to the east and to the south, from north over east. */
export const DIRS = [
  [0, -1],
  [1, -1],
  [1, 0],
  [1, 1],
  [0, 1],
  [-1, 1],
  [-1, 0],
  [-1, -1],
] as const;

export interface NeighbourSource {
  /** How `entry` stands for the neighbour; part of the signature. */
  readonly code: string;
  readonly entry: TileHeights | null;
  /** Levels that it is coarser. */
  readonly k: number;
}

export interface NeighbourSources {
  readonly src: readonly NeighbourSource[];
  /** Tells apart what was computed with other neighbours. */
  readonly sig: string;
  /** A neighbour is still to come. */
  readonly prov: boolean;
}

const NONE: NeighbourSource = { code: '-', entry: null, k: 0 };
const UNREAD: NeighbourSource = { code: '?', entry: null, k: 0 };

/** The tile that the release has in each direction: the neighbour, an ancestor of it, or none. */
export function idealNeighbours(
  z: number,
  x: number,
  y: number,
  heightsSource: (z: number, x: number, y: number) => Tile | null,
): readonly (Tile | null)[] {
  const n = 2 ** z;
  return DIRS.map(([east, south]) =>
    y + south < 0 || y + south >= n ? null : heightsSource(z, (x + east + n) % n, y + south),
  );
}

/** What there is of them now. `peek` answers heights that have been read, and reads none. */
export function neighbourSources(
  z: number,
  x: number,
  y: number,
  ideal: readonly (Tile | null)[],
  peek: (z: number, x: number, y: number) => TileHeights | null,
): NeighbourSources {
  const n = 2 ** z;
  const src = DIRS.map(([east, south], i): NeighbourSource => {
    const tile = ideal[i];
    if (!tile) return NONE;
    const k = z - tile[0];
    const entry = peek(...tile);
    if (entry) return { code: k === 0 ? 'S' : `C${k}`, entry, k };
    const [nx, ny] = [(x + east + n) % n, y + south];
    for (let up = k + 1; up <= z; up++) {
      const instead = peek(z - up, nx >> up, ny >> up);
      if (instead) return { code: `p${up}`, entry: instead, k: up };
    }
    return UNREAD;
  });
  const sig = src.map(({ code }) => code).join(',');
  return { src, sig, prov: /[p?]/.test(sig) };
}

/** Metres with `pn` samples more on each side; NaN where nobody knows. `pn` is less than `N`. */
export function buildBlock(
  h: Float32Array | Uint16Array,
  N: number,
  pn: number,
  src: readonly Pick<NeighbourSource, 'entry' | 'k'>[],
  z: number,
  x: number,
  y: number,
): Float32Array<ArrayBuffer> {
  const W = N + 1 + 2 * pn;
  const block = new Float32Array(W * W).fill(Number.NaN);
  for (let j = 0; j <= N; j++) {
    block.set(h.subarray(j * (N + 1), (j + 1) * (N + 1)), (j + pn) * W + pn);
  }
  src.forEach(({ entry, k }, direction) => {
    if (!entry) return;
    const heightAt = heightsBeside(direction, { entry, k }, [z, x, y]);
    const { columns, rows } = marginOf(direction, N, pn);
    for (let row = rows.from; row <= rows.to; row++) {
      for (let column = columns.from; column <= columns.to; column++) {
        block[(row + pn) * W + column + pn] = heightAt(column, row);
      }
    }
  });
  return block;
}

/** What there is over a neighbour's place: a tile that is `k` levels coarser. */
export interface Beside {
  readonly entry: TileHeights;
  readonly k: number;
}

/** Metres in one of the `DIRS` from a tile, by column and row on the tile's own lattice. */
export function heightsBeside(
  direction: number,
  { entry, k }: Beside,
  [z, x, y]: Readonly<Tile>,
): (column: number, row: number) => number {
  const [east, south] = DIRS[direction];
  const { N, h } = entry;
  const n = 2 ** z;
  const finer = 2 ** k;
  // The neighbour's place in the tile that stands for it, in tiles of its own size.
  const left = N * ((((x + east + n) % n) % finer) - east);
  const top = N * (((y + south) % finer) - south);
  if (k === 0) return (column, row) => h[(top + row) * (N + 1) + left + column];
  return (column, row) => between(entry, (left + column) / finer, (top + row) / finer);
}

/** The samples of the margin in one of the `DIRS`, on the tile's own lattice. */
export function marginOf(direction: number, N: number, pn: number) {
  const [east, south] = DIRS[direction];
  return { columns: marginRange(east, N, pn), rows: marginRange(south, N, pn) };
}

/** On one side of the tile, or along it. */
function marginRange(side: -1 | 0 | 1, N: number, pn: number): { from: number; to: number } {
  if (side < 0) return { from: -pn, to: -1 };
  return side > 0 ? { from: N + 1, to: N + pn } : { from: 0, to: N };
}

/** NaN beside a missing height: a guess there would pass for ground. */
function between({ N, h }: TileHeights, px: number, py: number): number {
  const x = Math.min(N - 1, Math.floor(px));
  const y = Math.min(N - 1, Math.floor(py));
  const fx = px - x;
  const fy = py - y;
  const at = y * (N + 1) + x;
  const north = h[at] * (1 - fx) + h[at + 1] * fx;
  const south = h[at + N + 1] * (1 - fx) + h[at + N + 2] * fx;
  return north * (1 - fy) + south * fy;
}

const cosine = (degrees: number) => Math.cos((degrees * Math.PI) / 180);

/**
 * Metres a sample. North-south they hold at `latC`, so that all tiles of a level have nearly the same;
 * `rowScale` carries the rest, and two tiles agree on the row that they share.
 */
export function baseSpacing(
  rect: readonly [x: number, z: number, width: number, depth: number],
  N: number,
  z: number,
  y: number,
  latC: number,
): { dx: number; dz: number } {
  const [, , width, depth] = rect;
  const middle = v2lat((y + 0.5) / 2 ** z);
  return { dx: width / N, dz: ((depth / N) * cosine(latC)) / cosine(middle) };
}

/** What to multiply a tile's `dz` by at that latitude. */
export const rowScaleAt = (lat: number, latC: number) => cosine(lat) / cosine(latC);

/** What to multiply `dz` by in each row of a block with that margin. */
export function rowScale(
  z: number,
  y: number,
  N: number,
  pn: number,
  latC: number,
): Float32Array<ArrayBuffer> {
  return Float32Array.from({ length: N + 1 + 2 * pn }, (_, row) => {
    const v = (N * y + row - pn) / (N * 2 ** z);
    return rowScaleAt(v2lat(Math.min(1, Math.max(0, v))), latC);
  });
}
