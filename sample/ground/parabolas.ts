// Lower envelope of parabolas over a grid: bowls along channels, with sharp ridges where they meet. From
// sources at height 0 it tells the distance, too.
import type { Grid } from './grid.ts';

/** The height where nothing is given. */
export const NONE = 1e20;

/**
 * Sets every value to the least of (value + bend * distance²) over its row and column, in place; the
 * distance counts samples. `origin`, if given, takes the index of the sample that it came from.
 */
export function spreadParabolas(
  values: Float32Array,
  { cols, rows }: Pick<Grid, 'cols' | 'rows'>,
  bend: number,
  origin?: Int32Array,
): void {
  const most = Math.max(cols, rows);
  const heights = new Float64Array(most);
  const tips = new Int32Array(most);
  const starts = new Float64Array(most + 1);
  const before = origin && new Int32Array(most);

  function pass(first: number, step: number, count: number): void {
    let last = -1;
    for (let i = 0; i < count; i++) {
      const at = first + i * step;
      heights[i] = values[at];
      if (before && origin) before[i] = origin[at];
    }
    for (let i = 0; i < count; i++) {
      const height = heights[i];
      if (height >= NONE) continue;
      let start = -Infinity;
      while (last >= 0) {
        const tip = tips[last];
        start = (height - heights[tip]) / (2 * bend * (i - tip)) + (i + tip) / 2;
        if (start > starts[last]) break;
        last--;
      }
      last++;
      tips[last] = i;
      starts[last] = last === 0 ? -Infinity : start;
    }
    if (last < 0) return;
    starts[last + 1] = Infinity;
    for (let i = 0, k = 0; i < count; i++) {
      while (starts[k + 1] < i) k++;
      const tip = tips[k];
      const at = first + i * step;
      values[at] = heights[tip] + bend * (i - tip) * (i - tip);
      if (before && origin) origin[at] = before[tip];
    }
  }
  for (let col = 0; col < cols; col++) pass(col, cols, rows);
  for (let row = 0; row < rows; row++) pass(row * cols, 1, cols);
}
