// Which days have bulletins, with the odd cases that real ones have, and the files around them.
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { AvalancheDayFile } from '../../client/bulletins/day-file.ts';
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { writeJson } from '../files.ts';
import type { Stage, World } from '../stage.ts';
import { dayFile, emptyDay, type Issue, staleDay } from './day-file.ts';
import { farRegions } from './far-regions.ts';
import { regionsOf } from './regions.ts';
import { adviceFile, conditionsFile, translationsFile } from './side-files.ts';

const ROOT = 'avalanche';

/** By days from today; the others have none. */
const DAYS: Readonly<Record<number, (day: string, issue: Issue) => AvalancheDayFile>> = {
  1: (day, issue) => dayFile(day, { ...issue, outlook: true }),
  0: dayFile,
  // Yesterday has no file, and this one reaches into its morning.
  [-2]: staleDay,
  [-3]: emptyDay,
  // It says that it is this day's, and that it was valid long before.
  [-4]: (day, issue) => ({ ...dayFile(advanceDay(day, -4), issue), day }),
  [-5]: dayFile,
  [-6]: dayFile,
};

export const bulletinFiles: Stage = {
  name: 'avalanche bulletins',
  plan: () => [],
  run: () => {},
  finish(_, world) {
    dropAll(world);
    const far = farRegions(world.size);
    const days = Object.entries(DAYS).map(([rel, make]) =>
      make(advanceDay(world.today, Number(rel)), { far }),
    );
    for (const file of days) writeJson(world, `${ROOT}/${file.day}.json`, file);
    const today = days.find(({ day }) => day === world.today) as AvalancheDayFile;
    writeJson(world, `${ROOT}/advice/${today.day}.json`, adviceFile(today));
    writeJson(world, `${ROOT}/translations/${today.day}.json`, translationsFile(today, far));
    writeJson(world, `${ROOT}/conditions/v2/${today.day}.json`, conditionsFile(today));
    writeJson(world, `${ROOT}/regions_v1.json`, regionsOf(world.size));
    writeJson(world, `${ROOT}/index.json`, {
      today: world.today,
      days: Object.fromEntries(
        days.map(({ day, regions = {}, estimates = {} }) => {
          const counts = {
            regions_rated: Object.keys(regions).length,
            estimates: Object.keys(estimates).length,
          };
          return [day, { ...counts, file: `${day}.json` }];
        }),
      ),
    });
  },
};

/** All of them are small, and older days are gone. */
function dropAll({ folder }: World): void {
  const root = join(folder, ROOT);
  if (!existsSync(root)) return;
  for (const name of readdirSync(root)) rmSync(join(root, name), { recursive: true });
}
