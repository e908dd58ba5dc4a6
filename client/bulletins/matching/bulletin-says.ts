// What the chosen issue says at a place: each of its statements, asked about that place in both halves of the day.
import { adviceItem } from '../advice/advice-item.ts';
import { type Octant, octantOf } from '../aspects.ts';
import { issueVector } from '../conditions/document.ts';
import type { ConditionsDocument } from '../conditions-document.ts';
import type { AdviceFile } from '../day-file.ts';
import { ratingBulletin } from '../region-bulletin.ts';
import type { DayHalf, Period } from '../selected-state.ts';
import { type PointFacts, siteAtPoint } from '../site/site-at-point.ts';
import { siteOf } from '../site/site-of.ts';
import { SIDE_ASPECTS } from '../site/sun-side.ts';
import { treelineOf } from '../site/treeline.ts';
import type {
  AllExplanations,
  EvaluatorSite,
  StatementExplanation,
  TreelineEstimate,
} from '../statement.ts';
import { statementsForRegion } from '../statements/region-statements.ts';
import { evaluateAll, isSurer } from './evaluate-all.ts';

const MAX_LINES = 99;

/** On flatter ground the aspect of a surface is noise. */
const MIN_ASPECT_SLOPE_DEG = 5;

/** A day's files, for the half of it that is shown; those beside the day file belong to the same issue. */
export interface ShownIssue extends DayHalf {
  /** What speaks for the half that is not shown. */
  readonly other?: DayHalf | null;
  readonly advice?: AdviceFile | null;
  readonly conditions?: ConditionsDocument | null;
}

export interface SlopeAspect {
  readonly slope_deg: number;
  readonly aspect_deg: number;
}

/** The steep ground around a place, as it has been computed. */
export interface SteepGround extends Pick<PointFacts, 'isCoarse' | 'landcover'> {
  /** Octants that it faces, a bit each from north. */
  readonly mask: number;
  /** Degrees. */
  readonly msa: number;
  readonly treeline: TreelineEstimate;
}

export interface MeasuredPlace {
  /** Metres above the sea. */
  readonly z: number;
  /** Of the very spot. */
  readonly slopeAspect?: SlopeAspect | null;
  /** Without it, whatever rests on slope and treeline stays open. */
  readonly around?: SteepGround | null;
  /** Metres: where the region's forests end. */
  readonly treeline?: number;
}

export interface BulletinSays {
  /** What applies here or stays open in the shown half of the day; both names hold the same list. */
  readonly lines: readonly StatementExplanation[];
  readonly all: readonly StatementExplanation[];
  /** With those that lie outside the place. */
  readonly every: readonly StatementExplanation[];
  readonly applies: number;
  readonly unresolved: number;
  /** Warnings that only the other half of the day brings here. */
  readonly otherHalf: {
    readonly half: Period;
    readonly lines: readonly StatementExplanation[];
  } | null;
  readonly site: EvaluatorSite;
  readonly src: string | null;
  /** The statements were read from the bulletin's prose. */
  readonly read: boolean;
  readonly version: 'v1' | 'v2';
}

/** Null where the issue says nothing of the region. */
export function bulletinSays(
  issue: ShownIssue,
  id: string,
  place: MeasuredPlace,
  lang: string,
): BulletinSays | null {
  const { daily, advice, conditions, other } = issue;
  const asked = (half: DayHalf): AllExplanations => {
    const statements = statementsForRegion(half.daily, advice, conditions, id, half);
    const [site, ...also] = sitesOf(id, place, half);
    return evaluateAll(statements, site, { lang, max: MAX_LINES, also });
  };
  const { items, all, ...found } = asked(issue);
  const there = other && asked(other);
  const beside = there && { half: other.period, lines: broughtBy(there, all) };
  const told = new Set(all.map(({ rule }) => rule));
  if (!all.length && !beside?.lines.length) return null;
  const published = issueVector(conditions, daily, id);
  return {
    ...found,
    lines: items,
    all: items,
    every: [...all, ...(there?.all ?? []).filter(({ rule }) => !told.has(rule))],
    otherHalf: beside ?? null,
    src: published?.src ?? ratingBulletin(daily, id)?.src ?? null,
    read: Boolean(published?.rules_from || adviceItem(advice, daily, id)),
    version: published ? 'v2' : 'v1',
  };
}

function broughtBy(
  { items }: AllExplanations,
  shown: readonly StatementExplanation[],
): readonly StatementExplanation[] {
  const states = new Map(shown.map(({ rule, state }) => [rule, state]));
  return items.filter(
    ({ rule, state, kind }) => kind !== 'info' && isSurer(state, states.get(rule)),
  );
}

/**
 * Each way to measure the place; what holds by one of them holds there. By the aspect of the very spot first, and by
 * those of the steep ground around: on a ridge or at the foot of a face they differ, and people ski both. The treeline
 * is the edge of the forest there, which may be that of a clearing, and the region's own.
 */
function sitesOf(
  region: string,
  { z, slopeAspect, around, treeline: regional }: MeasuredPlace,
  { period, daily }: DayHalf,
): readonly EvaluatorSite[] {
  const mask = aspectOf(slopeAspect)?.bit ?? null;
  const place = { region, z, period, day: daily.day, mask };
  if (!around) return bySide(siteOf({ ...place, treeline: null }));
  const msa = Math.max(around.msa, slopeAspect?.slope_deg ?? 0);
  const steep = { ...place, ...around, msa, isAround: true };
  const grounds = mask === null ? [steep] : [{ ...steep, mask, isAround: false }, steep];
  return [around.treeline, treelineOf([], { regional })].flatMap((treeline) =>
    grounds.flatMap((ground) => bySide(siteAtPoint({ ...ground, treeline }))),
  );
}

/** In the sun or the shade as the hour has it, then each part of its slopes that the services call so at any hour. */
function bySide(site: EvaluatorSite): readonly EvaluatorSite[] {
  const parts = (['sunny', 'shady'] as const).map((sun) => {
    return { ...site, sun, mask: (site.mask ?? 0) & SIDE_ASPECTS[sun] };
  });
  return [site, ...parts.filter(({ mask }) => mask)];
}

/** The way that the very spot faces; null where it is too flat to tell. */
export const aspectOf = (slopeAspect: SlopeAspect | null | undefined): Octant | null =>
  slopeAspect && slopeAspect.slope_deg >= MIN_ASPECT_SLOPE_DEG
    ? octantOf(slopeAspect.aspect_deg)
    : null;
