// What a region's bulletin says on the avalanche card: of the whole region, or of one place in it as far as that has
// been measured.

import type { AvyLayer, NamedRegion } from '../../avalanche/layer.ts';
import { inHalf, SLAB_DEG } from '../../avalanche/risk-words.ts';
import { LANG_NAMES, type ServiceText, type ServiceWords } from '../../avalanche/service-words.ts';
import { COARSE_PLACEHOLDER } from '../../bulletins/card/card-html.ts';
import { readingsAt, textWarnings } from '../../bulletins/card/card-readings.ts';
import type { CoarseReading } from '../../bulletins/card/coarse-reading.ts';
import type {
  AvalancheCardFold,
  AvalancheCardLevel,
  AvalancheCardModel,
  AvalancheCardRow,
} from '../../bulletins/card-model.ts';
import { levelName, levelWord, previewWords } from '../../bulletins/conditions/danger-title.ts';
import { type SignedLevel, signed } from '../../bulletins/danger/level-here.ts';
import type { HalfLevel } from '../../bulletins/danger/point-danger.ts';
import type { BulletinSource } from '../../bulletins/day-file.ts';
import type { BulletinSays, MeasuredPlace } from '../../bulletins/matching/bulletin-says.ts';
import { regionStanding } from '../../bulletins/region-standing.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import type { StatementExplanation } from '../../bulletins/statement.ts';
import { halfOf } from '../../bulletins/statements/statement-fields.ts';
import { capital, sentenceLang } from '../../bulletins/words/sentence-language.ts';
import { joined } from '../../core/joined.ts';
import { labelled, language, number, t } from '../../core/language/i18n.ts';
import { isSpecificSourceUrl } from '../../core/source-links.ts';
import { dayText, noBulletin, noRegions, standingText } from './issue-words.ts';

export type CardMode = 'hover' | 'card';

const HOVER_ROWS = 3;
export const rowsFor = (mode: CardMode, rows: readonly AvalancheCardRow[]) =>
  mode === 'hover' ? rows.slice(0, HOVER_ROWS) : rows;
/** Of a danger this low, a card speaks only where it was asked for. */
const QUIET_LEVEL = 1;

export const heightText = (metres: number) =>
  Number.isFinite(metres) ? `${number(Math.round(metres))}\u00a0m` : '';

export interface RegionPoint extends Partial<MeasuredPlace> {
  /** Until the outlines have come, a point without a region may well lie in one. */
  readonly loadingRegions?: boolean;
  readonly lacksRegions?: boolean;
}

export function regionCardModel(
  layer: AvyLayer,
  region: NamedRegion | null,
  mode: CardMode,
  { lacksRegions, ...at }: RegionPoint = {},
): AvalancheCardModel {
  const reading = layer.reader.atCoarse(region, at);
  const place = joined(
    heightText(at.z ?? Number.NaN),
    reading.aspect && t('faces {asp}', { asp: t(reading.aspect) }),
  );
  const shared = {
    levelLabel: levelWord(language),
    conditionalLabel: t('conditional'),
    moreLabel: t('Quote and details'),
    // The spot has lines of its own for both.
    vuror: mode === 'hover' && place ? { label: t('Map terrain estimate'), text: place } : null,
    cliff: null,
    bar: Number.NaN,
  };
  const isWhole = !Number.isFinite(at.z);
  const estimate = region && estimatePart(layer, region, isWhole);
  if (estimate) return { ...shared, ...estimate };
  if (region && reading.mode === 'bulletin') {
    return { ...shared, ...bulletinPart(layer, region, reading, mode, isWhole) };
  }
  const fallbacks = {
    loading: t('Loading the avalanche bulletins ...'),
    novalid: noBulletin(layer),
    placeholder: t(at.around ? 'No bulletin' : COARSE_PLACEHOLDER),
    bulletin: '',
  };
  return {
    ...shared,
    bulletin: {
      label: reading.mode === 'loading' ? '' : joined(t('Avalanche danger unknown'), region?.name),
      levels: [],
      rows: [],
      covered: [],
      fallback: noRegions(layer, lacksRegions) || fallbacks[reading.mode],
    },
    coverage: '',
    more: null,
    isQuiet: reading.mode === 'placeholder' && !region && !lacksRegions && !holdsSlab(at),
  };
}

/** On level ground far from all regions nobody looks for a bulletin. */
const holdsSlab = ({ around, slopeAspect }: RegionPoint): boolean =>
  Math.max(around?.msa ?? 0, slopeAspect?.slope_deg ?? 0) >= SLAB_DEG;

type CardPart = Pick<AvalancheCardModel, 'bulletin' | 'coverage' | 'more' | 'isQuiet'>;

/** Our own estimate stands in for a service that said nothing: no other words are told beside it. */
function estimatePart(
  layer: AvyLayer,
  { id, name }: NamedRegion,
  isWhole: boolean,
): CardPart | null {
  const { daily } = layer.days;
  const { dl = 0 } = daily?.estimates?.[id] ?? {};
  if (regionStanding(layer.days, id).by !== 'estimate') return null;
  const level = number(dl, { minimumFractionDigits: 1, maximumFractionDigits: 1 });
  return {
    bulletin: {
      label: joined(
        isWhole && name,
        t('Velmora estimate'),
        `${t('level')} ${level}*`,
        standingText(layer, id),
      ),
      levels: [],
      rows: [],
      covered: [],
      fallback: t('Not a bulletin: an estimate from the forecast’s new snow.'),
    },
    coverage: '',
    more: null,
    isQuiet: dl <= QUIET_LEVEL,
  };
}

type BulletinReading = Extract<CoarseReading<ServiceWords>, { mode: 'bulletin' }>;

function bulletinPart(
  layer: AvyLayer,
  region: NamedRegion,
  reading: BulletinReading,
  mode: CardMode,
  isWhole: boolean,
): CardPart {
  const { says, summary, overview, levels, elsewhere, heights, source, src } = reading;
  const { day } = layer.days;
  const headline = overview && serviceText(overview.hl);
  const said = isWhole ? regionRows(reading) : says ? rowsOf(says, levels.length > 1) : [];
  const preview = reading.isPreview && previewWords(language);
  const overall = preview || headline;
  // "High danger" would contradict a lower level of this spot.
  const ofRegion = headline && !isWhole ? labelled(t('Whole region'), headline) : headline;
  const fallback = (preview || ofRegion) ?? t(says && !isWhole ? NOTHING_HERE : LEVELS_ONLY);
  const bothSides = reading.isUnsure ? [...(said.length ? [] : [fallback]), heights] : [];
  const remark = (text: string): AvalancheCardRow => ({ text, aside: heights, kind: 'info' });
  const rows = [...said, ...bothSides.map(remark)];
  const covered = rows.flatMap(({ rules = [] }) => rules);
  const title = isWhole || reading.isUnsure ? '' : summary?.title;
  return {
    bulletin: {
      label: joined(region.name, standingText(layer, region.id)),
      levels: levels.map(levelTag).map((tag, i) => (i ? tag : besides(tag, elsewhere))),
      rows: rowsFor(mode, rows),
      fallback,
      covered,
    },
    coverage: mode === 'hover' && source?.name ? joined(source.name, dayText(day)) : '',
    more:
      mode === 'card'
        ? {
            quotes: quotesOf(said, overview, sourceLine(source, src, day), overall),
            region: says && regionMessage(says, new Set(covered), title),
            extra: machineNote(says),
            source: sourceLink(source, src, day),
          }
        : null,
    isQuiet:
      levels.length > 0 &&
      !regionStanding(layer.days, region.id).hasEnded &&
      levels.every(({ level }) => level <= QUIET_LEVEL) &&
      rows.every(({ kind }) => kind === 'info'),
  };
}

const NOTHING_HERE = 'No statement in the bulletin text locates a warning on this spot.';
const LEVELS_ONLY = 'Only danger levels have been read from this bulletin.';

/**
 * The levels by height, the service's own problems, and what its text warns of besides. Of no single spot: they all
 * count as remarks.
 */
function regionRows({ heights, summary, says }: BulletinReading): AvalancheCardRow[] {
  const lines = summary?.lines ?? [];
  // One that ends at noon has no line for the problems of the afternoon.
  const every = (says?.every ?? []).filter(({ rule }) => lines.length > 0 || !rule.structure);
  const problems = every.map(({ rule }) => rule).filter(({ structure }) => structure);
  const warnings = textWarnings(every);
  const briefs = new Set(warnings.map(({ brief }) => brief));
  const rows = [
    { text: heights },
    ...lines.map((text) => ({ text, rules: problems })),
    ...[...briefs].map((text) => {
      const rules = warnings.filter(({ brief }) => brief === text).map(({ rule }) => rule);
      return { text, quote: rules[0].quote, rules, lang: sentenceLang(language) };
    }),
  ];
  return rows.filter(({ text }) => text).map((row) => ({ ...row, kind: 'info' }));
}

const levelTag = ({ level, sub, half }: HalfLevel): AvalancheCardLevel => ({
  level,
  text: signed({ level, sub }),
  words: half ? inHalf(half) : levelName(level, language),
  isOfHalf: half !== null,
});

/** Whoever stands in the valley goes up from there. */
const besides = (tag: AvalancheCardLevel, elsewhere: SignedLevel | null): AvalancheCardLevel => {
  if (!elsewhere) return tag;
  const words = t('up to {level} in the region', { level: signed(elsewhere) });
  return { ...tag, words: joined(tag.words, words) };
};

/** A row for each warning, those of the worse half of the day first; then what only somebody there can check. */
function rowsOf({ lines, otherHalf }: BulletinSays, isOtherWorse: boolean): AvalancheCardRow[] {
  const shown = readRows(lines, null);
  const other = readRows(otherHalf?.lines ?? [], otherHalf?.half ?? null);
  const [first, second] = isOtherWorse ? [other, shown] : [shown, other];
  const rows = [...first.warnings, ...second.warnings, ...first.checks, ...second.checks];
  return rows.map((row) => ({ ...row, lang: sentenceLang(language) }));
}

/** `of`: the half of the day that is not shown. */
function readRows(said: readonly StatementExplanation[], of: Period | null) {
  const { lines, check } = readingsAt(said, { lang: language });
  const label = (name: string, half: Period | null) =>
    joined(capital(t(name)), half && inHalf(half));
  return {
    warnings: lines.map(({ text, aside, kind, quote, rules, items, ...line }): AvalancheCardRow => {
      const checks = items.flatMap((item) => item.check.map((each) => each.text));
      const title = label(line.label, line.half ?? of);
      return { label: title, text, aside, kind, quote, rules, items, checks: [...new Set(checks)] };
    }),
    checks: (check ? [check] : []).map(({ text, aside, rules, ...line }): AvalancheCardRow => {
      return {
        // The text names the half of whatever is tied to one.
        label: label(line.label, rules.every(halfOf) ? null : of),
        text,
        aside,
        kind: 'info',
        rules,
        checks: [text],
        check: true,
      };
    }),
  };
}

const langName = (code: string) => LANG_NAMES[code] ?? code;

const languageNote = ({ lang, machine, foreign }: ServiceText) =>
  machine ? t('machine translation') : foreign && langName(lang);

const serviceText = (said: ServiceText) => joined(said.text, languageNote(said));

const sourceLine = (source: BulletinSource | null, src: string, day: string | null) =>
  [source?.name ?? src, day && dayText(day)].filter(Boolean).join(', ');

function sourceLink(source: BulletinSource | null, src: string, day: string | null) {
  const links = source?.links ?? {};
  const link = links[language] ?? links.en ?? Object.values(links)[0] ?? '';
  const href = link.replace('{day}', day ?? '');
  const name = source?.name ?? src;
  return name ? { name, href: isSpecificSourceUrl(href) ? href : '' } : null;
}

/**
 * The rows' own, but for those that a row is told in; then what the service says of the whole region, also in its own
 * language.
 */
function quotesOf(
  rows: readonly AvalancheCardRow[],
  overview: ServiceWords | null,
  from: string,
  told: string | null,
): AvalancheCardFold['quotes'] {
  const texts = overview ? [overview.hl, ...(overview.act ? [overview.act] : [])] : [];
  return [
    ...rows.flatMap(({ text, quote }) =>
      quote && !text.includes(quote) ? [{ text: quote, from }] : [],
    ),
    ...texts.flatMap((said) => [
      ...(!rows.length && serviceText(said) === told
        ? []
        : [{ text: said.text, from: joined(from, languageNote(said)) }]),
      ...(said.original
        ? [{ text: said.original.text, from: `${t('Original')} (${langName(said.original.lang)})` }]
        : []),
    ]),
  ];
}

/** What else the bulletin says of the region: no row tells it. */
function regionMessage(
  { every }: BulletinSays,
  covered: ReadonlySet<unknown>,
  title = '',
): AvalancheCardFold['region'] {
  const briefs = (isTold: boolean) =>
    new Set(every.filter(({ rule }) => covered.has(rule) === isTold).map(({ brief }) => brief));
  // A text may say one thing in several sentences.
  const told = briefs(true);
  const lines = [...briefs(false)].filter((brief) => !told.has(brief));
  return title || lines.length ? { title, lines } : null;
}

const machineNote = (says: BulletinSays | null) =>
  says?.version === 'v1' && says.read
    ? [t('text read by a language model, check the bulletin')]
    : [];
