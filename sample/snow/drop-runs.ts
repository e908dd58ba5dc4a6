// Clears away forecasts that the calendar has left behind.
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { World } from '../stage.ts';
import { type ProductDay, pathOf } from './calendar.ts';

/** Readers keep a path's bytes for good, so old runs are dropped, never written over. */
export function dropRuns({ folder }: World, root: string, kept: readonly ProductDay[]): void {
  const paths = new Set(kept.map(pathOf));
  for (const product of ['dezorozer_30m', 'coarse_120m']) {
    const dates = join(folder, root, product);
    if (!existsSync(dates)) continue;
    for (const date of readdirSync(dates)) {
      const runs = readdirSync(join(dates, date));
      const old = runs.filter((run) => !paths.has(`${product}/${date}/${run}`));
      for (const run of old) rmSync(join(dates, date, run), { recursive: true });
      if (old.length === runs.length) rmSync(join(dates, date), { recursive: true });
    }
  }
}
