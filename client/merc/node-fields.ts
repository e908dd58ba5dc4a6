// The data of 0.1 degree cells on the square of a node: which cell and which place in it each texel
// reads, and whether anything under the node has changed. Pure.
import type { FieldEntry } from '../forecast/records.ts';
import { cellIndex, cellKeyAt, HALF_SECOND_TENTHS } from '../geo/frame.ts';
import { u2lon, v2lat } from '../geo/mercator.ts';
import type { SourceCell } from '../ground/cells/cell-source.ts';
import { farSnowOf } from './far-snow.ts';

/** Which cell, and which place in it, each texel of a node reads. */
export interface NodeFieldPlan {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  /** Texels a side. */
  readonly size: number;
  /** Cells that the node touches, from the west and from the north. */
  readonly nCols: number;
  readonly nRows: number;
  /** Their keys (`cellKeyAt`), by rows from the north. */
  readonly cells: Int32Array;
  /** By texel column and by texel row: the cell's column and row among those. */
  readonly colIdx: Uint16Array;
  readonly rowIdx: Uint16Array;
  /** And the place in the cell, 0 up to, but never, 1, from its west and from its north edge. */
  readonly txU: Float32Array;
  readonly tyV: Float32Array;
}

/** Texels a side of a node's data textures. */
export const FIELD_SIZE = 128;
/** Of the snow on a near node. */
export const FIELD_BYTES = 2 * FIELD_SIZE ** 2;
/**
 * Texels a side of a node's snow. From level 13 on `FIELD_SIZE` of them are as small as the forecast's squares
 * of 30 m. The two levels above are seen from where slopes can be told apart: there it takes more, or a pixel
 * would show the depth of the slope beside it. From farther away fewer make the calmer picture.
 */
export const snowSize = (z: number): number => (z === 11 || z === 12 ? 2 * FIELD_SIZE : FIELD_SIZE);
/** -1 as a half float. */
export const HALF_NODATA = 0xbc00;

const LAST_SHARE = 0.9999999;

const shareOf = (tenths: number) => Math.min(LAST_SHARE, Math.max(0, tenths - Math.floor(tenths)));

/** Texels along one side of a node: for each the number of its cell among `cells`, and its place there. */
interface Axis {
  readonly cells: readonly number[];
  readonly index: Uint16Array;
  readonly share: Float32Array;
}

/** Nodes beside each other share theirs: a view that jumps makes some hundred plans at once. */
const axes = new Map<string, Axis>();
const AXES_MAX = 512;

function axisOf(isRow: boolean, z: number, from: number, size: number, isArea: boolean): Axis {
  const name = [isRow, z, from, size, isArea].join();
  const known = axes.get(name);
  if (known) return known;
  const side = 2 ** z;
  const parts = isArea ? size : Math.max(1, size - 1);
  const offset = isArea ? 0.5 : 0;
  const cells: number[] = [];
  const index = new Uint16Array(size);
  const share = new Float32Array(size);
  for (let t = 0; t < size; t++) {
    const at = (from + (t + offset) / parts) / side;
    const degrees = isRow ? v2lat(at) : u2lon(at);
    const cell = cellIndex(degrees);
    if (cell !== cells.at(-1)) cells.push(cell);
    index[t] = cells.length - 1;
    const along = shareOf(10 * degrees + HALF_SECOND_TENTHS);
    share[t] = isRow ? Math.min(LAST_SHARE, 1 - along) : along;
  }
  if (axes.size >= AXES_MAX) axes.clear();
  const axis = { cells, index, share };
  axes.set(name, axis);
  return axis;
}

/**
 * With `texelCenter` texels are areas, as depths are drawn; without it the first and last lie on the
 * node's edges, as classes are.
 */
export function makeNodeFieldPlan(
  z: number,
  x: number,
  y: number,
  size = FIELD_SIZE,
  texelCenter = true,
): NodeFieldPlan {
  const columns = axisOf(false, z, x, size, texelCenter);
  const rows = axisOf(true, z, y, size, texelCenter);
  return {
    z,
    x,
    y,
    size,
    nCols: columns.cells.length,
    nRows: rows.cells.length,
    cells: Int32Array.from(
      rows.cells.flatMap((row) => columns.cells.map((c) => cellKeyAt(c, row))),
    ),
    colIdx: columns.index,
    rowIdx: rows.index,
    txU: columns.share,
    tyV: rows.share,
  };
}

export type CellAt = (cellKey: number) => SourceCell | undefined;

/** Cells hold these as one byte (land cover) or four (avalanche regions) a sample. */
export type RasterName = 'lc' | 'avyReg';
export type FieldName = 'fieldA' | 'fieldB';

interface Raster {
  readonly u8: Uint8Array;
  readonly n: number;
}

/** A change is drawn from both days on the grid that they share. */
function snowOf(cell: SourceCell | undefined, name: FieldName): FieldEntry | null {
  const field = (cell?.change ?? cell)?.[name];
  return field?.u16 && field.w > 0 && field.h > 0 ? field : null;
}

function rasterOf(cell: SourceCell | undefined, name: RasterName): Raster | null {
  const raster = cell?.[name];
  return raster?.u8 && raster.n > 1 ? raster : null;
}

/** Which objects lie where under a node; equal exactly while nothing there was replaced. */
export function nodeSignature(
  plan: NodeFieldPlan,
  cellAt: CellAt,
  name: RasterName | FieldName,
  idOf: (object: object) => number,
): string {
  const parts: string[] = [];
  const { cells } = plan;
  for (let i = 0; i < cells.length; i++) {
    const cell = cellAt(cells[i]);
    const held = name === 'fieldA' || name === 'fieldB' ? snowOf(cell, name) : rasterOf(cell, name);
    if (held) parts.push(`${i}:${idOf(held)}`);
  }
  return parts.join();
}

/** Metres as half floats: each texel has the value of the square that it lies in, or the mean of those under it. */
export function resampleNodeField(
  plan: NodeFieldPlan,
  cellAt: CellAt,
  name: FieldName,
): Uint16Array<ArrayBuffer> {
  const { z, x, y, size, nCols, cells, colIdx, rowIdx, txU, tyV } = plan;
  const out = new Uint16Array(size * size).fill(HALF_NODATA);
  const columns = new Uint16Array(size);
  for (const [i, cellKey] of cells.entries()) {
    const field = snowOf(cellAt(cellKey), name);
    if (!field) continue;
    const far = farSnowOf(field, cellKey, size * 2 ** z);
    const { u16, w } = far ?? field;
    const [row, column] = [Math.floor(i / nCols), i % nCols];
    const left = colIdx.indexOf(column);
    const right = colIdx.lastIndexOf(column) + 1;
    for (let tx = left; tx < right; tx++) {
      columns[tx] = far ? size * x + tx - far.column : Math.floor(txU[tx] * w);
    }
    for (let ty = rowIdx.indexOf(row); rowIdx[ty] === row; ty++) {
      const from = (far ? size * y + ty - far.row : Math.floor(tyV[ty] * field.h)) * w;
      const to = ty * size;
      for (let tx = left; tx < right; tx++) out[to + tx] = u16[from + columns[tx]];
    }
  }
  return out;
}

/** The nearest sample, 0 where there is none. */
export function resampleNodeRaster(
  plan: NodeFieldPlan,
  cellAt: CellAt,
  name: RasterName,
  channels = 1,
): Uint8Array<ArrayBuffer> {
  const { size, nCols, cells, colIdx, rowIdx, txU, tyV } = plan;
  const rasters = Array.from(cells, (cellKey) => rasterOf(cellAt(cellKey), name));
  const out = new Uint8Array(size * size * channels);
  for (let ty = 0, at = 0; ty < size; ty++) {
    const row = rowIdx[ty] * nCols;
    for (let tx = 0; tx < size; tx++, at += channels) {
      const raster = rasters[row + colIdx[tx]];
      if (!raster) continue;
      const { u8, n } = raster;
      const from = (Math.round(tyV[ty] * (n - 1)) * n + Math.round(txU[tx] * (n - 1))) * channels;
      for (let c = 0; c < channels; c++) out[at + c] = u8[from + c];
    }
  }
  return out;
}
