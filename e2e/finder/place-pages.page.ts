// Runs in the page: the pages of places alone, over a network of one tour whose days come when they are told to.
import { h } from '../../client/core/dom.ts';
import { statusError } from '../../client/core/net/fetches.ts';
import { createPlaceData } from '../../client/finder/places/place-data.ts';
import { createPlacePages } from '../../client/finder/places/place-pages.ts';

const region = 'tirol';
const network = `places/overlays/tourgraph/${region}`;
const valley = { id: 'valley:1', kind: 'valley', name: 'Ötztal', lon: 11, lat: 47 };

const body = h('div');
const arrivals = new Map<string, (day: object) => void>();
let date = '';

async function read(path: string): Promise<unknown> {
  if (path === `${network}/search.json`) {
    return { fields: ['id', 'kind', 'name', 'lon', 'lat'], items: [['a', 'tour', 'A', 11, 47]] };
  }
  const [, day] = /day\/(.+)\.json$/.exec(path) ?? [];
  if (!day) throw statusError(404, path);
  return new Promise((arrive) => arrivals.set(day, arrive));
}

const data = createPlaceData({
  read,
  readNew: read,
  nowMs: () => 0,
  bulletin: () => Promise.reject(new Error('offline')),
});
const pages = createPlacePages({
  body,
  heading: h('h2'),
  data,
  open() {},
  isOpen: () => true,
  date: () => date,
  isOffline: () => false,
  openTour() {},
  shown() {},
  flyTo() {},
  hut: async () => null,
});

const settled = () => new Promise((done) => setTimeout(done, 20));

export async function openOn(day: string): Promise<void> {
  date = day;
  document.body.replaceChildren(body);
  const tours = (await data.loadGraphRows(region))?.tourRows;
  void pages.openPlacePage(valley.id, { region, valley, tours });
  await settled();
}

/** As the map's buttons do. */
export async function showDay(day: string): Promise<void> {
  date = day;
  void pages.refreshDay();
  await settled();
}

/** The network's list of that day is there at last. */
export async function arrive(day: string, level: number): Promise<void> {
  arrivals.get(day)?.({ a: { score: 50, avy_level: level, avy_src: 'bulletin' } });
  await settled();
}

/** What the tour's row tells of its danger; null while there is no row. */
export function danger(): string | null {
  const row = body.querySelector('[data-tour]');
  return row && (/avalanche \d/.exec(row.textContent)?.[0] ?? 'unknown');
}
