// Bulletins as any service may write them, drawn by chance for tests, and what a person reads in them.
import type { Bulletin, DangerBand, PeriodKey, ProblemZone } from '../../bulletins/day-file.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { POINTS } from '../../geo/compass.ts';
import { TREELINE_M } from './fake-danger.ts';

const KEYS = { morning: 'earlier', afternoon: 'later' } as const;
const PROBLEMS = ['new_snow', 'wind_slab', 'persistent_weak_layers', 'wet_snow', 'gliding_snow'];

export type Dice = ReturnType<typeof diceOf>;

/** `random` gives a number from 0 up to 1. */
export function diceOf(random: () => number) {
  const below = (count: number) => Math.floor(count * random());
  return {
    below,
    chance: (share: number) => random() < share,
    pick: <Thing>(things: readonly Thing[]): Thing => things[below(things.length)],
    some: <Thing>(most: number, make: () => Thing): Thing[] =>
      Array.from({ length: below(most + 1) }, make),
    heightM: () => 1600 + 100 * below(14),
  };
}

/** Bands may overlap, leave a gap between them, or end at the treeline. */
const band = ({ below, chance, heightM, pick }: Dice): DangerBand => ({
  lvl: 1 + below(5),
  ...(chance(0.3) && { sub: pick(['+', '=', '-'] as const) }),
  ...(chance(0.5) && { lo: chance(0.2) ? 'treeline' : heightM() }),
  ...(chance(0.4) && { hi: chance(0.2) ? 'treeline' : heightM() }),
});

function problem({ below, chance, heightM, pick }: Dice, isRated: boolean): ProblemZone {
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

export function anyBulletin(dice: Dice): Partial<Bulletin> {
  const { below, chance, pick, some } = dice;
  if (chance(0.05)) return { max: 1 + below(5) };
  const spans: readonly PeriodKey[] = pick([
    ['all_day'],
    ['earlier', 'later'],
    ['later'],
    ['all_day', 'later'],
  ]);
  const one = () => band(dice);
  const danger = Object.fromEntries(spans.map((key) => [key, [one(), ...some(2, one)]]));
  if (chance(0.2)) return { danger, outlook: true };
  // Some services rate all problems by themselves, some a few.
  const rated = pick([0, 0, 0.5, 1]);
  return { danger, problems: some(4, () => problem(dice, chance(rated))) };
}

const metres = (bound: number | 'treeline') => (bound === 'treeline' ? TREELINE_M : bound);

/** What the service gives for a half of the day, read as a person would. */
export function readHalf({ danger = {}, problems = [], max }: Partial<Bulletin>, half: Period) {
  const key = KEYS[half];
  const ofHalf = [...(danger[key] ?? []), ...(danger.all_day ?? [])];
  const ofDay = Object.values(danger).flat();
  const speaking = problems.filter(({ per }) => !per || per === 'all_day' || per === key);
  return {
    bands: [ofHalf, ofDay].find((bands) => bands.length) ?? [{ lvl: max }],
    rated: (ofHalf.length ? speaking : problems).filter(({ lvl }) => lvl),
    speaking,
  };
}

/** The same at a height. */
export function readAt(bulletin: Partial<Bulletin>, zM: number, half: Period) {
  const isAt = ({ lo, hi }: DangerBand | ProblemZone) =>
    (lo === undefined || zM >= metres(lo)) && (hi === undefined || zM < metres(hi));
  const { bands, rated, speaking } = readHalf(bulletin, half);
  const here = bands.filter(isAt);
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
