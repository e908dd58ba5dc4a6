// Which triangles of a node's mesh lie in which of its cells.
import type { BufferGeometry } from 'three';
import { SAMPLES, SEG } from '../geo/mercator.ts';

export interface SurfaceGrid {
  /** Cells a side, and vertices of the full mesh a cell. */
  readonly segments: number;
  readonly step: number;
  /** Column and row of each triangle's corners from the cell's north-west one, six numbers a triangle. */
  readonly corners: Uint8Array;
  /** By rows from the north-west: where each cell's triangles begin and end there. */
  readonly starts: Uint16Array;
  readonly ends: Uint16Array;
}

const grids = new WeakMap<BufferGeometry, SurfaceGrid>();

export function surfaceGridOf(geometry: BufferGeometry): SurfaceGrid {
  let grid = grids.get(geometry);
  if (!grid) {
    grid = makeGrid(geometry);
    grids.set(geometry, grid);
  }
  return grid;
}

/** Cells of two triangles come first and share them; those along the edges of a coarser mesh have more. */
function makeGrid({ index, userData: { segments } }: BufferGeometry): SurfaceGrid {
  const step = SEG / segments;
  const corners = [0, 0, 0, step, step, 0, step, 0, 0, step, step, step];
  const starts = new Uint16Array(segments * segments);
  const ends = new Uint16Array(segments * segments).fill(corners.length);
  const inner = step > 1 ? segments - 2 : segments;
  const atEdges = new Map<number, number[]>();
  const vertices = index?.array ?? [];
  for (let at = 6 * inner * inner; at < vertices.length; at += 3) {
    const triangle = [vertices[at], vertices[at + 1], vertices[at + 2]];
    if (triangle.some((vertex) => vertex >= SAMPLES * SAMPLES)) break; // skirts come last
    const columns = triangle.map((vertex) => vertex % SAMPLES);
    const rows = triangle.map((vertex) => Math.floor(vertex / SAMPLES));
    const [column, row] = [columns, rows].map(([a, b, c]) => Math.floor((a + b + c) / 3 / step));
    const cell = row * segments + column;
    const own = atEdges.get(cell) ?? [];
    atEdges.set(cell, own);
    for (let i = 0; i < 3; i++) own.push(columns[i] - column * step, rows[i] - row * step);
  }
  for (const [cell, own] of atEdges) {
    starts[cell] = corners.length;
    corners.push(...own);
    ends[cell] = corners.length;
  }
  return { segments, step, corners: Uint8Array.from(corners), starts, ends };
}
