// Bulletins as any service may write them, drawn by chance for tests, and what a person reads in them.
import type { Bulletin, DangerBand, PeriodKey, ProblemZone } from '../../bulletins/day-file.ts';
import type { ElevationRange } from '../../bulletins/elevation-range.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { POINTS } from '../../geo/compass.ts';

const THIRDS = { '+': 1 / 3, '=': 0, '-': -1 / 3 };
const KEYS = { morning: 'earlier', afternoon: 'later' } as const;
/** So near the treeline nobody can tell on which side of it a slope lies. */
export const UNSURE_M = 150;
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
    /** Between the heights that services write. */
    treelineM: () => 1650 + 100 * below(8),
  };
}

/** From a height up, up to one, or between two. */
function range({ chance, heightM, pick, below }: Dice): ElevationRange {
  const lo = chance(0.3) ? 'treeline' : heightM();
  if (lo === 'treeline' || chance(0.7)) return pick([{ lo }, { hi: lo }]);
  return { lo, hi: lo + 100 * (1 + below(8)) };
}

const level = ({ below, chance, pick }: Dice): DangerBand => ({
  lvl: 1 + below(5),
  ...(chance(0.3) && { sub: pick(['+', '=', '-'] as const) }),
});

/** Most services part a day at one height. Others have bands that overlap, or leave a gap. */
function bands(dice: Dice): DangerBand[] {
  const { chance, heightM, some } = dice;
  const bound = chance(0.3) ? 'treeline' : heightM();
  if (chance(0.5)) {
    return [
      { ...level(dice), lo: bound },
      { ...level(dice), hi: bound },
    ];
  }
  const one = () => ({ ...level(dice), ...(chance(0.7) && range(dice)) });
  return [one(), ...some(2, one)];
}

function problem(dice: Dice, isRated: boolean): ProblemZone {
  const { below, chance, pick } = dice;
  const start = below(POINTS.length);
  return {
    type: pick(PROBLEMS),
    ...(chance(0.3) && { per: pick(['earlier', 'later', 'all_day'] as const) }),
    ...(isRated && { lvl: 1 + below(5) }),
    ...(chance(0.7) && { asp: POINTS.slice(start, start + 1 + below(4)) }),
    ...(chance(0.7) && range(dice)),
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
  const danger = Object.fromEntries(spans.map((key) => [key, bands(dice)]));
  if (chance(0.2)) return { danger, outlook: true };
  // Some services rate all problems by themselves, some a few.
  const rated = pick([0, 0, 0.5, 1]);
  return { danger, problems: some(4, () => problem(dice, chance(rated))) };
}

/** A level as somebody reads it, to compare with those of `rankOf`. */
export const readRank = ([digit, sub = '=']: string): number =>
  Number(digit) + (sub === '+' || sub === '-' ? THIRDS[sub] : 0);

/** A level with a third more or less where the service writes "3+" or "3-". */
const rankOf = ({ lvl = 0, sub = '=' }: DangerBand) => lvl + THIRDS[sub];

/** Where a place lies, as bulletins tell heights apart. */
export interface Height {
  readonly zM: number;
  /** Of its region. */
  readonly treelineM: number;
}

export const metresOf = (bound: number | 'treeline', treelineM: number) =>
  bound === 'treeline' ? treelineM : bound;

const holds = ({ lo, hi }: ElevationRange, { zM, treelineM }: Height) =>
  (lo == null || zM >= metresOf(lo, treelineM)) && (hi == null || zM < metresOf(hi, treelineM));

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

/** The same at a height. Near the treeline, the highest level that the words can mean counts. */
export function readAt(bulletin: Partial<Bulletin>, at: Height, half: Period) {
  const { bands, rated, speaking } = readHalf(bulletin, half);
  const here = bands.filter((band) => holds(band, at));
  const levels = [-UNSURE_M, 0, UNSURE_M].flatMap((metres) => {
    const place = { ...at, treelineM: at.treelineM + metres };
    const holding = bands.filter((band) => holds(band, place));
    // Where none holds the height, the highest counts: a gap is no safe ground.
    return [...(holding.length ? holding : bands), ...rated.filter((each) => holds(each, place))];
  });
  const isNamed = (aspects: readonly string[]) => (problem: ProblemZone) =>
    holds(problem, at) && (!problem.asp || problem.asp.some((asp) => aspects.includes(asp)));
  return {
    level: Math.max(...levels.map(({ lvl = 0 }) => lvl)),
    rank: Math.max(...levels.map(rankOf)),
    threats: (aspects: readonly string[]) => speaking.filter(isNamed(aspects)),
    /** For a slope that it names, or for any where it names none; 0 for others. */
    levelOn(aspect: string): number {
      const own = Math.max(0, ...here.map(({ lvl = 0 }) => lvl));
      if (!bulletin.problems?.length) return own;
      // Beside rated problems, nobody can tell the level of the others.
      const unrated = rated.length ? 0 : own;
      return Math.max(0, ...speaking.filter(isNamed([aspect])).map(({ lvl = unrated }) => lvl));
    },
  };
}
