// Whatever the services write, and whatever the tours' ranking was checked against: no part of the page reads a lower
// danger than a valid bulletin gives. `SEEDS=3000` tries more chance days than `npm test` does.
import { expect, test } from 'vitest';
import type { AvalancheDayFile, Bulletin, DangerBand } from '../../bulletins/day-file.ts';
import { bulletinTable } from '../../bulletins/inputs/bulletin-table.ts';
import { FLAG, type ModelInputs } from '../../bulletins/inputs-row.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { randomFrom } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import { levelLines } from '../../editor/hazards/bulletin-lines.ts';
import { type BulletinSource, dangerSource } from '../../editor/hazards/bulletins.ts';
import type { HazardStretch } from '../../editor/hazards/hazard-stretch.ts';
import { createTourDay } from '../../finder/core/day-loader.ts';
import { daySlots } from '../../finder/core/day-texts.ts';
import { parseTable } from '../../finder/core/tables.ts';
import { createTourDangers } from '../../finder/panel/tour-dangers.ts';
import { createTourSearch } from '../../finder/panel/tour-search.ts';
import { createPlaceData } from '../../finder/places/place-data.ts';
import { cellsOf } from '../../finder/rows/cells.ts';
import { tourDanger } from '../../tour/danger/tour-danger.ts';
import { anyBulletin, type Dice, diceOf, readAt, readHalf } from '../avalanche/any-bulletin.ts';
import { regionCardModel } from '../avalanche/bulletin-card.ts';
import { openDanger, TREELINE_M } from '../avalanche/fake-danger.ts';
import { createGraphDay } from './graph-day.ts';

const SEEDS = Number(process.env.SEEDS ?? 60);
const PLACES = 8;
const DAY = '2027-01-20';
const HALVES = ['morning', 'afternoon'] as const;
const REGIONS = ['here', 'there'] as const;
type Region = (typeof REGIONS)[number];
const LON = { here: 10.5, there: 11.5 };
const LAT = 47.5;
type Danger = Awaited<ReturnType<typeof openDanger>>;

interface Place {
  readonly region: Region;
  readonly lon: number;
  readonly lat: number;
  readonly zM: number;
}

/** A bulletin may have ended by now, been withdrawn, or come from a service that failed; our estimates may stand in. */
function anyDay(dice: Dice): AvalancheDayFile {
  const { chance } = dice;
  const bulletins = REGIONS.map((region): Bulletin => {
    const hour = chance(0.1) ? '07' : '23';
    const times = { from: '2027-01-19T16:00:00Z', to: `${DAY}T${hour}:00:00Z` };
    return { src: region, ...times, ...anyBulletin(dice) };
  });
  const some = <Thing>(share: number, make: (region: Region, i: number) => Thing) =>
    Object.fromEntries(REGIONS.flatMap((id, i) => (chance(share) ? [[id, make(id, i)]] : [])));
  return {
    day: DAY,
    bulletins,
    regions: some(0.95, (_, i) => i),
    coverage: some(1, () => ({ status: chance(0.95) ? 'ok' : 'timeout' })),
    estimates: some(0.3, () => ({ dl: 2.3, ce: 2000 })),
  };
}

/** What a service says of a region; null where it says nothing. */
function saidOf({ bulletins = [], regions, coverage }: AvalancheDayFile, id: Region) {
  const bulletin = bulletins[regions?.[id] ?? -1];
  return bulletin && coverage?.[id]?.status === 'ok' ? bulletin : null;
}

const hasEnded = ({ to = '' }: Bulletin) => to < `${DAY}T08`;

/** The highest level of a half that is given for a place, 0 for none; `isValid` leaves out bulletins that have ended. */
function given(daily: AvalancheDayFile, { region, zM }: Place, half: Period, isValid = true) {
  const said = saidOf(daily, region);
  return said && !(isValid && hasEnded(said)) ? readAt(said, zM, half).level : 0;
}

const metres = (bound: number | 'treeline') => (bound === 'treeline' ? TREELINE_M : bound);

/** Whether one of the rows that colours and checks are made from has the level of a band somewhere in it. */
function isRead(rows: readonly ModelInputs[], { lvl = 0, lo = 0, hi = 9999 }: DangerBand): boolean {
  const isEmpty = metres(lo) >= metres(hi);
  return (
    isEmpty ||
    rows.some(({ dl, ce, flags }) => {
      // Level 1 has a zone of its own.
      const isThere = flags & FLAG.BELOW ? metres(lo) < ce : metres(hi) > ce;
      return dl > lvl - 0.34 && (isThere || Boolean(flags & FLAG.DEFAULT_L1));
    })
  );
}

/** `numbers` are those of all rows, four each: a level of 0 ends them. */
function rowsOf(numbers: Float32Array): readonly ModelInputs[] {
  const rows: ModelInputs[] = [];
  for (let at = 0; (numbers[at] ?? 0) > 0; at += 4) {
    const [dl, ce, aspMask, flags] = numbers.subarray(at, at + 4);
    rows.push({ dl, ce, aspMask, flags });
  }
  return rows;
}

/** What colours the ground, and what tours are checked with. */
function rowsInUse(
  daily: AvalancheDayFile,
  half: Period,
  bulletin: BulletinSource,
): Readonly<Record<Region, readonly (readonly ModelInputs[])[]>> {
  const ids = [null, ...REGIONS];
  const { table } = bulletinTable(daily, ids, { period: half, regionTl: () => TREELINE_M });
  const along = dangerSource(bulletin).inputsAlong(
    REGIONS.map((id) => LON[id]),
    REGIONS.map(() => LAT),
  );
  const width = (along?.rows.length ?? 0) / REGIONS.length;
  const of = (region: Region) => {
    const i = REGIONS.indexOf(region);
    const column = table.filter((_, at) => Math.floor(at / 4) % ids.length === i + 1);
    return [column, ...(along ? [along.rows.subarray(width * i, width * (i + 1))] : [])].map(
      rowsOf,
    );
  };
  return { here: of('here'), there: of('there') };
}

function checkRows(daily: AvalancheDayFile, half: Period, danger: Danger, what: string): void {
  const inUse = rowsInUse(daily, half, danger.bulletin);
  for (const region of REGIONS) {
    const said = saidOf(daily, region);
    if (!said) continue;
    const { bands, rated } = readHalf(said, half);
    const levels = [...bands, ...rated];
    const most = Math.max(...levels.map(({ lvl = 0 }) => lvl));
    const highest = levels.filter(({ lvl }) => lvl === most);
    for (const rows of inUse[region]) {
      expect(
        highest.filter((band) => !isRead(rows, band)),
        `${region} ${what}`,
      ).toEqual([]);
      expect(Math.max(...rows.map(({ dl }) => dl)), what).toBeLessThan(most + 0.34);
    }
  }
}

interface Tour {
  readonly id: string;
  readonly ends: readonly [start: Place, top: Place];
  /** What it was checked against, 0 for nothing: some earlier bulletin. */
  readonly ranked: number;
}

const climbOf = ([start, top]: Tour['ends']) => top.zM - start.zM;

/** The published files that lists of these tours are made from. */
const filesOf = (tours: readonly Tour[]): Readonly<Record<string, object>> => ({
  'places/overlays/tourgraph/tirol/search.json': {
    fields: ['id', 'kind', 'lon', 'lat', 'ele', 'dest', 'asc'],
    items: tours.flatMap(({ id, ends }) => {
      const [start, top] = ends;
      return [
        [`p${id}`, 'summit', top.lon, top.lat, top.zM],
        [id, 'tour', start.lon, start.lat, null, `p${id}`, climbOf(ends)],
      ];
    }),
  },
  [`tour_rank_v3/${DAY}/all.json`]: {
    fields: ['st', 'score', 'avy_lvl', 'avy_src'],
    tours: Object.fromEntries(
      tours.map(({ id, ranked }) => [id, ['listed', 50, ranked || null, 'bulletin']]),
    ),
  },
});

const levelIn = (text: string) =>
  Math.max(0, ...[...text.matchAll(/(?:level|avalanche) (\d)/g)].map(([, level]) => Number(level)));

/** The levels that the finder's and the search's rows tell, tour by tour. */
async function levelsInLists(
  tours: readonly Tour[],
  { bulletin, runtime }: Pick<Danger, 'bulletin' | 'runtime'>,
): Promise<readonly (readonly [finder: number, search: number])[]> {
  const files = filesOf(tours);
  const data = createPlaceData({
    nowMs: runtime.nowMs,
    bulletin: async () => bulletin,
    async read(url) {
      if (!files[url]) throw statusError(404, url);
      return files[url];
    },
  });
  const shown = { ...data, date: () => DAY, bulletin: async () => bulletin, runtime };
  const dangers = createTourDangers(
    { ...shown, learnLevel() {}, tourLine: async () => null },
    { load: async () => null, hasFailed: () => false },
    () => {},
  );
  const graphDay = createGraphDay(data, () => 'tirol');
  const list = createTourSearch(
    { ...shown, view: () => null, day: createTourDay(), graphDay },
    { load: async () => [], isCut: false },
    dangers.levelOf,
  );
  data.followBulletin(() => {});
  await graphDay.load(DAY, ['alps']);
  const inFinder = parseTable({
    fields: ['id', 'lon', 'lat', 'tlon', 'tlat', 'zmax', 'asc'],
    items: tours.map(({ id, ends }) => {
      const [start, top] = ends;
      return [id, start.lon, start.lat, top.lon, top.lat, top.zM, climbOf(ends)];
    }),
  }).map((tour) => {
    const day = { day: list.dayOf(tour), date: DAY, level: dangers.levelOf(tour) };
    return cellsOf(tour, day).avy.level ?? 0;
  });
  // The search has a table of its own.
  await data.loadGraphRows('tirol');
  return tours.map(({ id }, i) => {
    const slots = daySlots(data.dayRecord('tirol', DAY, id), DAY);
    return [inFinder[i] ?? 0, levelIn(slots.map(({ value }) => value).join(' '))];
  });
}

async function tryDay(seed: number): Promise<void> {
  const dice = diceOf(randomFrom(seed));
  const { below, pick, heightM } = dice;
  const daily = anyDay(dice);
  const places = Array.from({ length: PLACES }, (): Place => {
    const region = pick(REGIONS);
    return { region, lon: LON[region], lat: LAT, zM: heightM() - 50 };
  });
  const tours = places.slice(1).map((next, i): Tour => {
    const start = places[i] as Place;
    const top = { ...next, zM: start.zM + 100 * (1 + below(12)) };
    return { id: `t${i}`, ends: [start, top], ranked: below(6) };
  });
  const most = (at: readonly Place[], isValid = true) =>
    Math.max(...at.flatMap((place) => HALVES.map((half) => given(daily, place, half, isValid))));

  for (const half of HALVES) {
    const what = `seed ${seed}, ${half}: ${JSON.stringify(daily)}`;
    const danger = await openDanger({ [`/${DAY}.json`]: daily }, half === 'morning' ? 9 : 15);
    checkRows(daily, half, danger, what);
    const issue = danger.bulletin.issue();
    if (!issue) continue;

    for (const place of places) {
      const { region: id, lon, lat, zM } = place;
      const { levels } = regionCardModel(danger.layer, { id, name: '' }, 'hover', {
        z: zM,
      }).bulletin;
      const card = Math.max(0, ...levels.map(({ level }) => level));
      const line = tourDanger(issue, { lon: [lon, lon], lat: [lat, lat], h: [zM, zM] });
      const at = `${JSON.stringify(place)} ${what}`;
      expect(Math.min(card, line?.level ?? 0), at).toBeGreaterThanOrEqual(most([place]));
    }
    const stretch = {
      lon: places.map(({ lon }) => lon),
      lat: places.map(({ lat }) => lat),
      h: places.map(({ zM }) => zM),
      s: places.map((_, i) => 100 * i),
      what: 'ascent',
      keep: (i: number) => i < PLACES / 2,
    } as unknown as HazardStretch;
    const told = levelLines(issue, stretch).map(({ text }) => levelIn(text));
    expect(Math.max(0, ...told), what).toBeGreaterThanOrEqual(most(places));

    const inLists = await levelsInLists(tours, danger);
    tours.forEach((tour, i) => {
      for (const level of inLists[i] ?? []) {
        const of = `${JSON.stringify(tour)} ${what}`;
        expect(level, of).toBeGreaterThanOrEqual(most(tour.ends));
        expect(level, of).toBeLessThanOrEqual(Math.max(tour.ranked, most(tour.ends, false)));
      }
    });
  }
}

test('nothing is read lower than a valid bulletin has it', {
  timeout: 10_000 * SEEDS,
}, async () => {
  for (let seed = 0; seed < SEEDS; seed++) await tryDay(seed);
});
