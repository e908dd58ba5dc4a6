// What the routes' own site tells of them: text, pictures and the latest trip reports. The reports are as fresh
// as the day, so the files are written anew on each.
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { writeJson } from '../files.ts';
import type { Stage, World } from '../stage.ts';
import { siteRoutes } from './tour-lines.ts';
import { photosOf } from './tour-photos.ts';
import { TOUR_NOTES } from './tour-texts.ts';

const FOLDER = 'places/overlays/tourdetails/c2c';
const BUCKETS = 64;

/** The day of the latest report, and how many there are. */
export const reportsOf = ({ id }: { readonly id: number }, { today }: Pick<World, 'today'>) => ({
  last: advanceDay(today, -(3 + (id % 19))),
  count: id % 2 ? 2 : 1 + (id % 12),
});

function detailOf({ tour, id, routeId }: ReturnType<typeof siteRoutes>[number], world: World) {
  const { text = {}, remarks } = TOUR_NOTES[tour.name] ?? {};
  const photos = photosOf({ tour, id }).filter(({ name, kind }) => name && kind === 'photo');
  const { last: latest, count } = reportsOf({ id }, world);
  const isShort = routeId % 2 === 0;
  return {
    rating: isShort ? 'ZS' : { global: 'AD', ski: '3.2', expo: 'E2' },
    text: text.de ?? '',
    ...(remarks && { remarks }),
    img: photos.map(({ name, title, author, id: photoId }, i) =>
      isShort && i ? { id: photoId, f: name } : [name, title, author, photoId],
    ),
    outings: isShort
      ? count
      : [
          { d: latest, q: 'good', c: 'Unten Harsch, ab 2400 m Pulver. Spur gut angelegt.' },
          { d: advanceDay(latest, -340), q: 'average', c: 'Bei Nebel umgedreht.' },
        ],
    last: latest,
    cond: isShort ? '' : 'good',
  };
}

export const routeDetails: Stage = {
  name: 'trip reports',
  plan: () => [],
  run: () => {},
  finish(_, world) {
    const buckets = new Map<number, Record<string, object>>();
    for (const route of siteRoutes(world.size)) {
      const bucket = route.routeId % BUCKETS;
      const detail = detailOf(route, world);
      const held = buckets.get(bucket) ?? {};
      held[route.routeId] = detail;
      buckets.set(bucket, held);
    }
    for (const [bucket, held] of buckets) {
      writeJson(world, `${FOLDER}/${String(bucket).padStart(2, '0')}.json`, held);
    }
  },
};
