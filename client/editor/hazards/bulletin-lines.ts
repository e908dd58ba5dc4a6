// What the day's bulletin says of a tour, or our own estimate in its place. Pure.
import { dangerAlong, type HalfDanger, regionsAlong } from '../../avalanche/day/line-levels.ts';
import type { IssueInForce } from '../../avalanche/day/shown-bulletin.ts';
import { inHalf } from '../../avalanche/risk-words.ts';
import { octantOf } from '../../bulletins/aspects.ts';
import { DANGER_COLORS } from '../../bulletins/danger/danger-scale.ts';
import { type RegionRecord, regionsNear, treelineOf } from '../../bulletins/danger/region-index.ts';
import { evaluateLine, type LineSample } from '../../bulletins/matching/evaluate-line.ts';
import { namedProblems } from '../../bulletins/matching/named-problems.ts';
import { capital, sentenceLang, uncapital } from '../../bulletins/words/sentence-language.ts';
import { labelled, language } from '../../core/language/i18n.ts';
import { aboutIssue } from '../../tour/danger/about-issue.ts';
import { dangerLines, highestText, tourDanger } from '../../tour/danger/tour-danger.ts';
import type { HazardLine } from './hazard-line.ts';
import type { HazardStretch } from './hazard-stretch.ts';
import { lineSentence } from './line-sentence.ts';

/** How much of it lies in which level. No lower one is told beside our own estimate. */
function shareLines(
  halves: readonly HalfDanger[],
  { period: shown }: IssueInForce,
  { what }: HazardStretch,
): HazardLine[] {
  function words({ period, danger }: HalfDanger, isSplit: boolean): string | null {
    const { estimate: level } = danger;
    if (level) return highestText({ level, isEstimate: true }, isSplit ? period : null);
    const sentence = lineSentence(danger, what);
    return isSplit && sentence ? labelled(capital(inHalf(period)), uncapital(sentence)) : sentence;
  }
  const isSplit = new Set(halves.map((half) => words(half, false))).size > 1;
  return halves.flatMap((half): HazardLine[] => {
    const text = words(half, isSplit);
    if (!text || (!isSplit && half.period !== shown)) return [];
    const { estimate, maxLevel } = half.danger;
    return [{ text: `${text}.`, colour: DANGER_COLORS[estimate ?? maxLevel ?? 0] }];
  });
}

/** Of ground that is not all read no share can be told. */
function leastLines(held: IssueInForce, stretch: HazardStretch): HazardLine[] {
  const danger = tourDanger(held, stretch);
  const lines = danger ? dangerLines(danger, true) : [];
  return lines.map(({ level, text }) => ({ text: `${text}.`, colour: DANGER_COLORS[level] }));
}

/** By half of the day where they differ: a tour may take all of it, whichever half is shown. */
export function levelLines(
  held: IssueInForce,
  stretch: HazardStretch,
  isGroundUnread: boolean,
): { readonly lines: readonly HazardLine[]; readonly isRated: boolean } {
  const halves = dangerAlong(held, stretch, { keep: stretch.keep });
  const lines = isGroundUnread ? leastLines(held, stretch) : shareLines(halves, held, stretch);
  const last = lines.pop();
  const small = aboutIssue(held, regionsAlong(halves));
  return {
    lines: last ? [...lines, { ...last, small }] : [],
    isRated: halves.some(({ danger }) => danger.maxLevel !== null),
  };
}

/**
 * The avalanche problems that the tour goes through, on its way down as well: up the safe side and down the powder is
 * the usual tour. Of either half of the day: it may take all of it.
 */
export function problemLines(
  issue: IssueInForce,
  { lon, lat, h, slope, aspect, wholeW }: HazardStretch,
): HazardLine[] {
  const byRegion = new Map<RegionRecord, LineSample[]>();
  wholeW.forEach((w, i) => {
    if (!(w > 0)) return;
    const sample = { z: h[i], msa: slope[i], mask: octantOf(aspect[i])?.bit ?? null, w };
    for (const region of regionsNear(issue.regions, lon[i], lat[i])) {
      const samples = byRegion.get(region) ?? [];
      byRegion.set(region, samples);
      samples.push(sample);
    }
  });
  const stretches = [...byRegion].map(([region, samples]) => ({
    problems: namedProblems(issue, region.id),
    samples,
    treeline: treelineOf(region),
  }));
  const lang = sentenceLang(language);
  return evaluateLine(stretches, { period: issue.period, lang }).map((text) => ({
    text,
    colour: DANGER_COLORS[0],
    lang,
  }));
}
