// The filter tiles: what each says of its filters at a glance. Pure.
import { number, t } from '../../core/language/i18n.ts';
import { cm } from '../../core/language/units.ts';
import { POINTS } from '../../geo/compass.ts';
import { hasChoice } from '../core/aspects.ts';
import { GRADES, wayText } from '../core/texts.ts';
import { DEF, type FinderFilterState, isSame, type Pair } from './filter-state.ts';

export interface Dial {
  /** English. */
  readonly caption: string;
  /** `isChecked`: the shown day's tours were held against its avalanche danger. */
  value(state: FinderFilterState, isChecked: boolean): string;
  /** Whether it narrows the list. */
  isSet(state: FinderFilterState): boolean;
}

const ANY = 'Any';
const MOST_LETTERS = 9;

/** Both numbers with their unit, which gives way where there is no room. `end`: that of the scale, which is no limit. */
function rangeText([lo, hi]: Pair, end = Number.POSITIVE_INFINITY): string {
  if (hi === end) return `≥ ${number(lo)} m`;
  const numbers = `${number(lo)}–${number(hi)}`;
  return numbers.length > MOST_LETTERS ? numbers : `${numbers} m`;
}

const joined = (...parts: readonly (string | false)[]): string =>
  parts.filter(Boolean).join(' · ') || t(ANY);

/** The better ones among them concern the order alone: tours that face any of them are listed. */
const aspects = ({ rose }: FinderFilterState): string =>
  rose.flatMap((state, octant) => (state ? [t(POINTS[octant])] : [])).join(' ') || t(ANY);

function grade({ grade: range, smax }: FinderFilterState): string {
  const words = [...new Set(range)].map((step) => t(GRADES[step] ?? '')).join(' – ');
  return joined(!isSame(range, DEF.grade) && words, smax > 0 && `≤ ${smax}°`);
}

function snow({ newSnow, carryMax }: FinderFilterState): string {
  const carry = carryMax !== null && `≤ ${wayText(carryMax)} ${t('carry')}`;
  return joined(newSnow > 0 && `≥ ${cm(newSnow)}`, carryMax === 0 ? t('Ski from car') : carry);
}

function effort({ effort: [lo, hi], noFlat, noBoot }: FinderFilterState): string {
  const within = lo ? `${number(lo)}–${number(hi)} h` : `≤ ${number(hi)} h`;
  const hours = hi === DEF.effort[1] ? `≥ ${number(lo)} h` : within;
  return joined(
    !isSame([lo, hi], DEF.effort) && hours,
    noFlat && t('short approach'),
    noBoot && t('no bootpack'),
  );
}

const countMore = ({ smax, shape, access, content, classic }: FinderFilterState): number =>
  shape.length + content.length + [smax, access, classic].filter(Boolean).length;

/** Nothing that could be read as a word on the day's danger. */
const AVALANCHE = { pass: 'Filtered', warn: 'With warning', all: 'Show all' } as const;

/** In their order. */
export const DIALS = {
  vert: {
    caption: 'Vert',
    value: ({ vert }) => (isSame(vert, DEF.vert) ? t(ANY) : rangeText(vert, DEF.vert[1])),
    isSet: ({ vert }) => !isSame(vert, DEF.vert),
  },
  band: {
    caption: 'Skiing at',
    value: ({ band }) => (band ? rangeText(band) : t('Any height')),
    isSet: ({ band }) => band !== null,
  },
  rose: { caption: 'Aspect', value: aspects, isSet: ({ rose }) => hasChoice(rose) },
  grade: {
    caption: 'Terrain',
    value: grade,
    isSet: (state) => !isSame(state.grade, DEF.grade) || state.smax > 0,
  },
  avy: {
    caption: 'Avalanche',
    value: ({ avy }, isChecked) => t(isChecked || avy === 'all' ? AVALANCHE[avy] : 'Not checked'),
    isSet: ({ avy }) => avy !== DEF.avy,
  },
  snow: {
    caption: 'Snow today',
    value: snow,
    isSet: ({ newSnow, carryMax }) => newSnow > 0 || carryMax !== null,
  },
  effort: {
    caption: 'Effort',
    value: effort,
    isSet: (state) => !isSame(state.effort, DEF.effort) || state.noFlat || state.noBoot,
  },
  more: {
    caption: 'More',
    value: (state) =>
      countMore(state) ? t('{n} set', { n: countMore(state) }) : t('Steepness, access…'),
    isSet: (state) => countMore(state) > 0,
  },
} as const satisfies Readonly<Record<string, Dial>>;

export type DialId = keyof typeof DIALS;

export const DIAL_IDS = Object.keys(DIALS) as readonly DialId[];
