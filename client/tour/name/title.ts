// A tour's title, made of what is known of its route. One that is too long sheds its least important words.
import { t } from '../../core/language/i18n.ts';
import type { DifficultyResult, TourKind } from './difficulty.ts';
import { cut, firstName, isStop, shortStop, stripTown } from './labels.ts';

const TITLE_MAX = 72;
const LAST_STEP = 5;
/** Characters of a name from the third and the fourth step on. */
const NAME_MAX = [24, 16];

export type TourShape = 'oneway' | 'back' | 'loop';

export interface TourEnd {
  readonly label: string;
  readonly kind: string;
  /** 1: a point of the route itself; 2: a place close by; 3: the lift or piste at that end. */
  readonly level: 1 | 2 | 3;
}

export interface TourObjective {
  readonly label: string;
  readonly kind: string;
  /** A point of the route, or a place at its highest point. */
  readonly via: 'node' | 'place';
}

export interface NearPlace {
  readonly label: string;
  readonly kind: string;
  /** Metres away. */
  readonly d: number;
}

export interface TitleParts {
  readonly kind: TourKind;
  readonly shape: TourShape;
  readonly start: TourEnd | null;
  readonly finish: TourEnd | null;
  readonly objective: TourObjective | null;
  readonly near: NearPlace | null;
  /** The only ski area, and the one that stands for the ends; empty for none. */
  readonly area: string;
  readonly at: string;
  readonly areas: readonly (readonly [id: string, name: string])[];
  /** One way, and up there it ends. */
  readonly endsOnObjective: boolean;
  readonly level: DifficultyResult | null;
}

/** By kind; the second for a way that ends where it began. */
const HEADS: Readonly<Record<TourKind, () => readonly [oneWay: string, loop: string]>> = {
  tour: () => [t('Ski tour'), t('Ski tour loop')],
  freeride: () => [t('Freeride'), t('Freeride loop')],
  piste: () => [t('Piste day'), t('Piste loop')],
  walk: () => [t('Walk'), t('Walk loop')],
  route: () => [t('Route'), t('Route loop')],
};

/** Those that people call by their first word. */
const SETTLED: ReadonlySet<string> = new Set(['bus', 'train', 'town', 'village']);

/**
 * Sheds at 1 "bus stop" and "station", at 2 the finish, at 3 and 4 long names, at 5 the objective. `isBrief`: the
 * ends by their first words, as in "from Gries".
 */
function compose(parts: TitleParts, step: number, isBrief = false): string {
  const { kind, shape, start, finish, objective, near, at, areas, endsOnObjective, level } = parts;
  const isLoop = shape !== 'oneway';
  const suffix = level ? ` · ${t(level.word)}` : '';
  const [way, round] = HEADS[kind]();
  const fitted = (name: string) => (step < 3 ? name : cut(name, NAME_MAX[step < 4 ? 0 : 1]!));
  const labelOf = (place: TourEnd | TourObjective | null): string => {
    if (!place) return '';
    const short = step ? shortStop(place.label) : place.label;
    return fitted(step >= 3 && isStop(place.kind) ? stripTown(short) : short);
  };

  if (kind === 'piste' && areas.length) {
    const [one, two] = areas.map(([, name]) => fitted(name));
    if (areas.length === 1) {
      return `${isLoop ? round : way} ${t('at {place}', { place: one })}${suffix}`;
    }
    const across =
      areas.length === 2
        ? t('across {one} and {two}', { one, two })
        : t('across {count} ski areas', { count: areas.length });
    return `${way} ${across}${suffix}`;
  }

  const endOf = (end: TourEnd | null) =>
    isBrief && end && SETTLED.has(end.kind) ? firstName(shortStop(end.label)) : labelOf(end);
  const from = endOf(start);
  const to = (!isLoop && step < 2) || endsOnObjective ? endOf(finish) : '';
  const goal = step < LAST_STEP || endsOnObjective ? labelOf(objective) : '';
  const head = shape === 'loop' || (kind === 'piste' && isLoop) ? round : way;
  const said: string[] = [];
  if (shape === 'back') {
    if (!from && !goal) return `${head}, ${t('there and back')}${suffix}`;
    if (from) said.push(t('from {place}', { place: from }));
    said.push(goal ? t('to {place} and back', { place: goal }) : t('and back'));
  } else {
    if (at) said.push(t('at {place}', { place: fitted(at) }));
    else if (from) said.push(t('from {place}', { place: from }));
    if (shape === 'loop') {
      if (goal && kind !== 'piste') said.push(t('via {place}', { place: goal }));
    } else if (endsOnObjective) said.push(t('to {place}', { place: goal }));
    else {
      if (to) said.push(t('to {place}', { place: to }));
      if (goal && goal !== to) said.push(t('via {place}', { place: goal }));
    }
  }
  if (!said.length && near) said.push(t('near {place}', { place: fitted(near.label) }));
  return [head, ...said].join(' ') + suffix;
}

export function titleOf(parts: TitleParts): string {
  const titles = [
    () => compose(parts, 0),
    () => compose(parts, 1),
    () => compose(parts, 1, true),
    () => compose(parts, 2),
    () => compose(parts, 3),
    // Where a tour leads to says more than where it starts.
    ...(parts.objective ? [() => compose({ ...parts, start: null }, 2)] : []),
    () => compose(parts, 4),
  ];
  for (const make of titles) {
    const title = make();
    if (title.length <= TITLE_MAX) return title;
  }
  return cut(compose(parts, LAST_STEP), TITLE_MAX);
}
