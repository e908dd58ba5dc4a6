// Whatever a service writes, every part of the page tells the same danger of a place, and none a lower one than the
// service did.
import { expect, test } from 'vitest';
import { dangerAlong } from '../../avalanche/day/line-levels.ts';
import { buildLut, LEVEL_RGB } from '../../avalanche/far/far-table.ts';
import { forPeriod, vectorOf } from '../../bulletins/conditions/vector.ts';
import type { Bulletin, DangerBand, PeriodKey, ProblemZone } from '../../bulletins/day-file.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { POINTS } from '../../geo/compass.ts';
import { LUT_STEP_M } from '../../shading/avy-far.ts';
import { dayOf, LON_LAT, openDanger, TREELINE_M } from './fake-danger.ts';

const { random } = fakeRuntime();
const chance = (share: number) => random() < share;
const below = (count: number) => Math.floor(count * random());
const pick = <Thing>(things: readonly Thing[]): Thing => things[below(things.length)];
const some = <Thing>(most: number, make: () => Thing): Thing[] =>
  Array.from({ length: below(most + 1) }, make);

const HALVES = ['morning', 'afternoon'] as const;
const KEYS = { morning: 'earlier', afternoon: 'later' } as const;
const PROBLEMS = ['new_snow', 'wind_slab', 'persistent_weak_layers', 'wet_snow', 'gliding_snow'];

const heightM = () => 1600 + 100 * below(14);

/** Bands may overlap, leave a gap between them, or end at the treeline. */
const band = (): DangerBand => ({
  lvl: 1 + below(5),
  ...(chance(0.3) && { sub: pick(['+', '=', '-'] as const) }),
  ...(chance(0.5) && { lo: chance(0.2) ? 'treeline' : heightM() }),
  ...(chance(0.4) && { hi: chance(0.2) ? 'treeline' : heightM() }),
});

function problem(isRated: boolean): ProblemZone {
  const start = below(POINTS.length);
  return {
    type: pick(PROBLEMS),
    ...(chance(0.3) && { per: pick(['earlier', 'later', 'all_day'] as const) }),
    ...(isRated && { lvl: 1 + below(5) }),
    ...(chance(0.7) && { asp: POINTS.slice(start, start + 1 + below(4)) }),
    ...(chance(0.5) && { lo: heightM() }),
    ...(chance(0.3) && { hi: heightM() }),
  };
}

function anyBulletin(): Partial<Bulletin> {
  const spans: readonly PeriodKey[] = pick([
    ['all_day'],
    ['earlier', 'later'],
    ['later'],
    ['all_day', 'later'],
  ]);
  const danger = Object.fromEntries(spans.map((key) => [key, [band(), ...some(2, band)]]));
  if (chance(0.2)) return { danger, outlook: true };
  const isRated = chance(0.4);
  return { danger, problems: some(4, () => problem(isRated)) };
}

/** What the service gave, read as a person would. */
function given({ danger = {}, problems = [] }: Partial<Bulletin>, zM: number, half: Period) {
  const metres = (bound: number | 'treeline') => (bound === 'treeline' ? TREELINE_M : bound);
  const isAt = ({ lo, hi }: DangerBand | ProblemZone) =>
    (lo === undefined || zM >= metres(lo)) && (hi === undefined || zM < metres(hi));
  const key = KEYS[half];
  const ofHalf = [...(danger[key] ?? []), ...(danger.all_day ?? [])];
  const bands = ofHalf.length ? ofHalf : Object.values(danger).flat();
  const here = bands.filter(isAt);
  const speaking = problems.filter(({ per }) => !per || per === 'all_day' || per === key);
  const rated = (ofHalf.length ? speaking : problems).filter(({ lvl }) => lvl);
  const levels = [...(here.length ? here : bands), ...rated.filter(isAt)];
  return {
    level: Math.max(...levels.map(({ lvl = 0 }) => lvl)),
    threats: (aspects: readonly string[]) =>
      speaking
        .filter(
          (each) => isAt(each) && (!each.asp || each.asp.some((asp) => aspects.includes(asp))),
        )
        .map(({ type }) => type),
  };
}

function farLevel(bulletin: Bulletin, zM: number, half: Period): number {
  const conditions = forPeriod(vectorOf(bulletin), half);
  const { rgba, w } = buildLut(
    1,
    () => conditions,
    () => TREELINE_M,
  );
  const at = 4 * (Math.floor(zM / LUT_STEP_M) * w + 1);
  return LEVEL_RGB.findIndex((rgb) => rgb.every((part, i) => part === rgba[at + i]));
}

test('card, tour and far ground tell the danger that any bulletin gives for a place', async () => {
  for (let round = 0; round < 75; round++) {
    const bulletin = anyBulletin();
    const daily = dayOf(bulletin);
    for (const half of HALVES) {
      const danger = await openDanger({ '/2027-01-20.json': daily }, half === 'morning' ? 9 : 15);
      for (let place = 0; place < 2; place++) {
        const zM = heightM() - LUT_STEP_M / 2;
        const [own, around] = [below(8), below(8)];
        const slope = { zM, slopeDeg: 35, aspectDeg: 45 * own };
        const model = danger.card(
          chance(0.7) ? { ...slope, around: { deg: 36, mask: 1 << around } } : slope,
        );
        const isComputed = model.vuror !== null;
        const what = JSON.stringify({ round, half, zM, own, around, isComputed, bulletin });
        const shown = given(bulletin, zM, half);
        const other = given(bulletin, zM, half === 'morning' ? 'afternoon' : 'morning');

        const [lon, lat] = LON_LAT;
        const issue = danger.bulletin.issue();
        if (!issue) throw new Error('no issue');
        const line = dangerAlong(issue, { lon: [lon, lon], lat: [lat, lat], h: [zM, zM] });
        const ofHalf = line.find(({ period }) => period === half);
        expect(ofHalf?.danger.maxLevel, what).toBe(shown.level);
        expect(farLevel(daily.bulletins![0], zM, half), what).toBe(shown.level);
        const levels = model.bulletin.levels.map(({ level }) => level);
        expect(levels, what).toContain(shown.level);
        expect(Math.max(...levels), what).toBe(Math.max(shown.level, other.level));

        const aspects = [POINTS[own], ...(isComputed ? [POINTS[around]] : [])];
        const told = model.bulletin.rows.flatMap(({ rules = [] }) => rules.map(({ type }) => type));
        const threats = [...shown.threats(aspects), ...other.threats(aspects)];
        expect(told, what).toEqual(expect.arrayContaining(threats));
      }
    }
  }
});
