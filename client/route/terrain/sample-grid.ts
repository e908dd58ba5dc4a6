// Fills a search grid with the heights of the terrain's tiles.
import { cellId, cellSW } from '../../geo/frame.ts';
import {
  columnAt,
  keysUnder,
  N,
  N1,
  QN,
  QN1,
  quarterKey,
  rowAt,
  type SearchBox,
} from './lattice.ts';
import { sourceLabel } from './spacing-words.ts';

/** A square of decimetres, 0 for no data. Grids are filled from 1081 x 1081 in a quarter and 361 x 361 in a cell. */
export type HeightCodes = Uint16Array;

export type GetTile = (key: string) => HeightCodes | null | undefined;
/** Metres between the samples that a tile was made from. */
export type SpacingOf = (key: string) => number | undefined;

interface Source {
  readonly tile: HeightCodes | null;
  readonly key: string;
  answered: boolean;
}

/** Metres between the four samples around a place; NaN beside a sample without data. */
export function metresBetween(codes: HeightCodes, side: number, fx: number, fz: number): number {
  const column = Math.min(side - 2, Math.max(0, Math.floor(fx)));
  const row = Math.min(side - 2, Math.max(0, Math.floor(fz)));
  const i = row * side + column;
  const a = codes[i]!;
  const b = codes[i + 1]!;
  const c = codes[i + side]!;
  const d = codes[i + side + 1]!;
  if (!(a && b && c && d)) return Number.NaN;
  const tx = fx - column;
  const tz = fz - row;
  return 0.1 * ((1 - tz) * ((1 - tx) * a + tx * b) + tz * ((1 - tx) * c + tx * d));
}

/** Heights on the fine lattice: from quarters where they know all around a point, else from cells. */
export function sampleGrid10(
  { gx0, gn1, w, h }: SearchBox,
  qget: GetTile,
  cget: GetTile,
  qres?: SpacingOf,
  cres?: SpacingOf,
): { H: Float32Array; fine: number; src: string | null } {
  const columns = Array.from({ length: w }, (_, c) => columnAt(10, gx0 + c));
  const H = new Float32Array(w * h).fill(Number.NaN);
  const cells = new Map<string, Source>();
  const quarters = new Map<string, Source>();
  const source = (known: Map<string, Source>, key: string, get: GetTile) => {
    let found = known.get(key);
    if (!found) known.set(key, (found = { tile: get(key) ?? null, key, answered: false }));
    return found;
  };

  let fine = 0;
  for (let r = 0; r < h; r++) {
    const row = rowAt(10, gn1 - r);
    // Two samples of a quarter lie between two points of the lattice; a cell's lie three points apart.
    const fz = 2 * row.at - row.half * QN;
    const north = Math.min(QN - 1, fz);
    for (let c = 0; c < w; ) {
      // All columns up to the next tile's edge read the same two tiles.
      const { cell: cellColumn, half } = columns[c]!;
      const id = cellId(cellColumn, row.cell);
      const cell = source(cells, id, cget);
      const key = quarterKey(id, half, row.half);
      const quarter = source(quarters, key, qget);
      const codes = quarter.tile;
      for (; c < w && columns[c]!.cell === cellColumn && columns[c]!.half === half; c++) {
        const { at } = columns[c]!;
        const i = r * w + c;
        if (codes) {
          const corner = north * QN1 + 2 * at - half * QN;
          const isWhole =
            codes[corner] && codes[corner + 1] && codes[corner + QN1] && codes[corner + QN1 + 1];
          if (isWhole) {
            H[i] = codes[corner + (fz - north) * QN1]! * 0.1;
            quarter.answered = true;
            fine++;
            continue;
          }
        }
        if (!cell.tile) continue;
        H[i] = metresBetween(cell.tile, N1, at / 3, row.at / 3);
        cell.answered = true;
      }
    }
  }
  const spacings = (sources: Iterable<Source>, spacing: SpacingOf) =>
    Array.from(sources, ({ answered, key }) => (answered && spacing(key)) || 0);
  const src =
    qres && cres
      ? sourceLabel([...spacings(quarters.values(), qres), ...spacings(cells.values(), cres)])
      : null;
  return { H, fine, src };
}

/** Heights on the coarse lattice, whose points are the cells' own samples. */
export function sampleGrid30(
  box: SearchBox,
  cget: GetTile,
  cres?: SpacingOf,
): { H: Float32Array; any: boolean; src: string | null } {
  const { gx0, gx1, gn0, gn1, w, h } = box;
  const H = new Float32Array(w * h).fill(Number.NaN);
  const spacings: number[] = [];
  let any = false;
  for (const id of keysUnder(box).cs) {
    const tile = cget(id);
    if (!tile) continue;
    const [west, south] = cellSW(id).map((deg) => Math.round(deg * 10) * N) as [number, number];
    let answered = false;
    for (let gn = Math.max(gn0, south); gn <= Math.min(gn1, south + N); gn++) {
      for (let gx = Math.max(gx0, west); gx <= Math.min(gx1, west + N); gx++) {
        const code = tile[(south + N - gn) * N1 + gx - west]!;
        if (code === 0) continue;
        H[(gn1 - gn) * w + gx - gx0] = code * 0.1;
        answered = true;
      }
    }
    if (answered) spacings.push(cres?.(id) ?? 0);
    any ||= answered;
  }
  return { H, any, src: sourceLabel(spacings) };
}
