// What is published of the resorts' lifts and runs: a list, a file for each resort, and which lines on the map the
// items of its feed are.
import { advanceDay, viennaInstant } from '../../client/core/days/vienna-clock.ts';
import { buildLiveStatus } from '../../client/extras/status/build-live-status.ts';
import { writeJson } from '../files.ts';
import type { Stage } from '../stage.ts';
import { feedOf, mappingOf, RESORTS, type Resort } from './resorts.ts';

/** Minute of the day at which all feeds are read. */
const READ_MIN = 7 * 60 + 15;

function documentOf(resort: Resort, today: string) {
  const feed = feedOf(resort, `${advanceDay(today, -(resort.daysOld ?? 0))}T07:10:00`);
  return buildLiveStatus(mappingOf(resort), feed, viennaInstant(today, READ_MIN));
}

export const statusFiles: Stage = {
  name: 'open lifts',
  plan: () => [],
  run: () => {},
  finish(_, world) {
    const documents = RESORTS.map((resort) => documentOf(resort, world.today));
    for (const document of documents) writeJson(world, `status/${document.slug}.json`, document);
    const resorts = documents.map(({ f, lifts, pistes, routes, pois, ...entry }) => entry);
    writeJson(world, 'status/index.json', { resorts });
    for (const resort of RESORTS.filter(({ isUnmapped }) => !isUnmapped)) {
      writeJson(world, `places/status_live_map/${resort.slug}.json`, mappingOf(resort));
    }
  },
};
