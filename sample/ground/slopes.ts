// Heights that rise from where they are given, no faster than the ground allows, in any direction.
import type { Grid } from './grid.ts';

/**
 * Lowers every value to what its neighbours allow: `rise` is the most between samples. Four sweeps carry
 * it across any slope, more of them around corners. `origin` follows where the values came from.
 */
export function holdSlopes(
  values: Float32Array,
  { cols, rows }: Pick<Grid, 'cols' | 'rows'>,
  rise: Float32Array,
  sweeps = 4,
  origin?: Int32Array,
): void {
  for (let sweep = 0; sweep < sweeps; sweep++) {
    const isEastward = sweep % 2 === 0;
    const isSouthward = sweep % 4 < 2;
    for (let j = 0; j < rows; j++) {
      const row = isSouthward ? j : rows - 1 - j;
      for (let i = 0; i < cols; i++) {
        const col = isEastward ? i : cols - 1 - i;
        const at = row * cols + col;
        const west = col > 0 ? values[at - 1] : Infinity;
        const east = col < cols - 1 ? values[at + 1] : Infinity;
        const north = row > 0 ? values[at - cols] : Infinity;
        const south = row < rows - 1 ? values[at + cols] : Infinity;
        const across = Math.min(west, east);
        const along = Math.min(north, south);
        const held = rise[at];
        const off = Math.abs(across - along);
        const most =
          off < held
            ? (across + along + Math.sqrt(2 * held * held - off * off)) / 2
            : Math.min(across, along) + held;
        if (!(values[at] > most)) continue;
        values[at] = most;
        if (!origin) continue;
        const from =
          across < along ? (west < east ? at - 1 : at + 1) : north < south ? at - cols : at + cols;
        origin[at] = origin[from];
      }
    }
  }
}
