// What the day's bulletin says of a tour. Pure.
import { octantOf } from '../../bulletins/aspects.ts';
import { DANGER_COLORS, TREELINE } from '../../bulletins/danger/danger-scale.ts';
import { lineDanger } from '../../bulletins/danger/line-danger.ts';
import { type RegionRecord, regionAt } from '../../bulletins/danger/region-index.ts';
import { evaluateLine, type LineSample } from '../../bulletins/matching/evaluate-line.ts';
import { KIND, type SelectedBulletinState } from '../../bulletins/selected-state.ts';
import { structureZones } from '../../bulletins/statements/prose-gate.ts';
import { problemLine } from '../../bulletins/words/problem-words.ts';
import { sentenceLang } from '../../bulletins/words/sentence-language.ts';
import { fmtDate } from '../../core/days/dates.ts';
import { language, t } from '../../core/language/i18n.ts';
import type { IssueInForce } from './bulletins.ts';
import type { HazardLine } from './hazard-line.ts';
import type { HazardStretch } from './hazard-stretch.ts';
import { lineSentence } from './line-sentence.ts';

const MOST_PROBLEMS = 2;

function noteOn({ kind, age }: SelectedBulletinState): string {
  if (kind === KIND.CACHED) return ` ${t('(the copy saved on this device: no connection)')}`;
  if (kind !== KIND.PREVIOUS) return '';
  return age === 1
    ? t(', an earlier issue still valid now (1 day old)')
    : t(', an earlier issue still valid now ({age} days old)', { age });
}

/** The level that counts, and how much of the stretch has it; null where nobody rates it. */
export function levelLine(
  { daily, regions, period, state }: IssueInForce,
  stretch: HazardStretch,
): HazardLine | null {
  const danger = lineDanger(daily, regions, stretch, { period, keep: stretch.keep });
  const sentence = lineSentence(danger, stretch.what);
  if (!sentence) return null;
  return {
    text: `${sentence}.`,
    small: t('Bulletin of {day}{note}; the level is for the whole region, not this slope.', {
      ...{ day: state.day && fmtDate(state.day), note: noteOn(state) },
    }),
    colour: DANGER_COLORS[danger.dominant?.level ?? 0],
  };
}

/** The avalanche problems that the tour goes through, of either half of the day: it may take all of it. */
export function problemLines(
  { daily, regions, period }: IssueInForce,
  { lon, lat, h, slope, aspect, w }: HazardStretch,
): HazardLine[] {
  const byRegion = new Map<RegionRecord, LineSample[]>();
  w.forEach((metres, i) => {
    const region = metres > 0 ? regionAt(regions, lon[i], lat[i]) : null;
    if (!region) return;
    const samples = byRegion.get(region) ?? [];
    byRegion.set(region, samples);
    samples.push({ z: h[i], msa: slope[i], mask: octantOf(aspect[i])?.bit ?? null, w: metres });
  });
  const texts = [...byRegion].flatMap(([{ id, props }, samples]) => {
    const problems = structureZones(daily, id).map((zone) => ({
      ...zone,
      text: problemLine(zone, sentenceLang(language)),
    }));
    return evaluateLine(problems, samples, {
      ...{ treeline: props.tl ?? TREELINE, period, lang: language },
    }).lines;
  });
  return [...new Set(texts)]
    .slice(0, MOST_PROBLEMS)
    .map((text) => ({ text, colour: DANGER_COLORS[0], lang: sentenceLang(language) }));
}
