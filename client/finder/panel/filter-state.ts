// What the reader has chosen in the finder, and how it is kept for the next visit.
import { isNumber, isOneOf, isRecord } from '../../core/foreign-json.ts';
import type { TextStore } from '../../core/runtime.ts';
import type {
  AspectStates,
  ContentNeed,
  FinderFilter,
  ShapeChoice,
} from '../core/finder-filter.ts';
import { GROUPS, type GroupMode } from '../core/groups.ts';
import { GRAPH_SORTS, type SortMode } from '../core/order.ts';
import type { FinderScope } from './finder-parts.ts';

/**
 * Low end first. `isSame` compares by position, so a pair built the other way round would count as
 * different.
 */
export type Pair = readonly [lo: number, hi: number];

export interface FinderFilterState {
  scope: FinderScope;
  /** Kilometres around the reader. */
  radius: number;
  sort: SortMode;
  group: GroupMode;
  /** Metres of climb. */
  vert: Pair;
  /** Metres; null for any height. */
  band: Pair | null;
  bandMin: number;
  rose: AspectStates;
  roseMin: number;
  grade: Pair;
  /** Hours. */
  effort: Pair;
  noFlat: boolean;
  noBoot: boolean;
  /** Degrees at most; 0 for any. */
  smax: number;
  avy: NonNullable<FinderFilter['avy']>;
  /** Centimetres at least; 0 for any. */
  newSnow: number;
  /** Metres at most; null for any. */
  carryMax: number | null;
  shape: readonly ShapeChoice[];
  access: NonNullable<FinderFilter['access']>;
  content: readonly ContentNeed[];
  classic: NonNullable<FinderFilter['classic']>;
}

/**
 * `readFilters` and `writeFilters` must agree on this key. Under a changed key, earlier choices
 * are no longer found and the defaults return.
 */
const STORE_KEY = 'velmora.tourgraph.finder.v1';
export const RADII = [10, 25, 50, 100, 200] as const;

/**
 * Start state, fallback for each field and, through `FIELDS`, the list of what is stored. Copies
 * made by spreading are shallow, so its arrays are shared with the live state: replace them there,
 * don't change them in place.
 */
export const DEF: Readonly<FinderFilterState> = {
  scope: 'near',
  radius: 25,
  sort: 'best',
  group: 'objective',
  vert: [0, 2400],
  band: null,
  bandMin: 0.5,
  rose: [0, 0, 0, 0, 0, 0, 0, 0],
  roseMin: 0.3,
  grade: [1, 4],
  effort: [0, 12],
  noFlat: false,
  noBoot: false,
  smax: 0,
  avy: 'pass',
  newSnow: 0,
  carryMax: null,
  shape: [],
  access: '',
  content: [],
  classic: '',
};

/** The value to take, or undefined to keep the usual one. */
type Reader<Value> = (stored: unknown) => Value | undefined;

const oneOf =
  <Value>(values: readonly Value[]): Reader<Value> =>
  (stored) =>
    isOneOf(values, stored) ? stored : undefined;

const number: Reader<number> = (stored) => (isNumber(stored) ? stored : undefined);
const flag: Reader<boolean> = (stored) => (typeof stored === 'boolean' ? stored : undefined);

/**
 * Sorts the two ends, so a stored [1800, 600] comes back as [600, 1800]. The ends are not held
 * against the limits of a slider.
 */
const pair: Reader<Pair> = (stored) => {
  if (!Array.isArray(stored) || stored.length !== 2 || !stored.every(isNumber)) return undefined;
  return [Math.min(...stored), Math.max(...stored)];
};

/**
 * Null is a real choice here, while undefined means that the stored value is dropped and the
 * default stays.
 */
const orNull =
  <Value>(read: Reader<Value>): Reader<Value | null> =>
  (stored) =>
    stored === null ? null : read(stored);

/**
 * Filters the known words, not the stored ones: the result has their order and no duplicates, and
 * strangers drop out. ['loop', 7, 'spiral'] gives ['loop'].
 */
const listOf =
  <Word extends string>(words: readonly Word[]): Reader<readonly Word[]> =>
  (stored) =>
    Array.isArray(stored) ? words.filter((word) => stored.includes(word)) : undefined;

/**
 * The mapped type asks for a reader for each field, so a new field does not compile until it has
 * one here. `scope` leaves out 'all': when stored, it comes back as 'near'.
 */
const READ: { readonly [Name in keyof FinderFilterState]: Reader<FinderFilterState[Name]> } = {
  scope: oneOf(['near', 'screen', 'place']),
  radius: oneOf(RADII),
  sort: oneOf(Object.keys(GRAPH_SORTS) as SortMode[]),
  group: oneOf(Object.keys(GROUPS) as GroupMode[]),
  vert: pair,
  band: orNull(pair),
  bandMin: number,
  // Taken whole or not at all: seven entries, or one state other than 0, 1 or 2, bring back the
  // default rose.
  rose: (stored) =>
    Array.isArray(stored) &&
    stored.length === 8 &&
    stored.every((state) => isOneOf([0, 1, 2], state))
      ? (stored as unknown as AspectStates)
      : undefined,
  roseMin: number,
  grade: pair,
  effort: pair,
  noFlat: flag,
  noBoot: flag,
  smax: number,
  avy: oneOf(['pass', 'warn', 'all']),
  newSnow: (stored) => (isNumber(stored) && stored >= 0 ? stored : undefined),
  carryMax: orNull(number),
  shape: listOf(['out_back', 'traverse', 'loop']),
  access: oneOf(['', 'lift', 'nolift']),
  content: listOf(['text', 'photos', 'reports', 'recent']),
  classic: oneOf(['', 'classic', 'quiet']),
};

const FIELDS = Object.keys(DEF) as readonly (keyof FinderFilterState)[];

export function parseFilters(text: string | null): FinderFilterState {
  let stored: unknown = null;
  try {
    stored = JSON.parse(text ?? 'null');
  } catch {
    // Somebody else's text, or half of ours.
  }
  if (!isRecord(stored)) return { ...DEF };
  // A refused value must be left out altogether. As a key holding undefined it would overwrite the
  // default in the spread below.
  const known = FIELDS.flatMap((name) => {
    const value = READ[name](stored[name]);
    return value === undefined ? [] : [[name, value]];
  });
  return { ...DEF, ...Object.fromEntries(known) };
}

export const readFilters = (store: TextStore): FinderFilterState =>
  parseFilters(store.read(STORE_KEY));

/** Without what is chosen beside the filters. */
export function writeFilters(store: TextStore, state: FinderFilterState): void {
  const kept = Object.fromEntries(FIELDS.map((name) => [name, state[name]]));
  store.write(STORE_KEY, JSON.stringify(kept));
}

/**
 * Compares the numbers, since a pair read from the store is a new array and `===` would fail even
 * for equal ends.
 */
export const isSame = (a: Pair, b: Pair): boolean => a[0] === b[0] && a[1] === b[1];
