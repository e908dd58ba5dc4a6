// A region's danger levels in one line: "Danger level 3 (considerable) above 2,600 m, 2 (moderate) below".
import type { TRANSLATIONS } from '../../core/language/messages/row.ts';
import type { PublishedVector, VectorBand } from '../conditions-document.ts';
import { LEVEL_NAMES, TREELINE } from '../danger/danger-scale.ts';
import { bandsOrHighest } from '../danger/half-ratings.ts';
import { subText } from '../danger/level-here.ts';
import type { ElevationBound, PeriodKey } from '../day-file.ts';
import { boundM, type ElevationRange, hasBound, overlap } from '../elevation-range.ts';
import { isInPeriod } from '../issue/period.ts';
import { rangeWords, wholeMetres } from '../words/elevation-words.ts';

interface TitleWords {
  readonly level: string;
  readonly none: string;
  /** What lies below the band before. */
  readonly rest: string;
  readonly earlier: string;
  readonly later: string;
  /** Of what is issued the day before. */
  readonly preview: string;
  /** Those of the European scale, by level. */
  readonly names: readonly string[];
  range(range: ElevationRange): string;
}

/** `above` and `below` take the words of a height, and so does `between` twice. */
function rangeIn(
  locale: string,
  words: {
    readonly metres: string;
    readonly treeline: string;
    readonly above: string;
    readonly below: string;
    readonly between: readonly [string, string];
  },
): TitleWords['range'] {
  const height = (bound: ElevationBound) =>
    bound === 'treeline' ? words.treeline : `${words.metres}${wholeMetres(bound, locale)} m`;
  return ({ lo, hi }) => {
    const [from, and] = words.between;
    if (lo != null && hi != null) return `${from} ${height(lo)} ${and} ${height(hi)}`;
    if (lo != null) return `${words.above} ${height(lo)}`;
    return hi == null ? '' : `${words.below} ${height(hi)}`;
  };
}

const ENGLISH: TitleWords = {
  level: 'Danger level',
  none: 'No danger rating',
  rest: 'below',
  earlier: 'In the morning: ',
  later: 'In the afternoon: ',
  preview: "A preview issued before the day's own bulletin: level only.",
  names: LEVEL_NAMES,
  range: (range) => rangeWords(range, 'en'),
};

const OTHERS: Readonly<Record<string, TitleWords>> = {
  de: {
    level: 'Gefahrenstufe',
    none: 'Keine Gefahrenstufe',
    rest: 'darunter',
    earlier: 'Am Vormittag: ',
    later: 'Am Nachmittag: ',
    preview: 'Eine Vorschau, noch vor dem eigenen Bulletin des Tages: nur die Gefahrenstufe.',
    names: ['keine Einstufung', 'gering', 'mäßig', 'erheblich', 'groß', 'sehr groß'],
    range: (range) => rangeWords(range, 'de'),
  },
  fr: {
    level: 'Niveau de danger',
    none: 'Aucun niveau de danger',
    rest: 'en dessous',
    earlier: 'Le matin : ',
    later: 'L’après-midi : ',
    preview: 'Un aperçu publié avant le bulletin du jour : niveau de danger seulement.',
    names: ['sans évaluation', 'faible', 'limité', 'marqué', 'fort', 'très fort'],
    range: rangeIn('fr-FR', {
      metres: '',
      treeline: 'la limite de la forêt',
      above: 'au-dessus de',
      below: 'en dessous de',
      between: ['entre', 'et'],
    }),
  },
  it: {
    level: 'Grado di pericolo',
    none: 'Nessun grado di pericolo',
    rest: 'al di sotto',
    earlier: 'Al mattino: ',
    later: 'Nel pomeriggio: ',
    preview: 'Un’anteprima uscita prima del bollettino del giorno: solo il grado di pericolo.',
    names: ['senza valutazione', 'debole', 'moderato', 'marcato', 'forte', 'molto forte'],
    range: rangeIn('it-IT', {
      metres: 'i ',
      treeline: 'il limite del bosco',
      above: 'sopra',
      below: 'sotto',
      between: ['tra', 'e'],
    }),
  },
  es: {
    level: 'Nivel de peligro',
    none: 'Sin nivel de peligro',
    rest: 'por debajo',
    earlier: 'Por la mañana: ',
    later: 'Por la tarde: ',
    preview: 'Un avance publicado antes del boletín del día: solo el nivel de peligro.',
    names: ['sin valoración', 'débil', 'limitado', 'marcado', 'fuerte', 'muy fuerte'],
    range: rangeIn('es-ES', {
      metres: 'los ',
      treeline: 'la línea del bosque',
      above: 'por encima de',
      below: 'por debajo de',
      between: ['entre', 'y'],
    }),
  },
} satisfies Record<(typeof TRANSLATIONS)[number], TitleWords>;

/** "considerable" for level 3, in the page's language. */
export const levelName = (level: number, lang = 'en') => (OTHERS[lang] ?? ENGLISH).names[level];

/** "Danger level", before its number. */
export const levelWord = (lang = 'en') => (OTHERS[lang] ?? ENGLISH).level;

export const previewWords = (lang = 'en') => (OTHERS[lang] ?? ENGLISH).preview;

/** In the page's language. "" where the bands would tell a place safer than the rest of the bulletin does. */
export function dangerTitle(vector: PublishedVector, lang = 'en'): string {
  const { max = 0, danger = [] } = vector;
  const words = OTHERS[lang] ?? ENGLISH;
  if (!(max > 0)) return words.none;
  const bands = bandsOrHighest<VectorBand>(danger, { lvl: max, period: 'all_day' });
  const bandsOf = (asked: PeriodKey) =>
    bands
      .filter(({ period }) => period === asked)
      // Some services add a level 1 without a height to those that have one.
      .filter((band, _, all) => band.lvl > 1 || hasBound(band) || !all.some(hasBound))
      .reduce(joinedBands, []);
  const allDay = bandsOf('all_day');
  const halves = (['earlier', 'later'] as const).map(bandsOf);
  if (areExceeded(allDay.length ? allDay : halves.flat(), vector)) return '';
  const [morning, afternoon] = halves.map((half) => bandLine(half, words));
  const always = bandLine(allDay, words) || (morning === afternoon && morning);
  if (always) return `${words.level} ${always}`;
  return [morning && words.earlier + morning, afternoon && words.later + afternoon]
    .filter(Boolean)
    .join('; ');
}

/** Some services part the heights where the level stays the same. */
function joinedBands(bands: readonly VectorBand[], next: VectorBand): readonly VectorBand[] {
  const last = bands.at(-1);
  if (last?.lvl === next.lvl && last.sub === next.sub) {
    const others = bands.slice(0, -1);
    if (last.lo != null && last.lo === next.hi) return [...others, { ...last, lo: next.lo }];
    if (last.hi != null && last.hi === next.lo) return [...others, { ...last, hi: next.hi }];
  }
  return [...bands, next];
}

/** Some rating is higher, at a height and a time of one of these bands. */
function areExceeded(
  bands: readonly VectorBand[],
  { danger = [], problems = [] }: PublishedVector,
): boolean {
  const rated = problems.flatMap(({ core, ...zone }) => (core ? [{ ...zone, lvl: core.lvl }] : []));
  return bands.some((band) =>
    [...danger, ...rated].some(
      (other) =>
        other.lvl > band.lvl &&
        isInPeriod(other.period, band.period) &&
        overlap(other, band, TREELINE),
    ),
  );
}

const levelWords = ({ lvl, sub }: VectorBand, { names }: TitleWords) =>
  `${lvl}${subText(sub)} (${names[lvl] ?? names[0]})`;

/** The highest level first. */
function bandLine(bands: readonly VectorBand[], words: TitleWords): string {
  const startM = ({ lo }: VectorBand) => boundM(lo, TREELINE) ?? 0;
  return [...bands]
    .sort((a, b) => b.lvl - a.lvl || startM(b) - startM(a))
    .map((band, i, all) => {
      const isRest = band.lo == null && band.hi != null && band.hi === all[i - 1]?.lo;
      return [levelWords(band, words), isRest ? words.rest : words.range(band)]
        .filter(Boolean)
        .join(' ');
    })
    .join(', ');
}
