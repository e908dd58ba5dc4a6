// Which 0.1 degree cells the sample world has.
import { cellId } from '../client/geo/frame.ts';

const block = (columns: [number, number], rows: [number, number]) => {
  const cells: string[] = [];
  for (let row = rows[0]; row <= rows[1]; row++) {
    for (let column = columns[0]; column <= columns[1]; column++) cells.push(cellId(column, row));
  }
  return cells;
};

/** Some lie beyond the blocks, so that the forecast ends in bays as it does along real mountains. */
export const ALPS_CELLS = [
  ...block([108, 113], [468, 470]),
  cellId(107, 469),
  cellId(109, 467),
  cellId(112, 467),
];
export const PYRENEES_CELLS = [
  ...block([5, 7], [425, 427]),
  cellId(4, 426),
  cellId(6, 424),
  cellId(8, 427),
];
/** Cells with a whole forecast. */
export const FORECAST_CELLS = [...ALPS_CELLS, ...PYRENEES_CELLS];
/** All ground that is drawn near by. The others have a forecast at 120 m alone. */
export const COARSE_CELLS = [
  ...FORECAST_CELLS,
  ...[...block([104, 117], [465, 474]), ...block([3, 9], [424, 429])].filter(
    (cell) => !FORECAST_CELLS.includes(cell),
  ),
];
/** Tours lead beyond the whole forecast: their heights are known every 60 m there too. */
export const TOUR_CELLS = block([107, 114], [467, 471]).filter(
  (cell) => !FORECAST_CELLS.includes(cell),
);
/** Relief only. */
export const FAR_CELLS = block([118, 118], [468, 470]);
/** One wide block of relief that stands for many cells; a gap lies between it and the forecast. */
export const FILL_BLOCK = {
  key: cellId(104, 476),
  bbox: [10.4, 47.6, 11.2, 48.4] as const,
  cells: block([104, 111], [476, 483]),
};
/** Its heights are published every 5 m, for routes. */
export const DETAIL_CELL = cellId(111, 469);
/** Every 10 m in two quarters, every 15 m in the whole cell. */
export const D10_CELL = cellId(110, 469);
export const D15_CELL = cellId(112, 469);
