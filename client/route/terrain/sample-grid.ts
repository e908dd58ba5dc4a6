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

/** 1081 x 1081 heights in decimetres; 0: no data. */
export type QuarterTile = Uint16Array;
/** 361 x 361 heights in metres; NaN: no data. */
export type CellTile = Float32Array;

export type GetQuarter = (key: string) => QuarterTile | null | undefined;
export type GetCell = (id: string) => CellTile | null | undefined;
/** Metres between the samples that a tile was made from. */
export type SpacingOf = (key: string) => number | undefined;

interface Source<T> {
  readonly tile: T | null;
  readonly key: string;
  answered: boolean;
}

/** Heights on the fine lattice: from quarters where they know all around a point, else from cells. */
export function sampleGrid10(
  { gx0, gn1, w, h }: SearchBox,
  qget: GetQuarter,
  cget: GetCell,
  qres?: SpacingOf,
  cres?: SpacingOf,
): { H: Float32Array; fine: number; src: string | null } {
  const columns = Array.from({ length: w }, (_, c) => columnAt(10, gx0 + c));
  const H = new Float32Array(w * h).fill(Number.NaN);
  const cells = new Map<string, Source<CellTile>>();
  const quarters = new Map<string, Source<QuarterTile>>();
  const source = <T>(
    known: Map<string, Source<T>>,
    key: string,
    get: (key: string) => T | null,
  ) => {
    let found = known.get(key);
    if (!found) known.set(key, (found = { tile: get(key), key, answered: false }));
    return found;
  };

  let fine = 0;
  for (let r = 0; r < h; r++) {
    const row = rowAt(10, gn1 - r);
    // Two samples of a quarter lie between two points of the lattice; a cell's lie three points apart.
    const fz = 2 * row.at - row.half * QN;
    const north = Math.min(QN - 1, fz);
    const cellRow = Math.min(N - 1, Math.floor(row.at / 3));
    const tz = row.at / 3 - cellRow;
    for (let c = 0; c < w; ) {
      // All columns up to the next tile's edge read the same two tiles.
      const { cell: cellColumn, half } = columns[c]!;
      const id = cellId(cellColumn, row.cell);
      const cell = source(cells, id, (key) => cget(key) ?? null);
      const key = quarterKey(id, half, row.half);
      const quarter = source(quarters, key, (wanted) => qget(wanted) ?? null);
      const codes = quarter.tile;
      const metres = cell.tile;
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
        if (!metres) continue;
        const column = Math.floor(at / 3);
        const tx = at / 3 - column;
        const a = cellRow * N1 + column;
        const b = a + N1;
        H[i] =
          (1 - tz) * ((1 - tx) * metres[a]! + tx * metres[a + 1]!) +
          tz * ((1 - tx) * metres[b]! + tx * metres[b + 1]!);
        cell.answered = true;
      }
    }
  }
  const spacings = (sources: Iterable<Source<unknown>>, spacing: SpacingOf) =>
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
  cget: GetCell,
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
        const metres = tile[(south + N - gn) * N1 + gx - west]!;
        if (Number.isNaN(metres)) continue;
        H[(gn1 - gn) * w + gx - gx0] = metres;
        answered = true;
      }
    }
    if (answered) spacings.push(cres?.(id) ?? 0);
    any ||= answered;
  }
  return { H, any, src: sourceLabel(spacings) };
}
