// One mast, day by day: what it measured beside what the model had, and how to say it. Depths and errors
// are centimetres; an error above 0 means that the model's snow is too deep.
import { t } from '../../core/language/i18n.ts';
import { cm } from '../../core/language/units.ts';
import type { StationRecord } from '../../map/ports/stations.ts';

type Value = number | null;

export interface StationDay {
  /** YYYY-MM-DD, and days from today. */
  readonly date: string;
  readonly rel?: number;
  /** The map has something to show for the day. */
  readonly any: boolean;
  /** The mast is in the day's file. */
  readonly file: boolean;
  /** The day has a file, which nobody has read yet, or which did not load. */
  readonly missing?: 'unread' | 'lost' | undefined;
  readonly forecast: boolean;
  /** Observed, the model's, and the mast's own share of the gap between them. */
  readonly obs: Value;
  readonly mod: Value;
  readonly cv: Value;
  /** The model's error without that share, and with it. */
  readonly ec: Value;
  readonly er: Value;
}

const finite = (value: unknown): Value =>
  value != null && Number.isFinite(Number(value)) ? Number(value) : null;

export const measured = (record: StationRecord | undefined) => ({
  file: record !== undefined,
  obs: finite(record?.obs_cm),
  mod: finite(record?.student_cm),
  cv: finite(record?.point_conversion_cm),
  ec: finite(record?.err_converted_cm),
  er: finite(record?.err_raw_cm),
});

/** For days that somebody looks at: their files are being read. */
export const missingWords = (missing: 'unread' | 'lost'): string =>
  t(missing === 'lost' ? 'the station file did not load' : 'loading…');

/** What the model says of the mast itself: never less than bare ground. */
export const convDepth = ({ mod, cv }: Pick<StationDay, 'mod' | 'cv'>): Value =>
  mod === null || cv === null ? null : Math.max(0, mod - cv);

/** The one error to lead with. */
export const leadErr = ({ ec, er }: Pick<StationDay, 'ec' | 'er'>): Value => ec ?? er;

export interface MeanStat {
  readonly n: number;
  readonly bias: Value;
  readonly mae: Value;
}

function meanStat(days: readonly StationDay[], key: 'ec' | 'er'): MeanStat {
  const errors = days.flatMap((day) => day[key] ?? []);
  const n = errors.length;
  if (!n) return { n, bias: null, mae: null };
  const mean = (values: readonly number[]) => values.reduce((sum, each) => sum + each, 0) / n;
  return { n, bias: mean(errors), mae: mean(errors.map(Math.abs)) };
}

/** Centimetres below which nobody would call the model wrong. */
const SAME_CM = 0.5;

export function errorWords(error: number): string {
  const size = Math.abs(error);
  if (size < SAME_CM) return t('Model matches the mast');
  const words = error > 0 ? 'Model {value} too deep' : 'Model {value} too shallow';
  return t(words, { value: cm(size) });
}

export function biasWords(bias: number): string {
  if (Math.abs(bias) < SAME_CM) return t('no lean');
  return t(bias > 0 ? 'model too deep' : 'model too shallow');
}

const LAST_DAYS = 7;

export interface SeasonNumbers {
  /** The graded days that are counted: all, or the last ones as long as others are unread. */
  readonly graded: readonly StationDay[];
  /** The errors that are counted: those of masts without a conversion are raw. */
  readonly key: 'ec' | 'er';
  /** Null while days that belong to them are unread, or none could be read. */
  readonly season: MeanStat | null;
  readonly last: MeanStat | null;
  readonly raw: MeanStat;
}

export function seasonNumbers(days: readonly StationDay[]): SeasonNumbers {
  const read = days.slice(days.findLastIndex(({ missing }) => missing === 'unread') + 1);
  const all = read.filter(({ file, forecast, obs }) => file && !forecast && obs !== null);
  // Without a signal, no file comes: that says nothing of what was graded.
  const isKnown = read.some(({ file }) => file) || !read.some(({ missing }) => missing);
  const isWhole = isKnown && read.length === days.length;
  const hasWeek = isWhole || (isKnown && read.filter(({ rel = 0 }) => rel < 0).length >= LAST_DAYS);
  const last = hasWeek ? all.slice(-LAST_DAYS) : [];
  const graded = isWhole ? all : last;
  const key = graded.some(({ ec }) => ec !== null) ? 'ec' : 'er';
  return {
    graded,
    key,
    season: isWhole ? meanStat(graded, key) : null,
    last: hasWeek ? meanStat(last, key) : null,
    raw: meanStat(graded, 'er'),
  };
}

const CONVERSIONS: readonly (readonly [start: string, note: string])[] = [
  ['booster', 'Here it is fitted to this mast from past winters.'],
  ['constant', 'Here it is one fixed correction for this mast.'],
  ['no model', 'This mast has fewer than two other usable winters, so none is applied.'],
];

/** How the mast's own share was learned. */
export function conversionNote({ conversion, point_conversion_cm }: StationRecord): string {
  const text = String(conversion ?? '').trim();
  if (!text) return finite(point_conversion_cm) === null ? t('This mast has none.') : '';
  const known = CONVERSIONS.find(([start]) => text.toLowerCase().startsWith(start));
  return known ? t(known[1]) : t('The file says “{text}”.', { text });
}
