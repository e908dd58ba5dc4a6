// Where the terrain's tiles lie, and the two lattices that a route is searched on. Tiles begin half an
// arc-second west and south of the tenth-degree lines, where both lattices have a point: counted in
// whole lattice steps, no point falls into the wrong tile.

import { cellId, cellIndex } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';

/** Intervals along a side of a quarter tile, and of a cell tile; samples are one more. */
export const QN = 1080;
export const QN1 = QN + 1;
export const N = 360;
export const N1 = N + 1;
const MAX_SAMPLES = 2_200_000;

/** Lattice steps in a cell's side. */
const CELL_STEPS = { 10: 1080, 30: 360 } as const;
export type LatticeKind = keyof typeof CELL_STEPS;

export const LATTICE: Readonly<Record<LatticeKind, string>> = { 10: '10 m', 30: '30 m' };

/** Lattice columns and rows from west to east and south to north, ends included. */
export interface SearchBox {
  readonly kind: LatticeKind;
  readonly gx0: number;
  readonly gx1: number;
  readonly gn0: number;
  readonly gn1: number;
  readonly w: number;
  readonly h: number;
}

/** A coordinate in lattice steps: whole on a lattice point, and 0 on the edge of cell 0. */
const toLattice = (kind: LatticeKind, deg: number) => (deg * 10 + 1 / 720) * CELL_STEPS[kind];
export const fromLattice = (kind: LatticeKind, step: number) =>
  (step / CELL_STEPS[kind] - 1 / 720) / 10;

/** `kx` and `ky` are metres a degree; null when the box would be too large to search. */
export function planBox(
  kind: LatticeKind,
  points: readonly LonLat[],
  marginM: number,
  kx: number,
  ky: number,
): SearchBox | null {
  const span = (values: number[], margin: number) =>
    [
      Math.floor(toLattice(kind, Math.min(...values) - margin)),
      Math.ceil(toLattice(kind, Math.max(...values) + margin)),
    ] as const;
  const [gx0, gx1] = span(
    points.map(([lon]) => lon),
    marginM / kx,
  );
  const [gn0, gn1] = span(
    points.map(([, lat]) => lat),
    marginM / ky,
  );
  const box = { kind, gx0, gx1, gn0, gn1, w: gx1 - gx0 + 1, h: gn1 - gn0 + 1 };
  return box.w * box.h > MAX_SAMPLES ? null : box;
}

/** Where a lattice column lies: its cell, the half of it, and the steps from that cell's west edge. */
export function columnAt(kind: LatticeKind, gx: number) {
  const steps = CELL_STEPS[kind];
  const cell = Math.floor(gx / steps);
  const at = gx - cell * steps;
  return { cell, at, half: 2 * at >= steps ? 1 : 0 };
}

/** The same for a row, whose steps count from the cell's north edge. */
export function rowAt(kind: LatticeKind, gn: number) {
  const steps = CELL_STEPS[kind];
  const cell = Math.floor(gn / steps);
  const at = (cell + 1) * steps - gn;
  return { cell, at, half: 2 * at >= steps ? 1 : 0 };
}

/** `qx` is 1 in the east half, `qz` in the south one. */
export const quarterKey = (cell: string, qx: number, qz: number) => `${cell}_q${qx + 2 * qz}`;

/** The tiles under a box, from south to north and west to east; quarters on the fine lattice only. */
export function keysUnder({ kind, gx0, gn0, w, h }: SearchBox): { qs: string[]; cs: string[] } {
  const distinct = <T extends { cell: number; half: number }>(places: T[]) => [
    ...new Map(places.map((place) => [2 * place.cell + place.half, place])).values(),
  ];
  const columns = distinct(Array.from({ length: w }, (_, c) => columnAt(kind, gx0 + c)));
  const rows = distinct(Array.from({ length: h }, (_, r) => rowAt(kind, gn0 + r)));
  const qs = new Set<string>();
  const cs = new Set<string>();
  for (const row of rows) {
    for (const column of columns) {
      const cell = cellId(column.cell, row.cell);
      cs.add(cell);
      if (kind === 10) qs.add(quarterKey(cell, column.half, row.half));
    }
  }
  return { qs: [...qs], cs: [...cs] };
}

/** The quarter tile that holds a place, and the place's column and row in it, from the north-west. */
export function qAt(lon: number, lat: number): { key: string; fx: number; fz: number } {
  const column = cellIndex(lon);
  const row = cellIndex(lat);
  const inTile = (steps: number) => Math.min(2 * QN, Math.max(0, steps));
  const x = inTile((lon * 10 + 1 / 720 - column) * 2 * QN);
  const z = inTile((row + 1 - lat * 10 - 1 / 720) * 2 * QN);
  const qx = x >= QN ? 1 : 0;
  const qz = z >= QN ? 1 : 0;
  const key = quarterKey(cellId(column, row), qx, qz);
  return { key, fx: x - qx * QN, fz: z - qz * QN };
}
