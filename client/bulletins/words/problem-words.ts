// The avalanche problems of the bulletins in plain English.
import { ASPECTS } from '../aspects.ts';
import type { ProblemZone } from '../day-file.ts';
import { rangeWords } from './elevation-words.ts';

export const PROBLEM_NAMES: Readonly<Record<string, string>> = {
  new_snow: 'new snow',
  wind_slab: 'wind slab',
  persistent_weak_layers: 'persistent weak layers',
  wet_snow: 'wet snow',
  gliding_snow: 'gliding snow',
  cornices: 'cornices',
  no_distinct_avalanche_problem: 'no distinct avalanche problem',
  favourable_situation: 'favourable situation',
};

/** A type that we do not know is named by its own words. */
export function problemName(type: string | null | undefined): string {
  if (!type) return 'avalanche problem';
  return Object.hasOwn(PROBLEM_NAMES, type) ? PROBLEM_NAMES[type] : type.replaceAll('_', ' ');
}

const isEveryAspect = (asp: readonly string[] | null | undefined) =>
  !asp?.length || asp.length >= ASPECTS.length;

/** Three or more neighbours read as one run: "W to E". */
export function aspectWords(asp: readonly string[] | null | undefined): string {
  if (!asp || isEveryAspect(asp)) return 'all aspects';
  const isNamed = (i: number) => asp.includes(ASPECTS[i % ASPECTS.length]);
  const named = ASPECTS.filter((_, i) => isNamed(i));
  const starts = ASPECTS.map((_, i) => i).filter(
    (i) => isNamed(i) && !isNamed(i + ASPECTS.length - 1),
  );
  if (named.length < 3 || starts.length !== 1) return named.join(', ');
  const [start] = starts;
  return `${ASPECTS[start]} to ${ASPECTS[(start + named.length - 1) % ASPECTS.length]}`;
}

/** "wind slab on NW to E slopes above 2,400 m". */
export function problemLine(problem: ProblemZone): string {
  const { type, asp } = problem;
  const where = isEveryAspect(asp) ? 'in all aspects' : `on ${aspectWords(asp)} slopes`;
  return `${problemName(type)} ${where}${rangeWords(problem)}`;
}
