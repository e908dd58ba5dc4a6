// Reads a statement's fields, which bear an older and a newer name, the newer one first.
import { ALL_ASPECTS, aspMaskOf } from '../aspects.ts';
import type { ElevationBound } from '../day-file.ts';
import type { ElevationRange } from '../elevation-range.ts';
import type { BulletinStatement, SunSide } from '../statement.ts';

export const isStatement = ({ event, text }: BulletinStatement) => Boolean(event || text);

/** What was read from prose under either spelling; a statement that names none is "unspecified". */
export function problemOf({ problem, type }: BulletinStatement): string {
  const name = problem || type || 'unspecified';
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

/** Whether what `wide` says was said of every place that `narrow` speaks of. */
export function reaches(wide: BulletinStatement, narrow: BulletinStatement): boolean {
  const [outer, inner] = [boundsOf(wide), boundsOf(narrow)];
  const [outerAspects, innerAspects] = [aspectsOf(wide), aspectsOf(narrow)];
  const [outerGround, innerGround] = [terrainAny(wide), terrainAny(narrow)];
  const isSame = (name: 'altitude' | 'also_requires' | 'period' | 'time') =>
    !wide[name] || wide[name] === narrow[name];
  return (
    isBeyond(outer.lo, inner.lo, -1) &&
    isBeyond(outer.hi, inner.hi, 1) &&
    (outerAspects === null || (innerAspects !== null && !(innerAspects & ~outerAspects))) &&
    (sunWord(wide) ?? sunWord(narrow)) === sunWord(narrow) &&
    (steepnessOf(wide) ?? 0) <= (steepnessOf(narrow) ?? 0) &&
    (!outerGround.length ||
      (innerGround.length > 0 && innerGround.every((tag) => outerGround.includes(tag)))) &&
    isSame('altitude') &&
    isSame('also_requires') &&
    isSame('period') &&
    isSame('time')
  );
}

/** `side` is 1 for upper bounds and -1 for lower ones. */
function isBeyond(
  outer: ElevationBound | undefined,
  inner: ElevationBound | undefined,
  side: 1 | -1,
) {
  if (outer === undefined || outer === inner) return true;
  return typeof outer === 'number' && typeof inner === 'number' && (outer - inner) * side >= 0;
}
