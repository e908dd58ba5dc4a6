// Whatever the services write, and whatever the tours' ranking was checked against: no part of the page tells a lower
// danger than a valid bulletin gives, nor our estimate for a bulletin, and no two parts contradict each other.
// `SEEDS=3000` tries more chance days than `npm test` does.
import { expect, test } from 'vitest';
import { rankOf } from '../../bulletins/danger/level-here.ts';
import type { Bulletin } from '../../bulletins/day-file.ts';
import { randomFrom } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import { dangerText, daySlots } from '../../finder/core/day-texts.ts';
import { createEndsLevels } from '../../finder/core/ends-level.ts';
import { parseTable } from '../../finder/core/tables.ts';
import { createTourDangers } from '../../finder/panel/tour-dangers.ts';
import { createTourSearch } from '../../finder/panel/tour-search.ts';
import { createPlaceData } from '../../finder/places/place-data.ts';
import { cellsOf } from '../../finder/rows/cells.ts';
import { proposedTours } from '../../finder/suggestions/nearby.ts';
import { tourDanger } from '../../tour/danger/tour-danger.ts';
import { type Dice, diceOf, readRank } from '../avalanche/any-bulletin.ts';
import { regionCardModel } from '../avalanche/bulletin-card.ts';
import { dayOf, openDanger, type Region } from '../avalanche/fake-danger.ts';
import { type AnyDay, anyDay, DAY, given, HALVES, REGIONS } from './any-day.ts';
import { createGraphDay } from './graph-day.ts';

/**
 * Each seed is one chance day. The timeout of the last test grows with the count: 60 seeds allow
 * 600 seconds.
 */
const SEEDS = Number(process.env.SEEDS ?? 60);
const PLACES = 8;
/**
 * The latitude is the same everywhere, so the longitude alone decides in which region a place
 * lies.
 */
const LON = { here: 10.5, there: 11.5 };
const LAT = 47.5;
/** From here on nobody is sent to a tour that was not checked against it. */
const HIGH = 4;
type Danger = Awaited<ReturnType<typeof openDanger>>;

interface Place {
  readonly region: Region;
  readonly lon: number;
  readonly lat: number;
  readonly zM: number;
}

/** The ranking's word for a tour, as far as it has one. */
const STATUS = ['listed', 'avalanche', 'too little snow', 'near-duplicate of another', null];

/**
 * The height up to which a region is searched for a level, and the top assumed for a tour whose
 * height the search does not know. In steps of 20 m that makes 251 heights, from 0 to 5000.
 */
const HIGHEST_M = 5000;

interface Tour {
  readonly id: string;
  readonly ends: readonly [start: Place, goal: Place];
  /** The goal, or a pass on the way. */
  readonly top: Place;
  /** Whether the search's table has its height. */
  readonly isTopKnown: boolean;
  /**
   * A tour with null is left out of the ranking's file by filesOf, so the lists find no entry for
   * it there.
   */
  readonly status: string | null;
  /** What the ranking has checked it against, 0 for nothing: some earlier bulletin, or our estimate. */
  readonly ranked: number;
  /**
   * This goes with ranked: 0 comes with 'none', and a level with one of the other two.
   */
  readonly src: 'bulletin' | 'estimate' | 'none';
}

function anyTours({ below, chance, heightM, pick }: Dice): readonly Tour[] {
  const places = Array.from({ length: PLACES }, (): Place => {
    const region = pick(REGIONS);
    return { region, lon: LON[region], lat: LAT, zM: heightM() - 50 };
  });
  return places.slice(1).map((next, i) => {
    // slice(1) shifts the index by one, so places[i] is the place before next. Eight places make a
    // chain of seven tours, each starting where the place before lies.
    const start = places[i];
    // The goal keeps the region of the next place, but its height is counted up from the start.
    // From 1500 m, a throw of 3 gives 1900 m, so a tour does not lead downhill.
    const goal = { ...next, zM: start.zM + 100 * (1 + below(12)) };
    const top = { ...goal, zM: goal.zM + (chance(0.3) ? 100 * below(12) : 0) };
    const isTopKnown = chance(0.5);
    // Half of the tours are listed outright, since no other status may be suggested, and the rules
    // for suggestions need enough of them to bite.
    const status = chance(0.5) ? 'listed' : pick(STATUS);
    const ranked = below(6);
    // 'bulletin' stands in the list twice so that it is picked more often than an estimate.
    const src = ranked ? pick(['bulletin', 'bulletin', 'estimate'] as const) : 'none';
    return { id: `t${i}`, ends: [start, goal], top, isTopKnown, status, ranked, src };
  });
}

/**
 * Counted to the top, which may be a pass above the goal.
 */
const climbOf = ({ ends: [start], top }: Tour) => top.zM - start.zM;

/** The published files that lists of these tours are made from. */
const filesOf = (tours: readonly Tour[], isChecked: boolean): Readonly<Record<string, object>> => ({
  'places/overlays/tourgraph/tirol/search.json': {
    fields: ['id', 'kind', 'lon', 'lat', 'ele', 'dest', 'via', 'asc'],
    items: tours.flatMap((tour) => {
      const { id, ends, top, isTopKnown } = tour;
      // Each tour becomes three rows: its goal, its top, and the tour that refers to both by id.
      // For t0 these are gt0, tt0 and t0. A top that is not known keeps its row but has null for
      // its height.
      const [start, goal] = ends;
      return [
        [`g${id}`, 'hut', goal.lon, goal.lat, goal.zM],
        [`t${id}`, 'pass', top.lon, top.lat, isTopKnown ? top.zM : null],
        [id, 'tour', start.lon, start.lat, null, `g${id}`, [`t${id}`], climbOf(tour)],
      ];
    }),
  },
  [`tour_rank_v3/${DAY}/index.json`]: {
    avalanche: { status: isChecked ? 'bulletins from 2 services' : 'none' },
  },
  [`tour_rank_v3/${DAY}/all.json`]: {
    fields: ['st', 'score', 'avy_lvl', 'avy_src'],
    tours: Object.fromEntries(
      tours
        .filter(({ status }) => status)
        .map(({ id, status, ranked, src }) => [id, [status, 50, ranked || null, src]]),
    ),
  },
});

/** A level that a row tells, and whether it is told for a service's. */
interface ToldLevel {
  readonly level: number;
  readonly isOfficial: boolean;
  /** What is told beside it. */
  readonly about: string;
}

function levelIn(text: string): ToldLevel {
  // From "estimate 3 (preview)" this takes the source, the level 3 and the word preview. A text
  // without a match counts as level 0 of a service, which passes the upper bound in checkLists and
  // is left to the lower one.
  const [, source, level = '0', about = ''] =
    /(level|avalanche|estimate) (\d[+-]?)(?: \((.*)\))?/.exec(text) ?? [];
  return { level: readRank(level), isOfficial: source !== 'estimate', about };
}

/** What lists tell of the tours, one by one, and which of them are suggested. */
async function inLists(
  tours: readonly Tour[],
  isChecked: boolean,
  { bulletin, runtime }: Pick<Danger, 'bulletin' | 'runtime'>,
) {
  const files = filesOf(tours, isChecked);
  async function read(url: string) {
    // Files that these tours do not provide answer with 404, so the code under test has to get by
    // without them.
    if (!files[url]) throw statusError(404, url);
    return files[url];
  }
  const data = createPlaceData({
    nowMs: runtime.nowMs,
    bulletin: async () => bulletin,
    read,
    readNew: read,
  });
  // Finder, search and suggestions draw on the same data and the same bulletin. Where they differ,
  // the difference comes from how each of them tells it.
  const shown = { ...data, date: () => DAY, bulletin: async () => bulletin, runtime };
  const dangers = createTourDangers(
    { ...shown, learnLevel() {}, tourLine: async () => null },
    { load: async () => null, hasFailed: () => false },
    () => {},
  );
  const graphDay = createGraphDay(data, () => 'tirol');
  const list = createTourSearch(
    { ...shown, view: () => null, day: data.olderDays, graphDay },
    { load: async () => [], isCut: false },
    dangers.now,
  );
  data.followDay(() => {});
  await graphDay.load(DAY, ['alps']);
  const inFinder = parseTable({
    fields: ['id', 'lon', 'lat', 'tlon', 'tlat', 'zmax', 'asc'],
    items: tours.map((tour) => {
      const [start, goal] = tour.ends;
      return [tour.id, start.lon, start.lat, goal.lon, goal.lat, tour.top.zM, climbOf(tour)];
    }),
  }).map((tour): ToldLevel[] => {
    const now = dangers.now(tour);
    const {
      level = 0,
      sub,
      small,
    } = cellsOf(tour, { day: list.dayOf(tour), date: DAY, ...now }).avy;
    // An ended bulletin goes before a preview. Any other small text, 'estimate' among them, leaves
    // this empty.
    const about = now.hasEnded ? 'bulletin no longer valid' : small === 'preview' ? small : '';
    // That is worse than any level.
    return small === 'flagged'
      ? []
      : [{ level: rankOf({ level, sub }), isOfficial: small !== 'estimate', about }];
  });
  // The search has a table of its own.
  const rows = await data.loadGraphRows('tirol');
  const suggested = proposedTours(rows?.tourRows ?? [], data.dayNow('tirol', DAY));
  return tours.map(({ id }, i) => {
    const slots = daySlots(data.dayRecord('tirol', DAY, id), DAY);
    // A tour that is not suggested has no third level. checkLists therefore judges it by the
    // finder and the search alone.
    const near = suggested.find((tour) => tour.id === id);
    return {
      levels: [
        ...inFinder[i],
        levelIn(slots.map(({ value }) => value).join(' ')),
        ...(near ? [levelIn(dangerText(near.day))] : []),
      ],
      isSuggested: near !== undefined,
    };
  });
}

/**
 * The highest level over the places and both halves of the day. With isValid false the result
 * serves as an upper bound, so it may count more than what holds now. The places must not be
 * empty: Math.max of nothing is -Infinity, and any level would pass as high enough.
 */
const most = (day: AnyDay, places: readonly Place[], isValid = true) =>
  Math.max(...places.flatMap((at) => HALVES.map((half) => given(day, at, half, isValid))));

/** Whether a service gives a level for any place of a region. */
const ratesAny = (day: AnyDay, region: Place['region']) =>
  Array.from({ length: HIGHEST_M / 20 + 1 }, (_, step) => 20 * step).some((zM) =>
    HALVES.some((half) => given(day, { region, zM }, half, false) > 0),
  );

/**
 * Holds each told level between two bounds: at least what a valid bulletin gives somewhere on the
 * tour, and, if told as a service's, at most what some service may have said. Suggestions are
 * judged separately, by the ranking's status and by what it was checked against.
 */
async function checkLists(day: AnyDay, dice: Dice, danger: Danger, what: string): Promise<void> {
  const tours = anyTours(dice);
  const isChecked = dice.chance(0.7);
  const told = await inLists(tours, isChecked, danger);
  tours.forEach((tour, i) => {
    const { levels, isSuggested } = told[i];
    const { ends, top, isTopKnown, ranked, src, status } = tour;
    const of = `${JSON.stringify({ tour, isChecked })} ${what}`;
    // Lists know no line: the tour may be at any height below its top in either region.
    const upTo = (topM: number) =>
      ends.flatMap((end) =>
        Array.from({ length: topM / 20 + 1 }, (_, step) => ({ ...end, zM: 20 * step })),
      );
    // The lower bound takes the real top, even where the lists do not know it. A top of 2450 m
    // gives 123 heights at either end, from 0 to 2440 m, because a fractional array length is cut
    // off.
    const now = most(day, upTo(top.zM));
    // If the search lacks the top, the lists may reckon with higher ground than the tour reaches,
    // so the upper bound goes up to 5000 m.
    const possible = most(day, upTo(isTopKnown ? top.zM : HIGHEST_M), false);
    // A level that the ranking took from an earlier bulletin may still be told as a service's.
    // Ranked 4 with 3 possible today allows 4; had the 4 come from an estimate, 3 would be the
    // limit.
    const official = Math.max(src === 'bulletin' ? ranked : 0, possible);
    const isPartUnrated = ends.some((end) => !ratesAny(day, end.region));
    for (const { level, isOfficial } of levels) {
      // A low level at one end says nothing of the other, where nobody gives any.
      if (isPartUnrated && !ranked) expect([1, 2], `calm: ${of}`).not.toContain(Math.round(level));
      // Level 0 means that nothing is told. This is accepted just where one end has no rating, and
      // then the danger in force must round to less than 3: an untold 2 passes, an untold 3 fails.
      if (level || !isPartUnrated) expect(level, `too low: ${of}`).toBeGreaterThanOrEqual(now);
      else expect(Math.round(now), `not told: ${of}`).toBeLessThan(3);
      if (isOfficial) expect(level, `no service says so: ${of}`).toBeLessThanOrEqual(official);
    }
    const level = Math.round(now);
    // At level 4 or more the ranking must have been checked against at least that level. With 4
    // now, a tour ranked 3 is unchecked, and so is one ranked 4 when the index names no bulletins.
    const isUnchecked = level >= HIGH && !(isChecked && ranked >= level);
    if (status !== 'listed') expect(isSuggested, `suggested though rejected: ${of}`).toBe(false);
    if (isUnchecked) expect(isSuggested, `suggested though unchecked: ${of}`).toBe(false);
  });
}

test.each<[string, Partial<Bulletin>]>([
  ['', {}],
  ['preview', { outlook: true }],
  ['bulletin no longer valid', { to: `${DAY}T07:00:00Z` }],
])('finder, search and suggestions tell alike that a bulletin is "%s"', async (about, more) => {
  const said = dayOf({ danger: { all_day: [{ lvl: 2 }] }, ...more });
  const danger = await openDanger({ [`/${DAY}.json`]: said });
  const top: Place = { region: 'here', lon: LON.here, lat: LAT, zM: 2500 };
  const ends = [{ ...top, zM: 1500 }, top] as const;
  const known = { isTopKnown: true, status: 'listed', ranked: 2, src: 'bulletin' } as const;
  const tour: Tour = { id: 't', ends, top, ...known };
  const [told] = await inLists([tour], true, danger);
  // Three entries also show that the tour is suggested, since inLists adds the third for suggested
  // tours alone.
  expect(told.levels).toEqual(Array(3).fill({ level: 2, isOfficial: true, about }));
});

test('lists hear of another bulletin and of its end, and not of one that was read again', async () => {
  const said = (lvl: number) =>
    dayOf({ danger: { all_day: [{ lvl }] }, from: `${DAY}T00:00:00Z`, to: `${DAY}T16:30:00Z` });
  const files = { [`/${DAY}.json`]: said(3) };
  const { bulletin, runtime } = await openDanger(files);
  const ends = createEndsLevels(async () => bulletin);
  const top = { lon: LON.here, lat: LAT, topM: 2500 };
  const heard: string[] = [];
  ends.followBulletin(() => {
    const { level, hasEnded } = ends.dangerAtEnds(DAY, top, () => [top]);
    heard.push(`${new Date(runtime.nowMs()).getUTCHours()}: ${level} ${hasEnded}`);
  });
  // Ten hours, minute by minute, with a refresh in each. Of 600 refreshes just four changes are
  // heard, so a file that is read again with the same content stays silent.
  for (let minute = 0; minute < 600; minute++) {
    // The fake reads from this object, so the new bulletin is found by a later refresh and not at
    // the moment of the change.
    if (minute === 100) files[`/${DAY}.json`] = said(2);
    await runtime.advance(60_000);
    bulletin.clockMoved();
    bulletin.refresh();
  }
  // At 11 it is noon in Vienna, and the other half is shown.
  expect(heard).toEqual(['8: 3 false', '9: 2 false', '11: 2 false', '16: 2 true']);
});

test('lists hear of another day, though neither has a bulletin', async () => {
  // Without files there is no level that could change. Whatever is heard comes from the wanted
  // day.
  const { bulletin, runtime } = await openDanger({});
  const ends = createEndsLevels(async () => bulletin);
  const heard: string[] = [];
  ends.followBulletin(() => heard.push(bulletin.days.wantedDay()));
  await runtime.advance(60_000);
  bulletin.setDay('2027-01-21');
  await runtime.advance(60_000);
  expect(heard).toEqual([DAY, '2027-01-21']);
  await runtime.advance(24 * 3_600_000);
  bulletin.refresh();
  await runtime.advance(60_000);
  expect(heard).toEqual([DAY, '2027-01-21', '2027-01-21']); // which is today by now
});

test('lists and cards tell no danger lower than a valid bulletin has it, and none as a service’s that is not', {
  timeout: 10_000 * SEEDS,
}, async () => {
  for (let seed = 0; seed < SEEDS; seed++) {
    // The dice throw from one sequence per seed, so the seed in a message is enough to repeat a
    // failure. A throw added or moved changes everything that follows it, and old seeds then stand
    // for other days.
    const dice = diceOf(randomFrom(seed));
    const day = anyDay(dice);
    const hour = dice.pick([9, 15]);
    const what = JSON.stringify({ seed, hour, ...day });
    const danger = await openDanger({ [`/${DAY}.json`]: day.file }, hour, day.treelines);
    const places = Array.from({ length: PLACES }, (): Place => {
      const region = dice.pick(REGIONS);
      return { region, lon: LON[region], lat: LAT, zM: dice.heightM() - 50 };
    });
    const issue = danger.bulletin.issue();
    if (!issue) {
      // Without an issue there is nothing for a card or a line to tell. That is right only if no
      // valid bulletin gives a level at these places, and the lists are not checked for such a
      // day.
      expect(most(day, places), `no issue: ${what}`).toBe(0);
      continue;
    }
    for (const place of places) {
      const { region: id, lon, lat, zM } = place;
      const at = `${JSON.stringify(place)} ${what}`;
      const card = regionCardModel(danger.layer, { id, name: '' }, 'hover', { z: zM });
      // A line of two equal points stays on the spot, so its danger can be compared with the
      // card's for the same place and height.
      const line = tourDanger(issue, { lon: [lon, lon], lat: [lat, lat], h: [zM, zM] });
      const levels = card.bulletin.levels.map(({ text }) => readRank(text));
      // The card marks an estimate with a * behind the level. Where there is none this is 0, as is
      // ours for a line without an estimate, so the comparison also catches an estimate that just
      // one of them tells.
      const [, estimate = 0] = /level (.*)\*/.exec(card.bulletin.label) ?? [];
      const ours = line?.isEstimate ? line.level : 0;
      expect(ours, `line and card estimate: ${at}`).toBe(Math.round(Number(estimate)));
      // The 0 stands in for a card without levels. It meets the bound on a day that gives nothing
      // there, which -Infinity would not.
      expect(Math.max(0, ...levels), `card: ${at}`).toBeGreaterThanOrEqual(most(day, [place]));
      expect(line ? rankOf(line) : 0, `line: ${at}`).toBeGreaterThanOrEqual(most(day, [place]));
    }
    // The lists go on with the same dice after the places, against the same open bulletin, so the
    // message in what describes them too.
    await checkLists(day, dice, danger, what);
  }
});
