// What a region's bulletin says about one place: its prose, or else its problem zones.
import type { AdviceFile, AdviceLine, AvalancheDayFile, ProblemZone } from '../day-file.ts';
import { hasBound } from '../elevation-range.ts';
import { isInPeriod, periodKey, periodOfTime } from '../issue/period.ts';
import { ratingBulletin } from '../region-bulletin.ts';
import { problemLine } from '../words/problem-words.ts';
import { adviceItem } from './advice-item.ts';
import { kindRank } from './kind-order.ts';
import { inZone, isZone, type Zone, type ZonePlace } from './zone-test.ts';

export interface AdvicePlace extends ZonePlace {
  readonly period?: string | null;
}

export interface PlacedLine {
  readonly text: string;
  readonly kind: string;
  readonly quote?: string;
  readonly time?: string;
  readonly source: 'text' | 'structure';
  /** It names a zone, and does not speak of the region as a whole. */
  readonly located: boolean;
}

export interface AdviceAnswer {
  readonly lines: readonly PlacedLine[];
  readonly src: string;
  readonly summary: string | null;
  /** There is prose of this issue. */
  readonly read: boolean;
}

/** An order within a sentence ("first", "next") is no time of day and hides nothing. */
const inPeriod = ({ time }: AdviceLine, period: string | null | undefined) =>
  isInPeriod(periodOfTime(time), periodKey(period));

/** The page tells advice by `bulletinSays` instead. */
export function adviceAt(
  advice: AdviceFile | null | undefined,
  daily: AvalancheDayFile | null | undefined,
  regionId: string,
  place: AdvicePlace,
  { max = 3 }: { readonly max?: number } = {},
): AdviceAnswer | null {
  const bulletin = ratingBulletin(daily, regionId);
  if (!bulletin) return null;
  const item = adviceItem(advice, daily, regionId);
  const prose = (item?.advice ?? [])
    .filter((line) => inZone(line, place) && inPeriod(line, place.period))
    .map((line) => ({ placed: placedLine(line), detail: detailOf(line) }))
    .sort(
      (a, b) =>
        Number(b.placed.located) - Number(a.placed.located) ||
        kindRank(a.placed.kind) - kindRank(b.placed.kind) ||
        b.detail - a.detail,
    )
    .map(({ placed }) => placed);
  const zones = prose.some(({ located }) => located) ? [] : zonesAt(bulletin.problems ?? [], place);
  const lines = [...zones, ...prose];
  if (!lines.some(({ located }) => located)) return null;
  const summary = item?.summary ?? null;
  return { lines: lines.slice(0, max), src: bulletin.src, summary, read: item !== null };
}

/** How many of the ways to narrow a zone down it uses. */
const detailOf = (zone: Zone) =>
  Number(Boolean(zone.asp)) + Number(hasBound(zone)) + Number(Boolean(zone.slope));

function placedLine(line: AdviceLine): PlacedLine {
  const { text = '', kind = 'caution', quote, time } = line;
  return {
    text,
    kind,
    quote,
    time,
    source: 'text',
    located: detailOf(line) > 0 && kind !== 'info',
  };
}

/** The last problem first. */
function zonesAt(problems: readonly ProblemZone[], place: AdvicePlace): readonly PlacedLine[] {
  const asked = periodKey(place.period);
  const texts = problems
    .filter((problem) => problem.type && isZone(problem) && isInPeriod(problem.per, asked))
    .filter((problem) => inZone(problem, place))
    .map((problem) => problemLine(problem));
  return [...new Set(texts)]
    .reverse()
    .map((text) => ({ text, kind: 'caution', source: 'structure', located: true }));
}
