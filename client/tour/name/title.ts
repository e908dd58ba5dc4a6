// A tour's title, made of what is known of its route. One that is too long sheds its least important words.
import type { DifficultyResult, TourKind } from './difficulty.ts';
import { cut, firstName, isStop, shortStop, stripTown } from './labels.ts';

export const TITLE_MAX = 72;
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

const KIND_WORD: Readonly<Record<TourKind, string>> = {
  tour: 'Ski tour',
  freeride: 'Freeride',
  piste: 'Piste day',
  walk: 'Walk',
  route: 'Route',
};

/** Those that people call by their first word. */
const SETTLED: ReadonlySet<string> = new Set(['bus', 'train', 'town', 'village']);

/**
 * Sheds at 1 "bus stop" and "station", at 2 the finish, at 3 and 4 long names, at 5 the objective. `isBrief`: the
 * ends by their first words, as in "from Gries".
 */
export function compose(parts: TitleParts, step: number, isBrief = false): string {
  const { kind, shape, start, finish, objective, near, at, areas, endsOnObjective, level } = parts;
  const isLoop = shape !== 'oneway';
  const suffix = level ? ` · ${level.word}` : '';
  const fitted = (name: string) => (step < 3 ? name : cut(name, NAME_MAX[step < 4 ? 0 : 1]!));
  const labelOf = (place: TourEnd | TourObjective | null): string => {
    if (!place) return '';
    const short = step ? shortStop(place.label) : place.label;
    return fitted(step >= 3 && isStop(place.kind) ? stripTown(short) : short);
  };

  if (kind === 'piste' && areas.length) {
    const [one, two] = areas.map(([, name]) => fitted(name));
    if (areas.length === 1) return `${isLoop ? 'Piste loop' : 'Piste day'} at ${one}${suffix}`;
    const across = areas.length === 2 ? `${one} and ${two}` : `${areas.length} ski areas`;
    return `Piste day across ${across}${suffix}`;
  }

  const endOf = (end: TourEnd | null) =>
    isBrief && end && SETTLED.has(end.kind) ? firstName(end.label) : labelOf(end);
  const from = endOf(start);
  const to = (!isLoop && step < 2) || endsOnObjective ? endOf(finish) : '';
  const goal = step < LAST_STEP || endsOnObjective ? labelOf(objective) : '';
  const word = kind === 'piste' && isLoop ? 'Piste loop' : KIND_WORD[kind];
  const head = shape === 'loop' && kind !== 'piste' ? `${word} loop` : word;
  const said: string[] = [];
  if (shape === 'back') {
    if (!from && !goal) return `${head}, there and back${suffix}`;
    if (from) said.push(`from ${from}`);
    said.push(goal ? `to ${goal} and back` : 'and back');
  } else {
    if (at) said.push(`at ${fitted(at)}`);
    else if (from) said.push(`from ${from}`);
    if (shape === 'loop') {
      if (goal && kind !== 'piste') said.push(`via ${goal}`);
    } else if (endsOnObjective) said.push(`to ${goal}`);
    else {
      if (to) said.push(`to ${to}`);
      if (goal && goal !== to) said.push(`via ${goal}`);
    }
  }
  if (!said.length && near) said.push(`near ${fitted(near.label)}`);
  return [head, ...said].join(' ') + suffix;
}

export function titleOf(parts: TitleParts): string {
  const titles = [
    () => compose(parts, 0),
    () => compose(parts, 1),
    () => compose(parts, 1, true),
    ...[2, 3, 4].map((step) => () => compose(parts, step)),
  ];
  for (const make of titles) {
    const title = make();
    if (title.length <= TITLE_MAX) return title;
  }
  return cut(compose(parts, LAST_STEP), TITLE_MAX);
}
