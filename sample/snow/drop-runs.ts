// Clears away forecasts that the calendar has left behind.
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { olderDays } from '../made-up/older-days.ts';
import type { World } from '../stage.ts';

/**
 * Readers keep a path's bytes for good, so old runs are dropped, never written over. `kept` names the others,
 * such as "coarse_120m/2027-01-20/2027012000": all of each kind that it names is looked through.
 */
export function dropRuns(world: World, root: string, kept: readonly string[]): void {
  const { folder } = world;
  const older = new Set(olderDays(world).map(({ date }) => date));
  for (const kind of new Set(kept.map((path) => path.split('/')[0]))) {
    const dates = join(folder, root, kind);
    if (!existsSync(dates)) continue;
    for (const date of readdirSync(dates)) {
      if (older.has(date)) continue;
      const runs = readdirSync(join(dates, date));
      const old = runs.filter((run) => !kept.includes(`${kind}/${date}/${run}`));
      for (const run of old) rmSync(join(dates, date, run), { recursive: true });
      if (old.length === runs.length) rmSync(join(dates, date), { recursive: true });
    }
  }
}
