// What the routes' own site tells of them: text, pictures and the latest trip reports. The reports are as fresh
// as the day, so the files are written anew on each.
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { writeJson } from '../files.ts';
import type { Stage, World } from '../stage.ts';
import { siteRoutes } from './tour-lines.ts';
import { MAPPED_TOURS } from './tour-map.ts';
import { TOUR_NOTES } from './tour-texts.ts';

const FOLDER = 'places/overlays/tourdetails/c2c';
const BUCKETS = 64;

function detailOf(id: number, name: string, { today }: World) {
  const { text = {}, remarks, photos = [] } = TOUR_NOTES[name] ?? {};
  const latest = advanceDay(today, -(3 + (id % 19)));
  const isShort = id % 2 === 0;
  return {
    rating: isShort ? 'ZS' : { global: 'AD', ski: '3.2', expo: 'E2' },
    text: text.de ?? '',
    ...(remarks && { remarks }),
    img: photos.map(([title, author], i) => {
      const file = `${10 * id + i}_${name}.jpg`;
      return isShort && i ? { id: 10 * id + i, f: file } : [file, title, author, 10 * id + i];
    }),
    outings: isShort
      ? 1 + (id % 12)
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
    for (const { id, at } of siteRoutes) {
      const bucket = id % BUCKETS;
      const detail = detailOf(id, MAPPED_TOURS[at].name, world);
      buckets.set(bucket, { ...buckets.get(bucket), [id]: detail });
    }
    for (const [bucket, held] of buckets) {
      writeJson(world, `${FOLDER}/${String(bucket).padStart(2, '0')}.json`, held);
    }
  },
};
