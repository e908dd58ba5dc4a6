// Builds a region's conditions from its bulletin, member for member as they are published.
import { adviceItem } from '../advice/advice-item.ts';
import { ASPECTS } from '../aspects.ts';
import type {
  ConditionsVector,
  PublishedVector,
  VectorBand,
  VectorProblem,
} from '../conditions-document.ts';
import { bandsOrHighest, ratedHalf } from '../danger/half-ratings.ts';
import { bandHere } from '../danger/level-here.ts';
import type {
  AdviceFile,
  AdviceItem,
  AvalancheDayFile,
  Bulletin,
  DangerBand,
  ProblemZone,
} from '../day-file.ts';
import { isInPeriod, periodKey } from '../issue/period.ts';
import { ratingBulletin } from '../region-bulletin.ts';

const PERIODS = ['all_day', 'earlier', 'later'] as const;
const SUB_LEVELS = ['+', '=', '-'] as const;
const STABILITIES = ['good', 'fair', 'poor', 'very_poor'] as const;
const FREQUENCIES = ['none', 'few', 'some', 'many'] as const;
const SIZES = [1, 2, 3, 4, 5] as const;
const TENDENCIES = ['increasing', 'steady', 'decreasing'] as const;

const oneOf = <Value>(values: readonly Value[], value: unknown) =>
  values.find((each) => each === value);

export function vectorOf(bulletin: Bulletin, item?: AdviceItem | null): ConditionsVector {
  const { src, id = null, pub = null, from = null, to = null, outlook, max = 0, hl } = bulletin;
  const danger = PERIODS.flatMap((period) =>
    (bulletin.danger?.[period] ?? []).map(({ lvl = 0, sub, lo, hi }): VectorBand => {
      return { period, lvl: Math.trunc(lvl), sub, lo, hi };
    }),
  );
  const notes = item?.advice ?? [];
  return {
    src,
    id,
    pub,
    valid: { from, to },
    outlook,
    max: Math.trunc(max),
    danger,
    problems: (bulletin.problems ?? []).map(vectorProblem),
    tendency: tendencyOf(bulletin),
    patterns: item?.patterns?.length ? item.patterns : undefined,
    diurnal: danger.some(({ period }) => period !== 'all_day') || notes.some(({ time }) => time),
    headline: hl && Object.fromEntries(Object.entries(hl).filter(([, text]) => text)),
    notes,
    notes_from: notes.length ? 'text' : 'none',
  };
}

function tendencyOf({ tend }: Bulletin): ConditionsVector['tendency'] {
  const type = oneOf(TENDENCIES, tend?.type);
  return type && { type, from: tend?.from ?? null, to: tend?.to ?? null };
}

function vectorProblem(problem: ProblemZone): VectorProblem {
  const { type = null, per, lvl, sub, asp, lo, hi, stab, freq, size, kind } = problem;
  return {
    type,
    period: oneOf(PERIODS, per),
    asp: asp?.length ? ASPECTS.filter((name) => asp.includes(name)) : undefined,
    lo,
    hi,
    stability: oneOf(STABILITIES, stab),
    frequency: oneOf(FREQUENCIES, freq),
    size: oneOf(SIZES, size),
    kind,
    core:
      lvl !== undefined && Number.isInteger(lvl) ? { lvl, sub: oneOf(SUB_LEVELS, sub) } : undefined,
  };
}

/** Null for a region that no bulletin rates: our own estimates are no conditions. */
export function regionVector(
  daily: AvalancheDayFile | null | undefined,
  advice: AdviceFile | null | undefined,
  regionId: string,
  { period }: { readonly period?: string | null } = {},
): ConditionsVector | null {
  const bulletin = ratingBulletin(daily, regionId);
  return bulletin
    ? forPeriod(vectorOf(bulletin, adviceItem(advice, daily, regionId)), period)
    : null;
}

/** A day that has no level for the asked half keeps those that it has. */
export function forPeriod<Vector extends PublishedVector | null | undefined>(
  vector: Vector,
  period: string | null | undefined,
): Vector {
  const asked = periodKey(period);
  if (!vector || !asked) return vector;
  const isAsked = (part: { readonly period?: string }) => isInPeriod(part.period, asked);
  const rules = vector.rules && { rules: vector.rules.filter(isAsked) };
  const bands = vector.danger ?? [];
  const given = bands.map((band) => band.period);
  if (!ratedHalf(asked, given)) return { ...vector, ...rules };
  const danger = bands.filter(isAsked);
  const problems = (vector.problems ?? []).filter(isAsked);
  const max = Math.max(...danger.map(({ lvl }) => lvl));
  return { ...vector, danger, problems, max, ...rules };
}

/** The highest level at an elevation; without one, that of the whole region. */
export function levelAtZ(
  vector: Pick<ConditionsVector, 'max' | 'danger' | 'problems'> | null | undefined,
  zM: number | null | undefined,
  treelineM: number,
): number | null {
  if (!vector) return null;
  const { max, danger, problems } = vector;
  if (typeof zM !== 'number' || !Number.isFinite(zM)) return max > 0 ? max : null;
  const rated = problems.flatMap(({ core, lo, hi }) => (core ? [{ ...core, lo, hi }] : []));
  const bands = bandsOrHighest<DangerBand>(danger, { lvl: max });
  return bandHere(bands, rated, zM, treelineM)?.lvl ?? null;
}
