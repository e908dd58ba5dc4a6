// What is published of the resorts' lifts and runs: a list, a file for each resort, and which lines on the map the
// items of its feed are.
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { writeJson } from '../files.ts';
import type { Stage } from '../stage.ts';
import { RESORTS, type Resort, siteOf, type ToldFeature, toldBy } from './resorts.ts';

const OLD_DAYS = 7;
const LETTERS = { open: 'o', closed: 'c', unknown: 'u' } as const;

const rowsOf = (features: readonly ToldFeature[]) =>
  features.map(({ title, kind, state, keys }) => ({
    t: title,
    s: LETTERS[state],
    y: kind,
    k: keys,
  }));

function countOf(rows: ReturnType<typeof rowsOf>) {
  const ofState = (state: string) => rows.filter(({ s }) => s === state).length;
  return { open: ofState('o'), total: rows.length, unknown: ofState('u') };
}

function documentOf(resort: Resort, today: string) {
  const { slug, name, sid, daysOld = 0 } = resort;
  const told = toldBy(resort);
  const isRoute = ({ kind }: ToldFeature) => kind === 'Ski route';
  const lifts = rowsOf(told.lifts);
  const pistes = rowsOf(told.runs.filter((run) => !isRoute(run)));
  const routes = rowsOf(told.runs.filter(isRoute));
  const known = [...lifts, ...pistes, ...routes].filter(({ s }) => s !== 'u');
  return {
    v: 1,
    slug,
    name,
    sids: [sid],
    credit: { name, url: siteOf(resort) },
    updated: `${advanceDay(today, -daysOld)}T07:10:00`,
    fetched: `${today}T07:15:00+01:00`,
    stale: daysOld > OLD_DAYS,
    counts: { lifts: countOf(lifts), pistes: countOf(pistes), routes: countOf(routes) },
    f: Object.fromEntries(known.flatMap(({ k, s }) => k.map((key) => [key, s]))),
    lifts,
    pistes,
    routes,
    pois: [],
  };
}

const mapped = (features: readonly ToldFeature[]) =>
  Object.fromEntries(features.map(({ id, keys }) => [id, { k: keys }]));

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
      const { slug, name, sid } = resort;
      const { lifts, runs } = toldBy(resort);
      writeJson(world, `places/status_live_map/${slug}.json`, {
        v: 1,
        slug,
        name,
        site: siteOf(resort),
        sids: [sid],
        lifts: mapped(lifts),
        pistes: mapped(runs),
        pois: {},
      });
    }
  },
};
