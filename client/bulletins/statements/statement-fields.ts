// Reads a statement's fields, which bear an older and a newer name, the newer one first.
import { ALL_ASPECTS, aspMaskOf } from '../aspects.ts';
import type { ElevationBound } from '../day-file.ts';
import type { ElevationRange } from '../elevation-range.ts';
import { periodKey, periodOfTime } from '../issue/period.ts';
import type { BulletinStatement, SunSide } from '../statement.ts';

export const isStatement = ({ event, text }: BulletinStatement) => Boolean(event || text);

/** What was read from prose under either spelling; a statement that names none, or no distinct one, is "unspecified". */
export function problemOf({ problem, type }: BulletinStatement): string {
  const name = problem || type || 'unspecified';
  if (name === 'no_distinct_avalanche_problem' && !type) return 'unspecified';
  return name === 'cornice' ? 'cornices' : name;
}

export const namesProblem = (problem: string) =>
  problem !== 'unspecified' && problem !== 'dry_unspecified';

export const boundsOf = ({ above_m, below_m, lo, hi }: BulletinStatement): ElevationRange => ({
  lo: above_m ?? lo,
  hi: below_m ?? hi,
});

/** Null where it does not narrow them down. */
export function aspectsOf({ aspects, asp }: BulletinStatement): number | null {
  const mask = aspMaskOf(aspects ?? asp);
  return mask === ALL_ASPECTS ? null : mask;
}

/** "all" restricts nothing. */
export const altitudeOf = ({ altitude }: BulletinStatement) =>
  altitude === 'all' ? undefined : altitude;

/** The half of the day that it is tied to, by its own period or by a clock word in the prose. */
export function halfOf({ period, per, time }: BulletinStatement): 'earlier' | 'later' | null {
  const key = periodKey(period ?? per);
  return key && key !== 'all_day' ? key : periodOfTime(time);
}

/** Degrees. */
export const steepnessOf = ({ slope_min_deg, slope }: BulletinStatement) =>
  slope_min_deg || slope || null;

const isSunSide = (word: string | undefined): word is SunSide =>
  word === 'sunny' || word === 'shady';

const terrainList = ({ terrain_any, terrain }: BulletinStatement) => terrain_any ?? terrain ?? [];

/** The older form has it among the terrain. Both sides are every side. */
export function sunWord(statement: BulletinStatement): SunSide | null {
  if (isSunSide(statement.sun)) return statement.sun;
  const sides = new Set(terrainList(statement).filter(isSunSide));
  return sides.size === 1 ? [...sides][0] : null;
}

/** Any one of them will do. */
export const terrainAny = (statement: BulletinStatement): readonly string[] =>
  terrainList(statement).filter((tag) => !isSunSide(tag));

/** Whether what `wide` says was said of every place and time that `narrow` speaks of. */
export function reaches(wide: BulletinStatement, narrow: BulletinStatement): boolean {
  const [outer, inner] = [boundsOf(wide), boundsOf(narrow)];
  const [outerAspects, innerAspects] = [aspectsOf(wide), aspectsOf(narrow)];
  const [outerGround, innerGround] = [terrainAny(wide), terrainAny(narrow)];
  const isSame = (read: (statement: BulletinStatement) => string | null | undefined) =>
    !read(wide) || read(wide) === read(narrow);
  return (
    isBeyond(outer.lo, inner.lo, -1) &&
    isBeyond(outer.hi, inner.hi, 1) &&
    (outerAspects === null || (innerAspects !== null && !(innerAspects & ~outerAspects))) &&
    (steepnessOf(wide) ?? 0) <= (steepnessOf(narrow) ?? 0) &&
    (!outerGround.length ||
      (innerGround.length > 0 && innerGround.every((tag) => outerGround.includes(tag)))) &&
    [altitudeOf, halfOf, sunWord, ({ also_requires }: BulletinStatement) => also_requires].every(
      isSame,
    )
  );
}

export const isLocated = (statement: BulletinStatement) => !reaches(statement, {});

/** `side` is 1 for upper bounds and -1 for lower ones. */
function isBeyond(
  outer: ElevationBound | undefined,
  inner: ElevationBound | undefined,
  side: 1 | -1,
) {
  if (outer === undefined || outer === inner) return true;
  return typeof outer === 'number' && typeof inner === 'number' && (outer - inner) * side >= 0;
}
