// Which cells the views of a pass load, and in what order. Pure.
import { cellSW } from '../../geo/frame.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import type { Region } from '../../geo/regions.ts';
import type { TerrainIndex } from '../../ground/cells/terrain-index.ts';
import type { CellEntry } from '../app-state.ts';
import type { PlanParameters } from '../map-handle.ts';

/** Cells that views to come may add to those of the first view. */
const AHEAD_CELLS = 80;

/** Cells and blocks of a range. `centreOf` answers metres of its frame. */
export function listCells(
  { coarse, far = {}, farfill = {} }: TerrainIndex,
  region: Pick<Region, 'has'>,
  centreOf: (cid: string) => readonly [x: number, z: number],
): CellEntry[] {
  const inBlocks = new Set(Object.values(farfill).flatMap(({ cells }) => cells));
  const cells: CellEntry[] = [];
  const add = (cid: string, kind: { fillBlock: boolean; fill: boolean }) => {
    const [lon, lat] = cellSW(cid);
    if (!region.has(lon + 0.05)) return;
    const [cx, cz] = centreOf(cid);
    cells.push({ cid, lon, lat, cx, cz, ...kind });
  };
  for (const cid of Object.keys(coarse)) add(cid, { fillBlock: false, fill: false });
  for (const cid of Object.keys(farfill)) add(cid, { fillBlock: true, fill: true });
  for (const cid of Object.keys(far)) {
    if (!Object.hasOwn(coarse, cid) && !inBlocks.has(cid))
      add(cid, { fillBlock: false, fill: true });
  }
  return cells;
}

export interface ListingView {
  /** The look point, in metres of the range's frame. */
  readonly t: { readonly x: number; readonly z: number };
  readonly P: PlanParameters;
  /** Which of them count; all without it. */
  readonly lists?: (cid: string) => boolean;
}

/** By view, in the order of the views; undefined where a view does not list the cell. */
type ByView = readonly (number | undefined)[];

export interface ListedCell {
  readonly entry: CellEntry;
  /** Metres to the look point. */
  readonly distM: ByView;
}

function distanceTo(
  { cid, cx, cz, fillBlock }: CellEntry,
  { x, z }: ListingView['t'],
  rectOf: (cid: string) => WorldRect,
): number {
  if (!fillBlock) return Math.hypot(cx - x, cz - z);
  const [west, north, width, depth] = rectOf(cid);
  return Math.hypot(
    Math.max(west - x, 0, x - west - width),
    Math.max(north - z, 0, z - north - depth),
  );
}

/** The cells of all views by id; the most important view comes first. */
export function cellsInViews(
  cells: readonly CellEntry[],
  views: readonly ListingView[],
  rectOf: (cid: string) => WorldRect,
): Map<string, ListedCell> {
  const listed = new Map<string, { entry: CellEntry; distM: (number | undefined)[] }>();
  let ahead = 0;
  for (const [index, { t, P, lists }] of views.entries()) {
    const near = cells
      .map((entry) => ({ entry, distM: distanceTo(entry, t, rectOf) }))
      .filter(({ entry, distM }) => distM < P.meshR && (!lists || lists(entry.cid)))
      .sort((a, b) => a.distM - b.distM)
      .slice(0, P.maxTiles);
    for (const { entry, distM } of near) {
      let cell = listed.get(entry.cid);
      if (!cell) {
        if (index > 0 && ahead++ >= AHEAD_CELLS) continue;
        cell = { entry, distM: [] };
        listed.set(entry.cid, cell);
      }
      cell.distM[index] = distM;
    }
  }
  return listed;
}

export interface MeasuredCell extends ListedCell {
  /** Pixels that a 120 m texel of it takes; 0 out of sight, or where a view does not ask. */
  readonly px: ByView;
}

/** What the first view shows comes first, the largest ahead; then the rest of it, then the other views. */
export function inLoadOrder<Cell extends MeasuredCell>(cells: readonly Cell[]): Cell[] {
  return cells
    .map((cell) => {
      const view = cell.distM.findIndex((distM) => distM !== undefined);
      const px = cell.px[view] ?? 0;
      const group = view === 0 && px > 0 ? 0 : 1 + view;
      return { cell, group, px, distM: cell.distM[view] ?? 0 };
    })
    .sort((a, b) => a.group - b.group || b.px - a.px || a.distM - b.distM)
    .map(({ cell }) => cell);
}

export interface FineView {
  readonly P: Pick<PlanParameters, 'fineFieldR' | 'flat'>;
  /** A cell whose texel takes more pixels is too coarse. */
  readonly finePx: number;
}

/** Whether any view wants the cell's 30 m snow. A landscape has it also behind the camera, which may turn around. */
export const wantsFine = ({ distM, px }: MeasuredCell, views: readonly FineView[]): boolean =>
  views.some(({ P, finePx }, view) => {
    const texelPx = px[view] ?? 0;
    const metres = distM[view];
    if (metres === undefined || (P.flat && texelPx === 0)) return false;
    return metres < P.fineFieldR || texelPx > finePx;
  });
