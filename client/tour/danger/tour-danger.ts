// Which avalanche danger a tour meets along its own line on the shown day: as the bulletins have it, and by our own
// estimate where no service rates the ground. Pure.
import { dangerAlong, regionsAlong } from '../../avalanche/day/line-levels.ts';
import type { IssueInForce } from '../../avalanche/day/shown-bulletin.ts';
import { inHalf } from '../../avalanche/risk-words.ts';
import { levelName } from '../../bulletins/conditions/danger-title.ts';
import { rankOf, type SignedLevel, signed } from '../../bulletins/danger/level-here.ts';
import type { LineSamples } from '../../bulletins/danger/line-danger.ts';
import { inProblemZone } from '../../bulletins/danger/point-danger.ts';
import { regionsNear, treelineOf } from '../../bulletins/danger/region-index.ts';
import type { ProblemZone } from '../../bulletins/day-file.ts';
import { isInPeriod, periodKey } from '../../bulletins/issue/period.ts';
import type { ShownIssue } from '../../bulletins/matching/bulletin-says.ts';
import { namedProblems } from '../../bulletins/matching/named-problems.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { kindOf } from '../../bulletins/sentences/rule-line.ts';
import { problemLine } from '../../bulletins/words/problem-words.ts';
import { timeWords } from '../../bulletins/words/qualifier-words.ts';
import { capital, sentenceLang } from '../../bulletins/words/sentence-language.ts';
import { labelled, language, t } from '../../core/language/i18n.ts';

/** The highest along a line. */
export interface HighestLevel extends SignedLevel {
  /** Our own: no service gives one that high. */
  readonly isEstimate?: boolean;
}

export interface HalfDanger extends HighestLevel {
  readonly half: Period;
  /** What threatens along the line in this half; in English or German. */
  readonly warnings: readonly string[];
}

/** Of the whole day: a tour may take all of it. */
export interface TourDanger extends HighestLevel {
  /** The morning first; empty where both have the same level along the line. */
  readonly halves: readonly HalfDanger[];
  /** What threatens in either half, where both have. */
  readonly warnings?: readonly string[];
  /** Some of the line may lie in a higher level, which nobody gives. */
  readonly isPartUnrated?: boolean;
}

export interface DangerAlongLine extends TourDanger {
  /** Ids of the warning regions that the line goes through. */
  readonly regions: readonly string[];
}

/** Of the problems that hold in one half of the day, those that the line goes through. Level ground lies in none. */
function warningsIn(
  issue: ShownIssue,
  { h, aspect, near }: LineSamples & Required<Pick<LineSamples, 'near'>>,
): string[] {
  const half = periodKey(issue.period);
  const met = [...new Set(near.flat())].flatMap((region) => {
    const isMet = (zone: ProblemZone) =>
      near.some(
        (regions, i) =>
          Number.isFinite(aspect?.[i]) &&
          regions.includes(region) &&
          inProblemZone(zone, h?.[i] ?? Number.NaN, aspect?.[i], treelineOf(region)),
      );
    return namedProblems(issue, region.id).filter(
      (zone) => kindOf(zone) !== 'info' && isInPeriod(zone.per, half) && isMet(zone),
    );
  });
  return [...new Set(met.map((zone) => problemLine(zone, sentenceLang(language))))];
}

/** Each once, with its half of the day where it threatens in that alone. */
function warningsOfDay(halves: readonly HalfDanger[]): string[] {
  const all = new Set(halves.flatMap(({ warnings }) => warnings));
  return [...all].map((warning) => {
    const [{ half }, ...others] = halves.filter(({ warnings }) => warnings.includes(warning));
    const isAllDay = others.length === halves.length - 1;
    return isAllDay
      ? warning
      : `${warning}, ${timeWords({ period: half }, sentenceLang(language))}`;
  });
}

/** Null where nobody rates the line. */
export function tourDanger(issue: IssueInForce, samples: LineSamples): DangerAlongLine | null {
  const { lon, lat } = samples;
  const near = Array.from(lon, (_, i) => regionsNear(issue.regions, lon[i], lat[i]));
  const line = { ...samples, near };
  const along = dangerAlong(issue, line);
  const halves = along.map(
    ({ period, daily, danger: { maxLevel, subs, estimate } }): HalfDanger => ({
      half: period,
      level: estimate ?? maxLevel ?? 0,
      sub: estimate === null ? subs[maxLevel ?? 0] : undefined,
      isEstimate: estimate !== null,
      warnings: warningsIn({ ...issue, period, daily }, line),
    }),
  );
  const { level, sub } = halves.reduce((a, b) => (rankOf(b) > rankOf(a) ? b : a));
  if (!level) return null;
  const highest = rankOf({ level, sub });
  const isEstimate = halves.every((half) => half.isEstimate || rankOf(half) < highest);
  const areAlike = halves.every(
    (half) => rankOf(half) === highest && half.isEstimate === isEstimate,
  );
  return {
    level,
    sub,
    isEstimate,
    ...(areAlike && { warnings: warningsOfDay(halves) }),
    halves: areAlike ? [] : halves,
    isPartUnrated: along.some(({ danger }) => danger.isPartUnrated),
    regions: regionsAlong(along),
  };
}

const HIGHEST_LEVEL = 5;

export interface DangerLine {
  readonly level: number;
  readonly text: string;
  /** In English or German. */
  readonly warnings: string;
}

/** `half` is told where both differ. With `isInPart`, the rest of the ground may lie in a higher level. */
export function highestText(
  { level, sub, isEstimate }: HighestLevel,
  half: Period | null,
  isInPart = false,
): string {
  const risk = `${t('level {n}', { n: signed({ level, sub }) })} (${levelName(level, language)})`;
  const isLeast = isInPart && level < HIGHEST_LEVEL;
  const about = [isEstimate && t('Velmora estimate'), half && inHalf(half)];
  const label = about.filter(Boolean).join(' ') || t('Along the line');
  return labelled(capital(label), isLeast ? t('at least {risk}', { risk }) : risk);
}

/** By half of the day where it matters. */
export function dangerLines(danger: TourDanger, isGroundUnread = false): DangerLine[] {
  const { level, halves, warnings = [], isPartUnrated } = danger;
  const isInPart = isGroundUnread || isPartUnrated;
  if (!halves.length) {
    const text = highestText(danger, null, isInPart);
    return [{ level, text, warnings: warnings.join(' · ') }];
  }
  return halves
    .filter((each) => each.level > 0)
    .map((each) => ({
      level: each.level,
      text: highestText(each, each.half, isInPart),
      warnings: each.warnings.join(' · '),
    }));
}
