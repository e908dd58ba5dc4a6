// Whatever a service writes, every part of the page tells the same danger of a place, and none a lower one than the
// service did. `SEEDS=3000` tries more bulletins than `npm test` does.
import { expect, test } from 'vitest';
import { dangerAlong } from '../../avalanche/day/line-levels.ts';
import { buildLut, LEVEL_RGB } from '../../avalanche/far/far-table.ts';
import { forPeriod, vectorOf } from '../../bulletins/conditions/vector.ts';
import type { Bulletin } from '../../bulletins/day-file.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { randomFrom } from '../../core/fake-runtime.ts';
import { POINTS } from '../../geo/compass.ts';
import { LUT_STEP_M } from '../../shading/avy-far.ts';
import {
  anyBulletin,
  type Dice,
  diceOf,
  type Height,
  readAt,
  readHalf,
  UNSURE_M,
} from './any-bulletin.ts';
import { dayOf, LON_LAT, openDanger } from './fake-danger.ts';
import { halfChoices } from './half-choices.ts';

const SEEDS = Number(process.env.SEEDS ?? 75);
const HALVES = ['morning', 'afternoon'] as const;
const DEG = 36;
/** By danger level: the colours that slopes so steep may have, from 0 for very low to 3 for high. */
const LEAST = [0, 0, 0, 2, 3, 3];
const MOST = [0, 1, 2, 3, 3, 3];

type Danger = Awaited<ReturnType<typeof openDanger>>;

interface Slope extends Height {
  /** Octants from north that the spot itself and the steep ground around it face. */
  readonly own: number;
  readonly around: number;
  /** Whether the slopes around have been computed. */
  readonly isComputed: boolean;
  /** Where its own trees end. */
  readonly forestM: number;
}

const anySlope = ({ below, chance, heightM }: Dice, treelineM: number): Slope => ({
  treelineM,
  zM: heightM() - LUT_STEP_M / 2,
  own: below(8),
  around: below(8),
  isComputed: chance(0.7),
  forestM: heightM(),
});

const cardOf = ({ card }: Danger, { zM, own, around, isComputed, forestM }: Slope) =>
  card({
    zM,
    forestM,
    slopeDeg: 35,
    aspectDeg: 45 * own,
    ...(isComputed && { around: { deg: DEG, mask: 1 << around } }),
  });

function farLevel(bulletin: Bulletin, { zM, treelineM }: Height, half: Period): number {
  const conditions = forPeriod(vectorOf(bulletin), half);
  const { rgba, w } = buildLut(
    1,
    () => conditions,
    () => treelineM,
  );
  const at = 4 * (Math.floor(zM / LUT_STEP_M) * w + 1);
  return LEVEL_RGB.findIndex((rgb) => rgb.every((part, i) => part === rgba[at + i]));
}

/** Each part of the page has the level that the service gives for the height, and its warnings. */
function checkPlace(bulletin: Bulletin, slope: Slope, half: Period, danger: Danger, what: string) {
  const { zM, own, around, isComputed } = slope;
  const shown = readAt(bulletin, slope, half);
  const beside = readAt(bulletin, slope, half === 'morning' ? 'afternoon' : 'morning');
  const { levels, rows } = cardOf(danger, slope).bulletin;

  const [lon, lat] = LON_LAT;
  const issue = danger.bulletin.issue();
  if (!issue) throw new Error('no issue');
  const line = dangerAlong(issue, { lon: [lon, lon], lat: [lat, lat], h: [zM, zM] });
  const ofHalf = line.find(({ period }) => period === half);
  expect(ofHalf?.danger.maxLevel, `tour: ${what}`).toBe(shown.level);
  expect(farLevel(bulletin, slope, half), `far ground: ${what}`).toBe(shown.level);
  const told = levels.map(({ level }) => level);
  expect(told, `card: ${what}`).toContain(shown.level);
  expect(Math.max(...told), `card: ${what}`).toBe(Math.max(shown.level, beside.level));

  const aspects = [POINTS[own], ...(isComputed ? [POINTS[around]] : [])];
  const typesNear = (treelineM: number) =>
    [-UNSURE_M, 0, UNSURE_M].flatMap((metres) =>
      HALVES.flatMap((each) =>
        readAt(bulletin, { zM, treelineM: treelineM + metres }, each)
          .threats(aspects)
          .map(({ type }) => type),
      ),
    );
  const warnings = rows.flatMap(({ rules = [] }) => rules.map(({ type }) => type));
  const named = typesNear(slope.treelineM);
  expect(warnings, `card lacks a warning: ${what}`).toEqual(expect.arrayContaining(named));
  if (!isComputed) return;
  const near = [...named, ...typesNear(slope.forestM)];
  expect(near, `card warns of other heights: ${what}`).toEqual(expect.arrayContaining(warnings));
}

/** Near ground has colours by a model: a slope wears no milder one than its level allows, and none that no level has. */
function checkColours(
  bulletin: Bulletin,
  slope: Slope,
  half: Period,
  danger: Danger,
  what: string,
): void {
  const { zM, around } = slope;
  const place = danger.reading({ zM, around: { deg: DEG, mask: 1 << around } });
  const colour = place && 'cls' in place ? place.cls : 0;
  const { bands, rated } = readHalf(bulletin, half);
  const highest = Math.max(...[...bands, ...rated].map(({ lvl = 0 }) => lvl));
  const level = readAt(bulletin, slope, half).levelOn(POINTS[around]);
  expect(colour, `paler than the bulletin: ${what}`).toBeGreaterThanOrEqual(LEAST[level]);
  expect(colour, `redder than the bulletin: ${what}`).toBeLessThanOrEqual(MOST[highest]);
}

/** What holds for one half of the day alone is told with its name. */
function checkHalves(slope: Slope, dangers: readonly Danger[], what: string): void {
  const [morning, afternoon] = dangers.map((danger) => cardOf(danger, slope).vuror);
  if (morning?.text === afternoon?.text) return;
  expect([morning?.label, afternoon?.label], `slope risk of which half? ${what}`).toEqual([
    expect.stringContaining('in the morning'),
    expect.stringContaining('in the afternoon'),
  ]);
}

/** The legend calls a half worse only where it is. */
function checkLegend(
  bulletin: Bulletin,
  treelineM: number,
  dangers: readonly Danger[],
  what: string,
) {
  const heights = Array.from({ length: 150 }, (_, i) => ({ zM: 1010 + 20 * i, treelineM }));
  dangers.forEach(({ layer }, i) => {
    const told = halfChoices(layer, ['here'], () => {}).flatMap(({ level }) => level ?? []);
    const levelsIn = (half: Period) => heights.map((at) => readAt(bulletin, at, half).rank);
    const [shown, other] = [levelsIn(HALVES[i]), levelsIn(HALVES[1 - i])];
    const risen = other.filter((rank, at) => rank > shown[at]);
    if (Math.max(...other) > Math.max(...shown)) expect(told, `legend: ${what}`).toHaveLength(1);
    expect(risen.map(Math.round), `legend: ${what}`).toEqual(expect.arrayContaining(told));
  });
}

test('card, tour, legend and ground tell the danger that any bulletin gives for a place', {
  timeout: 10_000 * SEEDS,
}, async () => {
  for (let seed = 0; seed < SEEDS; seed++) {
    const dice = diceOf(randomFrom(seed));
    const daily = dayOf(anyBulletin(dice));
    const [bulletin] = daily.bulletins ?? [];
    const treelineM = dice.treelineM();
    const treelines = { here: treelineM, there: treelineM };
    const files = { '/2027-01-20.json': daily };
    const dangers = await Promise.all([9, 15].map((hour) => openDanger(files, hour, treelines)));
    const what = JSON.stringify({ seed, treelineM, bulletin });
    checkLegend(bulletin, treelineM, dangers, what);
    for (const slope of [anySlope(dice, treelineM), anySlope(dice, treelineM)]) {
      const where = `${JSON.stringify(slope)} ${what}`;
      HALVES.forEach((half, i) => {
        checkPlace(bulletin, slope, half, dangers[i], `${half} ${where}`);
        checkColours(bulletin, slope, half, dangers[i], `${half} ${where}`);
      });
      checkHalves(slope, dangers, where);
    }
  }
});
