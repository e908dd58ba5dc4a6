// Whatever the services write, and however late: what the page says of a tour on show is no milder than the bulletins
// and the map's colours, and no estimate, old bulletin or gap passes for a present one. `SEEDS=1000` tries more chance
// days than `npm test` does.
import { expect, test } from 'vitest';
import { rankOf } from '../../bulletins/danger/level-here.ts';
import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import { randomFrom } from '../../core/fake-runtime.ts';
import { POINTS } from '../../geo/compass.ts';
import { AVY_CLASSES } from '../../shading/avy-classes.ts';
import { type Dice, diceOf, readAt, readRank } from '../avalanche/any-bulletin.ts';
import { openDanger, type Region } from '../avalanche/fake-danger.ts';
import {
  type AnyDay,
  anyDay,
  DAY,
  estimated,
  given,
  HALVES,
  hasEnded,
  REGIONS,
  ratedBy,
  saidOf,
} from './any-day.ts';
import { CREST_M, FLANK_DEG, FLANKS, openTours, VALLEY_M, type Way } from './tour-over-ridges.ts';

const SEEDS = Number(process.env.SEEDS ?? 40);
const FILE = `/${DAY}.json`;
type Flank = (typeof FLANKS)[number];
type Danger = Awaited<ReturnType<typeof openDanger>>;
const tours = openTours();
type Told = Awaited<ReturnType<typeof tours.told>>;

/** What editor and panel call the problems. */
const WORDS: Readonly<Record<string, RegExp>> = {
  new_snow: /new.snow/i,
  wind_slab: /wind slab/i,
  persistent_weak_layers: /persistent weak/i,
  wet_snow: /wet.snow/i,
  gliding_snow: /glid/i,
};

const classIn = (key: string | undefined) => AVY_CLASSES.findIndex((each) => each.key === key);
const ELEVATED = classIn('elevated');

function anyWay({ below, chance, pick }: Dice): Way {
  if (chance(0.3)) return { along: pick(['here', 'there'] as const) };
  const from = below(5);
  return { from, to: (from + 1 + below(4)) % 5 };
}

/** Those that it goes over. */
const flanksOf = (way: Way): readonly Flank[] =>
  'along' in way ? [] : FLANKS.slice(Math.min(way.from, way.to), Math.max(way.from, way.to));

const regionsOf = (way: Way) =>
  new Set('along' in way ? [way.along] : flanksOf(way).map(({ region }) => region));

/** With those of the slopes above it: the valley lies below both. */
const regionsAround = (way: Way): Iterable<Region> =>
  'along' in way || way.from === 2 || way.to === 2 ? REGIONS : regionsOf(way);

/** The mildest colour that the map gives to the upper part of a flank. */
function paintedOn({ region, facing }: Flank, { reading }: Danger): number {
  const around = { deg: FLANK_DEG - 1, mask: 1 << POINTS.indexOf(facing) };
  const classes = [2200, 2225, 2250].map((zM) => {
    const place = reading({ region, zM, around });
    return place && 'cls' in place ? place.cls : 0;
  });
  return Math.min(...classes);
}

/** The slopes that endanger the way, as the map has them and as the panel does. */
function checkSlopes(way: Way, { risk }: Told, danger: Danger, what: string): void {
  const flanks = 'along' in way ? FLANKS.filter((each) => each.isAboveValley) : flanksOf(way);
  const painted = Math.max(...flanks.map((flank) => paintedOn(flank, danger)));
  if (painted < ELEVATED) return;
  expect(classIn(risk.worst?.key), `milder than the map: ${what}`).toBeGreaterThanOrEqual(painted);
}

/** Whose word the danger is, along the way and in the panel. */
function checkSources(
  way: Way,
  { file }: AnyDay,
  { levels, profile, risk }: Told,
  what: string,
): void {
  const regions = [...regionsOf(way)];
  const by = regions.map((region) => ratedBy(file, region));
  const words = {
    service: /slope risk: \D*(low|elevated|high)/,
    estimate: /\*/,
    nobody: /not rated here/,
  };
  const wrong = profile.filter(
    ({ eastM, text }) => !words[ratedBy(file, eastM < 0 ? 'here' : 'there')].test(text),
  );
  expect(wrong, `profile: ${JSON.stringify(wrong)} ${what}`).toEqual([]);
  if (by.includes('nobody')) {
    expect(risk.inFull, `slope risk of a part: ${what}`).toMatch(/in part|not rated here/);
  }
  if (!by.includes('service')) {
    if (by.includes('estimate')) {
      // Beside the border, the bulletin of the region beyond may have more.
      const { danger, about } = levels ?? {};
      const isOurs = danger && [danger, ...danger.halves].every((each) => each.isEstimate);
      expect(isOurs, `levels: ${what}`).toBe(about === '');
    } else expect(levels, `levels: ${what}`).toBeNull();
    return;
  }
  const said = regions.flatMap((region) => saidOf(file, region) ?? []);
  const about = levels?.about ?? '';
  if (said.some(hasEnded)) expect(about, what).toMatch(/no longer valid/i);
  if (said.some(({ outlook }) => outlook)) expect(about, what).toMatch(/only a preview/);
  if (said.length < regions.length) expect(about, what).toMatch(/No bulletin for part/);
}

/** For each half, panel and editor have the highest level along the way, and call it an estimate where it is ours. */
function checkLevels(way: Way, day: AnyDay, { hazards, levels }: Told, what: string): void {
  const heights =
    'along' in way ? [VALLEY_M] : [VALLEY_M + 50, (VALLEY_M + CREST_M) / 2, CREST_M - 50];
  const regions = [...regionsOf(way)];
  const ours = Math.max(...regions.map((region) => estimated(day.file, region)));
  HALVES.forEach((half, i) => {
    const official = regions.flatMap((region) =>
      heights.map((zM) => given(day, { region, zM }, half, false)),
    );
    const most = Math.max(ours, ...official);
    const { danger } = levels ?? {};
    const told = danger?.halves.find((each) => each.half === half) ?? danger;
    const inEditor = hazards
      .filter((text) => !text.includes(`in the ${HALVES[1 - i]}: `))
      .flatMap((text) =>
        [...text.matchAll(/level (\d[+-]?)/g)].map(([, level]) => readRank(level)),
      );
    const of = `${half} ${what}`;
    expect(told ? rankOf(told) : 0, `panel: ${of}`).toBeGreaterThanOrEqual(most);
    expect(Math.max(0, ...inEditor), `editor: ${of}`).toBeGreaterThanOrEqual(most);
    if (told?.isEstimate) expect(told.level, `whose estimate? ${of}`).toBe(ours);
  });
}

/** What the bulletins name on the way, up or down, and nothing else. */
function checkProblems(
  way: Way,
  { file, treelines }: AnyDay,
  { hazards, levels }: Told,
  what: string,
): void {
  const told = hazards.filter((text) => text.includes('names this'));
  const danger = levels?.danger;
  const named = [...regionsAround(way)].flatMap((region) => saidOf(file, region)?.problems ?? []);
  const unnamed = told.filter((text) => !named.some(({ type = '' }) => WORDS[type].test(text)));
  expect(unnamed, `nobody names it: ${what}`).toEqual([]);
  for (const flank of flanksOf(way)) {
    const said = saidOf(file, flank.region);
    const treelineM = treelines[flank.region];
    for (const half of HALVES) {
      const at = (zM: number) =>
        said ? readAt(said, { zM, treelineM }, half).threats([flank.facing]) : [];
      const higher = at(2250);
      const threats = at(2150).filter((problem) => higher.includes(problem));
      const inPanel = (danger?.halves.find((each) => each.half === half) ?? danger)?.warnings ?? [];
      for (const texts of [told, inPanel]) {
        const silent = threats.filter(
          ({ type = '' }) => !texts.some((text) => WORDS[type].test(text)),
        );
        expect(silent, `not named: ${JSON.stringify({ flank, half, texts })} ${what}`).toEqual([]);
      }
    }
  }
}

/** What is told of one half of the day alone, says so. */
function checkHalves([morning, afternoon]: readonly Told[], what: string): void {
  if (morning.risk.inFull !== afternoon.risk.inFull) {
    expect([morning.risk.half, afternoon.risk.half], `slope risk of which half? ${what}`).toEqual([
      'in the morning',
      'in the afternoon',
    ]);
  }
  const unlike = morning.profile.flatMap(({ text }, i) => {
    const other = afternoon.profile[i].text;
    return text === other ? [] : [text, other];
  });
  expect(
    unlike.filter((text) => !/not rated here|in the (morning|afternoon)$/.test(text)),
    `profile of which half? ${what}`,
  ).toEqual([]);
  const ratings = ({ hazards }: Told) => hazards.filter((text) => /\brate[sd]\b/.test(text));
  const alone = [
    ...ratings(morning).filter((text) => !afternoon.hazards.includes(text)),
    ...ratings(afternoon).filter((text) => !morning.hazards.includes(text)),
  ];
  expect(
    alone.filter((text) => !/^In the (morning|afternoon)/.test(text)),
    `hazards of which half? ${what}`,
  ).toEqual([]);
}

/** What the page says only since there are our estimates, has their star. */
async function checkEstimates(way: Way, day: AnyDay, { risk }: Told, what: string): Promise<void> {
  const file = { ...day.file, estimates: {} };
  const danger = await openDanger({ [FILE]: file }, 9, day.treelines);
  const official = await tours.show(danger.bulletin, way);
  if (classIn(risk.worst?.key) <= classIn(official.risk.worst?.key)) return;
  expect(risk.text, `slope risk of an estimate: ${what}`).toMatch(/\*$/);
}

/** A service that has an error first, and ten minutes later its bulletin. */
async function awaitService(way: Way, day: AnyDay): Promise<Told> {
  const coverage = { ...day.file.coverage, here: { status: 'error' } };
  const files: Record<string, AvalancheDayFile> = { [FILE]: { ...day.file, coverage } };
  const danger = await openDanger(files, 9, day.treelines);
  await tours.show(danger.bulletin, way);
  files[FILE] = day.file;
  await danger.runtime.advance(600_000);
  danger.bulletin.refresh();
  await danger.runtime.advance(0);
  return tours.told();
}

async function tryTour(seed: number): Promise<void> {
  const dice = diceOf(randomFrom(seed));
  const day = anyDay(dice);
  const way = anyWay(dice);
  const what = JSON.stringify({ seed, way, ...day });
  const danger = await openDanger({ [FILE]: day.file }, 9, day.treelines);
  if (!danger.bulletin.issue()) {
    const valid = REGIONS.flatMap((region) => saidOf(day.file, region) ?? []).filter(
      (said) => !hasEnded(said),
    );
    expect(valid, `no issue: ${what}`).toEqual([]);
    return;
  }

  const told: Told[] = [await tours.show(danger.bulletin, way)];
  checkSlopes(way, told[0], danger, `morning ${what}`);
  danger.bulletin.showHalf('afternoon');
  told.push(await tours.told());
  checkSlopes(way, told[1], danger, `afternoon ${what}`);
  checkHalves(told, what);
  for (const each of told) {
    checkSources(way, day, each, what);
    checkLevels(way, day, each, what);
    checkProblems(way, day, each, what);
  }
  if ([...regionsAround(way)].some((region) => ratedBy(day.file, region) === 'estimate')) {
    await checkEstimates(way, day, told[0], what);
  }
  if (dice.chance(0.5)) {
    expect(await awaitService(way, day), `after a late service: ${what}`).toEqual(told[0]);
  }
}

test('a tour on show is told no safer than the bulletins and the map have it', {
  timeout: 10_000 * SEEDS,
}, async () => {
  for (let seed = 0; seed < SEEDS; seed++) await tryTour(seed);
});
