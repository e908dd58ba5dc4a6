// The avalanche card of a place, for the pointer, the spot and the phone alike: from its computed slopes,
// or, where there are none, from its region, height and aspect.
import type { FarPainting } from '../../avalanche/far/far-painting.ts';
import type { AvyLayer, NamedRegion } from '../../avalanche/layer.ts';
import type { AvyPlace } from '../../avalanche/readout.ts';
import { LANG_NAMES, type ServiceText, type ServiceWords } from '../../avalanche/service-words.ts';
import { COARSE_PLACEHOLDER, cardHTML } from '../../bulletins/card/card-html.ts';
import { readingsAt } from '../../bulletins/card/card-readings.ts';
import type { CoarseReading } from '../../bulletins/card/coarse-reading.ts';
import type {
  AvalancheCardFold,
  AvalancheCardModel,
  AvalancheCardRow,
} from '../../bulletins/card-model.ts';
import type { BulletinSource } from '../../bulletins/day-file.ts';
import type { BulletinSays } from '../../bulletins/matching/bulletin-says.ts';
import { language, number, t } from '../../core/language/i18n.ts';
import { isSpecificSourceUrl } from '../../core/source-links.ts';
import type { GroundHit, SlopeAspect } from '../../ground/ground-questions.ts';
import type { AppState } from '../../map/app-state.ts';
import { capital, dayText, joined, noBulletin, noRegions, standIn } from './issue-words.ts';

export type CardMode = 'hover' | 'card';

const HOVER_ROWS = 3;
const NOTHING_HERE = 'No statement in the bulletin text locates a warning on this spot.';

export interface CardPlace {
  readonly S: Pick<AppState, 'ts' | 'merc'>;
  readonly layer: AvyLayer;
  readonly far: Pick<FarPainting, 'regionNumberAt' | 'isRead'>;
}

const heightText = (metres: number) =>
  Number.isFinite(metres) ? `${number(Math.round(metres))}\u00a0m` : '';

const plainRows = (...texts: (string | null)[]): AvalancheCardRow[] =>
  texts.flatMap((text) => (text ? [{ label: '', text, kind: 'info' }] : []));

/** English texts of the evaluator; a German page gets German ones. */
const words = () => ({
  alsoLabel: t('Also in the bulletin'),
  conditionalLabel: t('conditional'),
  moreLabel: t('Quote and details'),
});

export function avalancheCardModel(
  place: CardPlace,
  hit: GroundHit,
  mode: CardMode,
): AvalancheCardModel {
  const reading = place.S.ts?.avalancheAt(hit.x, hit.z) as AvyPlace | null | undefined;
  // A hole in the heights is none in the bulletin.
  const isRead = reading && !('msa' in reading && Number.isNaN(reading.msa));
  return isRead ? slopeCard(place, hit, reading, mode) : coarseCard(place, hit, mode);
}

export function avalancheCard(model: AvalancheCardModel, mode: CardMode): string {
  return cardHTML(model, { mode, isSpecificSourceUrl });
}

function slopeCard(
  place: CardPlace,
  hit: GroundHit,
  reading: AvyPlace,
  mode: CardMode,
): AvalancheCardModel {
  const { days } = place.layer;
  const { inputs } = reading;
  // An estimate stands in for a service that said nothing: its other words are not quoted beside it.
  const isEstimate = 'estimated' in reading && reading.estimated;
  const says = isEstimate ? null : reading.says;
  const source = (says?.src && days.daily?.sources?.[says.src]) || null;
  const headline = isEstimate ? null : days.overviewFor(reading.region, language);
  const rows = rowsOf(says, mode);
  const from = sourceLine(source, says?.src, days.day);
  const label = inputs
    ? joined(
        isEstimate
          ? `${t('Velmora estimate')} · ${t('level')} ${estimatedLevel(inputs.dl)}*`
          : `${t('Bulletin')} ${dayText(days.day)} · ${t('level')} ${publishedLevel(inputs.dl)}`,
        standIn(place.layer, reading.region),
      )
    : t('Bulletin');
  return {
    ...words(),
    bulletin: { label, ...bulletinPart(place.layer, reading, rows, headline) },
    vuror: slopeRow(reading, hit),
    cliff: cliffRow(place, hit),
    coverage: reading.cov.nodata ? '' : capital(t(reading.cov.text)),
    more:
      mode === 'card'
        ? {
            quotes: quotesOf(rows, headline ? [headline.hl] : [], from, !rows.some(hasQuote)),
            region: regionPart(says, rows, says?.region.title ?? ''),
            extra: machineNote(says),
            source: says ? sourceLink(source, says.src, days.day) : null,
          }
        : null,
    openMore: false,
    bar: 'cls' in reading && reading.cls > 0 ? reading.cls - 0.5 : Number.NaN,
    _dl: inputs?.dl ?? 0,
  };
}

const estimatedLevel = (dl: number) =>
  number(dl, { minimumFractionDigits: 1, maximumFractionDigits: 1 });

/** As the services write it: thirds of a level are "3-" and "3+", and never a lower number. */
function publishedLevel(dl: number): string {
  const level = Math.round(dl);
  const sub = dl > level ? '+' : '-';
  return `${level}${dl === level ? '' : sub}`;
}
const hasQuote = ({ quote }: AvalancheCardRow) => Boolean(quote);

function bulletinPart(
  layer: AvyLayer,
  reading: AvyPlace,
  rows: readonly AvalancheCardRow[],
  headline: ServiceWords | null,
) {
  const none = { rows: [], covered: [] };
  if (!reading.inputs) {
    const { state } = layer.days;
    if (state.loading) return { ...none, fallback: t('Loading the avalanche bulletins ...') };
    const isNone = !state.valid || ('terrainOnly' in reading && reading.terrainOnly);
    return { ...none, fallback: isNone ? noBulletin(layer) : t('No bulletin') };
  }
  if (reading.estimated) {
    return { ...none, fallback: t('Not a bulletin: an estimate from the forecast’s new snow.') };
  }
  const covered = rows.flatMap(({ rules = [] }) => rules);
  return { rows, covered, fallback: headline ? serviceText(headline.hl) : t(NOTHING_HERE) };
}

/** How steep the place is, and what that means today. */
function slopeRow(reading: AvyPlace, { h }: GroundHit): AvalancheCardModel['vuror'] {
  const height = heightText(h);
  const slope = 'msa' in reading && reading.msa >= 0 && `${Math.round(reading.msa)}°`;
  const fine = reading.fine && !Number.isNaN(reading.fine.slope) ? reading.fine.slope : null;
  const finest = fine !== null && t('{n}° on the finest terrain', { n: Math.round(fine) });
  if (reading.wall) {
    const deg = 'wallDeg' in reading ? reading.wallDeg : 60;
    return {
      label: t('Rock wall'),
      text: t('not coloured: its own slope here is steeper than {deg}°', { deg }),
      wall: true,
    };
  }
  if (!reading.inputs) {
    return { label: t('Terrain'), text: joined(slope, finest, height, t('not a danger level')) };
  }
  const { rr, label, estimated, coarse } = reading;
  const risk =
    Number.isFinite(rr) && `VUROR ${number(rr < 10 ? Math.round(10 * rr) / 10 : Math.round(rr))}×`;
  return {
    label: t('Slope risk'),
    text: joined(
      capital(t(label)) + (estimated ? '*' : ''),
      risk,
      slope,
      finest,
      height,
      coarse && '30\u00a0m',
    ),
  };
}

function cliffRow({ S, layer }: CardPlace, { x, z }: GroundHit): AvalancheCardModel['cliff'] {
  const { ts, merc } = S;
  const spacing = ts?.drawnSpacingAt(x, z);
  if (!ts || !spacing) return null;
  const ground = `${ts.frame.lon0} ${merc?.surfaceRevision ?? 0}`;
  const facts = layer.cliffBelow(x, z, (atX, atZ) => ts.heightAt(atX, atZ), ...spacing, ground);
  if (!facts) return null;
  const { deg, drop } = facts;
  const [at, run, out] = [facts.at, facts.run, facts.flatAt].map(distance);
  return {
    label: t('Cliff below'),
    text: t('Steeper than {deg}° about {at} down, a drop of about {drop} m — check your runout.', {
      deg,
      at,
      drop,
    }),
    detail: [
      t(
        'The fall line from here meets ground steeper than {deg}° about {at} down and drops about {drop} m over {run} of it.',
        { deg, at, drop, run },
      ),
      ...(facts.flatAt > 0 ? [t('It reaches flatter ground about {out} out.', { out })] : []),
      t('Fall line and terrain only: not a runout model.'),
    ],
  };
}

const distance = (metres: number) =>
  metres >= 1000
    ? `${number(Math.round(metres / 100) / 10)} km`
    : `${10 * Math.round(metres / 10)} m`;

/** The bulletin's lines at a place, and what only somebody there can check. */
function rowsOf(says: BulletinSays | null, mode: CardMode): AvalancheCardRow[] {
  const { lines, check } = readingsAt(says?.lines ?? [], { lang: language });
  const rows: AvalancheCardRow[] = lines.map(({ label, text, kind, quote, rules, items }) => ({
    ...{ label: capital(t(label)), text, kind, quote, rules, items },
    checks: [...new Set(items.flatMap((item) => item.check.map((each) => each.text)))],
  }));
  if (check) {
    const { label, text, rules } = check;
    rows.push({ label: capital(t(label)), text, kind: 'info', rules, check: true });
  }
  // The first stands under the bulletin's own label, which tells the danger level.
  const labelled = rows.map((row, i) => (i === 0 ? { ...row, label: '' } : row));
  return mode === 'hover' ? labelled.slice(0, HOVER_ROWS) : labelled;
}

const langName = (code: string) => LANG_NAMES[code] ?? code;

const serviceText = ({ text, lang, machine, foreign }: ServiceText) =>
  joined(text, machine ? t('machine translation') : foreign && langName(lang));

const sourceLine = (
  source: BulletinSource | null,
  src: string | null | undefined,
  day: string | null,
) => [source?.name ?? src, day && dayText(day)].filter(Boolean).join(', ');

function sourceLink(source: BulletinSource | null, src: string | null, day: string | null) {
  const links = source?.links ?? {};
  const link = links[language] ?? links.en ?? Object.values(links)[0] ?? '';
  const href = link.replace('{day}', day ?? '');
  const name = source?.name ?? src ?? '';
  return name ? { name, href: isSpecificSourceUrl(href) ? href : '' } : null;
}

/** The rows' own quotes; then the service's headline, also in its own language. */
function quotesOf(
  rows: readonly AvalancheCardRow[],
  texts: readonly ServiceText[],
  from: string,
  withHeadline: boolean,
): AvalancheCardFold['quotes'] {
  return [
    ...rows.flatMap(({ quote }) => (quote ? [{ text: quote, from }] : [])),
    ...texts.flatMap(({ text, original }) => [
      ...(withHeadline ? [{ text, from }] : []),
      ...(original
        ? [{ text: original.text, from: `${t('Original')} (${langName(original.lang)})` }]
        : []),
    ]),
  ];
}

/** What else the bulletin says of the region: no row tells it. */
function regionPart(
  says: BulletinSays | null,
  rows: readonly AvalancheCardRow[],
  title: string,
  more: readonly string[] = [],
): AvalancheCardFold['region'] {
  const covered = new Set(rows.flatMap(({ rules = [] }) => rules));
  const others = (says?.every ?? []).filter(({ rule }) => !covered.has(rule));
  const lines = [...others.map(({ brief }) => brief), ...more];
  return title || lines.length ? { title, lines, notes: [] } : null;
}

const machineNote = (says: BulletinSays | null) =>
  says?.version === 'v1' && says.read
    ? [t('text read by a language model, check the bulletin')]
    : [];

function coarseCard(place: CardPlace, hit: GroundHit, mode: CardMode): AvalancheCardModel {
  const { S, layer, far } = place;
  const z = Number.isFinite(hit.h) ? hit.h : (S.ts?.heightAt(hit.x, hit.z) ?? Number.NaN);
  const region =
    layer.regionAt(S.ts, hit.x, hit.z) ?? layer.regionOf(far.regionNumberAt(hit.x, hit.z));
  const slopeAspect = (region && S.ts?.slopeAspectAt(hit.x, hit.z)) ?? null;
  return regionCardModel(layer, region, mode, { z, slopeAspect, areRegionsRead: far.isRead });
}

interface RegionPoint {
  readonly z?: number;
  readonly slopeAspect?: SlopeAspect | null;
  /** Until then, a point without a region may well lie in one. */
  readonly areRegionsRead?: boolean;
}

/** Of a whole region, or of one height in it. */
export function regionCardModel(
  layer: AvyLayer,
  region: NamedRegion | null,
  mode: CardMode,
  { areRegionsRead = true, ...at }: RegionPoint = {},
): AvalancheCardModel {
  const loadingRegions = layer.ids ? !areRegionsRead : !layer.errorWords;
  const reading = layer.reader.atCoarse(region, { ...at, loadingRegions });
  const height = heightText(at.z ?? Number.NaN);
  const faces = reading.aspect && t('faces {asp}', { asp: t(reading.aspect) });
  const shared = {
    ...words(),
    vuror:
      height || faces ? { label: t('Map terrain estimate'), text: joined(height, faces) } : null,
    ...{ cliff: null, openMore: false, bar: Number.NaN },
  };
  const label = joined(region?.name, t('Bulletin'));
  if (region && reading.mode === 'bulletin') {
    const note = standIn(layer, region.id);
    return { ...shared, ...coarseBulletin(layer, reading, label, note, mode) };
  }
  const fallbacks = {
    loading: t('Loading the avalanche bulletins ...'),
    novalid: noBulletin(layer),
    placeholder: t(COARSE_PLACEHOLDER),
    bulletin: '',
  };
  const fallback = noRegions(layer) || fallbacks[reading.mode];
  return {
    ...shared,
    bulletin: { label, rows: [], covered: [], fallback },
    ...{ coverage: '', more: null, _dl: 0 },
  };
}

type CoarseBulletin = Extract<CoarseReading<ServiceWords>, { mode: 'bulletin' }>;

function coarseBulletin(
  layer: AvyLayer,
  { says, summary, overview, source, src, ...reading }: CoarseBulletin,
  label: string,
  note: string,
  mode: CardMode,
): Pick<AvalancheCardModel, 'bulletin' | 'coverage' | 'more' | '_dl'> {
  const { day } = layer.days;
  const headline = overview && serviceText(overview.hl);
  // Without a height that tells the level, the card tells those of all heights.
  const levels = says || reading.level !== null ? '' : (summary?.title ?? '');
  const rows = levels ? plainRows(levels, headline) : rowsOf(says, mode);
  const activity = overview?.act && t('Activity · {text}', { text: serviceText(overview.act) });
  const from = sourceLine(source, src, day);
  const texts = overview ? [overview.hl, ...(overview.act ? [overview.act] : [])] : [];
  const more = [
    ...(says ? [] : (summary?.lines ?? [])),
    ...(rows.length && !levels && headline ? [headline] : []),
    ...(activity ? [activity] : []),
  ];
  return {
    bulletin: {
      label: joined(
        `${label} ${dayText(day)}`,
        reading.level !== null && `${t('level')} ${reading.level}${reading.sub}`,
        note,
      ),
      rows,
      covered: rows.flatMap(({ rules = [] }) => rules),
      fallback: headline ?? (summary?.title || t(NOTHING_HERE)),
    },
    coverage: mode === 'hover' && source?.name ? joined(source.name, dayText(day)) : '',
    more:
      mode === 'card'
        ? {
            quotes: quotesOf(rows, texts, from, false),
            region: regionPart(
              says,
              rows,
              levels ? '' : (says?.region.title ?? summary?.title ?? ''),
              more,
            ),
            extra: machineNote(says),
            source: sourceLink(source, src, day),
          }
        : null,
    _dl: reading.level ?? 0,
  };
}
