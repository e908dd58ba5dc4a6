// What is said of mobile coverage. Every source is a forecast: words claim or predict a network, and
// none promises a signal.
import { t } from '../language/i18n.ts';
import { lengthText } from '../language/measures.ts';
import { decodeByte } from './tiles.ts';

/** Its text is English, for the caller to translate. */
export interface CoverageClass {
  /** A source speaks, and knows of no network. */
  readonly none: boolean;
  readonly nodata: boolean;
  /** Our own rough model, where no operator publishes a forecast. */
  readonly model?: true;
  readonly text: string;
}

const MODEL_TEXTS = [
  'a rough model predicts no network',
  'a rough model predicts one network',
  'a rough model predicts 2+ networks',
  'a rough model predicts 2+ networks',
];
const OPERATOR_TEXTS = [
  'no operator claims mobile coverage',
  'one operator claims 4G',
  '2+ operators claim 4G',
  'at least one operator claims 4G',
];

export function coverageClass(byte: number): CoverageClass {
  const { nodata, cnt, g4, src } = decodeByte(byte);
  if (src === 'MODEL') {
    return { none: cnt === 0, nodata: false, model: true, text: MODEL_TEXTS[cnt] };
  }
  if (nodata) return { none: false, nodata, text: 'no mobile coverage data' };
  const text = cnt > 0 && !g4 ? 'only 2G claimed' : OPERATOR_TEXTS[cnt];
  return { none: cnt === 0, nodata, text };
}

/** Parallel lists; `w` is the metres that each sample stands for. */
export interface CoverageStretch {
  readonly lon: ArrayLike<number>;
  readonly lat: ArrayLike<number>;
  readonly w: ArrayLike<number>;
}

/** Metres of a stretch in each state. */
export interface CoverageMetres {
  total: number;
  /** Not read yet. */
  pending: number;
  nodata: number;
  /** By how many operators claim a network: none, one, two or more, some. */
  none: number;
  one: number;
  two: number;
  some: number;
  no4g: number;
  /** What our model speaks for, and how much of it has no network, or one. */
  model: number;
  mNone: number;
  mOne: number;
}

const BY_COUNT = ['none', 'one', 'two', 'some'] as const;

export function coverageAlong(
  { lon, lat, w }: CoverageStretch,
  byteOf: (lon: number, lat: number) => number | undefined,
): CoverageMetres {
  const metres: CoverageMetres = {
    total: 0,
    pending: 0,
    nodata: 0,
    none: 0,
    one: 0,
    two: 0,
    some: 0,
    no4g: 0,
    model: 0,
    mNone: 0,
    mOne: 0,
  };
  for (let i = 0; i < w.length; i++) {
    const weight = w[i];
    if (!(weight > 0)) continue;
    metres.total += weight;
    const byte = byteOf(lon[i], lat[i]);
    if (byte === undefined) {
      metres.pending += weight;
      continue;
    }
    const { nodata, cnt, g4, src } = decodeByte(byte);
    if (nodata) metres.nodata += weight;
    else if (src === 'MODEL') {
      metres.model += weight;
      if (cnt === 0) metres.mNone += weight;
      if (cnt === 1) metres.mOne += weight;
    } else {
      metres[BY_COUNT[cnt]] += weight;
      if (cnt > 0 && !g4) metres.no4g += weight;
    }
  }
  return metres;
}

export interface CoverageLine {
  readonly text: string;
  readonly tone: 'warn' | 'info';
}

/** Shorter stretches are not worth a line of their own. */
const WORTH_TELLING_M = 150;
/** A shorter stretch without a network only cuts the corner of a cell. */
const LEAST_GAP_M = 10;
const LEAST_SHARE = 0.01;

export function coverageLines(
  r: CoverageMetres,
  what: 'ascent' | 'route' = 'ascent',
): CoverageLine[] {
  const known = r.total - r.pending;
  if (!(r.total > 0) || known <= 0) return [];
  if (r.nodata >= 0.999 * known) {
    return [{ text: t('No mobile coverage data for this part of the map.'), tone: 'info' }];
  }
  const ofLine = what === 'ascent' ? t('of the ascent') : t('of the route');
  const part = (metres: number) => ({
    ofLine,
    share: shareText(metres / known),
    length: lengthText(metres),
  });
  const lines: CoverageLine[] = [];
  const warn = (text: string) => lines.push({ text, tone: 'warn' });
  const isTiny = (metres: number) => metres < LEAST_SHARE * known;
  if (r.none >= LEAST_GAP_M) {
    const text = isTiny(r.none)
      ? "Under 1 % {ofLine} ({length}) is outside every operator's coverage forecast."
      : "About {share} {ofLine} ({length}) is outside every operator's coverage forecast.";
    warn(t(text, part(r.none)));
  }
  if (r.one >= WORTH_TELLING_M) {
    warn(t('Only one operator claims coverage for {share} {ofLine} ({length}).', part(r.one)));
  }
  if (r.no4g >= WORTH_TELLING_M && r.no4g >= 0.1 * (r.one + r.two + r.some)) {
    warn(t('Only 2G is forecast for {share} {ofLine} (2G is being switched off).', part(r.no4g)));
  }
  if (r.mNone >= LEAST_GAP_M) {
    const text = isTiny(r.mNone)
      ? 'A rough model predicts no network for under 1 % {ofLine} ({length}).'
      : 'A rough model predicts no network for about {share} {ofLine} ({length}).';
    const source = t(
      "No operator publishes a forecast there; this is Velmora's line-of-sight estimate from crowd-sourced mast positions.",
    );
    warn(`${t(text, part(r.mNone))} ${source}`);
  }
  if (r.mOne >= WORTH_TELLING_M) {
    warn(
      t('A rough model predicts only one network for {share} {ofLine} ({length}).', part(r.mOne)),
    );
  }
  const hasWarning = lines.length > 0;
  const hasHoles = r.nodata >= 0.05 * known;
  if (hasHoles) {
    const text = t(
      'No coverage data for {share} {ofLine} (outside the countries included so far).',
      part(r.nodata),
    );
    lines.push({ text, tone: 'info' });
  }
  return hasWarning ? lines : [noGap(r, known, hasHoles), ...lines];
}

function noGap(r: CoverageMetres, known: number, hasHoles: boolean): CoverageLine {
  let source = t("in the operators' coverage forecast");
  if (r.model >= 0.999 * known) {
    source = t("in the model's prediction (no operator forecast is published here)");
  } else if (r.model > 0) {
    source = t("in the operators' coverage forecast or the model's prediction");
  }
  const where = hasHoles ? ` ${t('where it has data')}` : '';
  const text = t('No gap {source}{where}. That does not mean you will have a signal everywhere.', {
    source,
    where,
  });
  return { text, tone: 'info' };
}

const shareText = (share: number) =>
  share > 0 && share < LEAST_SHARE ? t('under 1 %') : `${Math.round(100 * share)} %`;
