// Reads the published tables of tours, newer and older ones, into the one shape that the finder lists. Pure.
import { normalizeSearchText } from '../../core/search-text.ts';
import type { FinderTour, TourId } from './finder-tour.ts';
import { rangeLetter } from './range-letter.ts';
import { tourTitle } from './texts.ts';
import { FLAG } from './tour-kinds.ts';

/** A row for each tour, its values in the order of `fields`. */
export interface FinderTable {
  readonly fields: readonly string[];
  readonly items: readonly (readonly unknown[])[];
  readonly region?: string;
}

/** An older table's tour: its columns, with what makes it findable. */
export interface LegacyTour {
  readonly r: 'a' | 'p';
  readonly region: string;
  readonly key: string;
  readonly title: string;
  readonly terms: string;
  readonly n: string;
  readonly id: TourId;
  readonly name: string;
  readonly from: string | null;
  readonly to: string | null;
  readonly g: TourId;
  readonly v: TourId;
  readonly lon: number;
  readonly lat: number;
  readonly asc: number | null;
  readonly len: number | null;
  readonly flags?: number | null;
}

type Columns = Record<string, unknown>;

const DEFAULT_REGION = 'alps';

/** Columns in which an empty text says that nobody knows. */
const EMPTY_IS_UNKNOWN: readonly string[] = ['via', 'fun_asp', 'climb_cls', 'season12'];

const termsOf = (...names: readonly unknown[]) => normalizeSearchText(names.join(' '));

/** What a tour has beside its columns. */
const OWN = [
  'r',
  'region',
  'graph',
  'tid',
  'id',
  'key',
  'via',
  'title',
  'terms',
  'g',
  'v',
  'n',
  'from',
  'to',
];

/**
 * Every tour starts as a copy of one record that has all members: tours that grew column by column would take six
 * times the room, and the filters far longer.
 */
function readRows(
  { fields, items }: FinderTable,
  isUnknown: (value: unknown, name: string) => boolean,
) {
  const blank: Columns = Object.fromEntries([...OWN, ...fields].map((name) => [name, null]));
  return items.map((row) => {
    const tour = { ...blank };
    fields.forEach((name, at) => {
      if (!isUnknown(row[at], name)) tour[name] = row[at];
    });
    return tour;
  });
}

export function parseTable(
  table: FinderTable,
  region = table.region ?? DEFAULT_REGION,
): FinderTour[] {
  const r = rangeLetter(region);
  const isUnknown = (value: unknown, name: string) =>
    value === undefined || (value === '' && EMPTY_IS_UNKNOWN.includes(name));
  return readRows(table, isUnknown).map((tour) => {
    const { name, sname, start_n, area_n, dest_n, hut_n } = tour as Readonly<
      Record<string, string | null>
    >;
    return Object.assign(tour, {
      r,
      region,
      graph: true,
      tid: tour.id,
      id: Number.isFinite(tour.old) ? tour.old : tour.id,
      key: `${r}${tour.id}`,
      via: tour.via ?? [],
      title: tourTitle({ name, from: area_n, to: dest_n }),
      terms: termsOf(name, sname, start_n, area_n, dest_n, hut_n),
      g: tour.area || 0,
      v: tour.dest || 0,
      from: area_n,
      to: dest_n,
    }) as unknown as FinderTour;
  });
}

export function parseIndex(table: FinderTable): LegacyTour[] {
  const { region = DEFAULT_REGION } = table;
  const r = rangeLetter(region);
  return readRows(table, (value) => value === undefined).map((tour) => {
    const { name, from, to } = tour as Readonly<Record<string, string | null>>;
    return Object.assign(tour, {
      r,
      region,
      key: `${r}${tour.id}`,
      n: name,
      g: `${r}${tour.g}`,
      v: `${r}${tour.v}`,
      title: tourTitle({ name, from, to }),
      terms: termsOf(name, from, to),
    }) as unknown as LegacyTour;
  });
}

/** What the older table doesn't say stays unknown, so that no filter hides a tour for it. */
const UNKNOWN = {
  graph: false,
  sname: '',
  hut: 0,
  hut_n: '',
  via: [],
  main: '',
  nsrc: null,
  fun_asp: null,
  fun_m: null,
  fun_lo: null,
  fun_hi: null,
  effort_h: null,
  slog_km: null,
  boot_m: null,
};

export function adaptLegacy(tours: readonly LegacyTour[]): FinderTour[] {
  const own = (tour: LegacyTour) => {
    const has = (bit: number) => ((tour.flags ?? 0) & bit) > 0;
    return {
      tid: tour.key,
      area: tour.g,
      area_n: tour.from,
      dest: tour.v,
      dest_n: tour.to,
      shape: has(FLAG.traverse) ? 'multi_day' : null,
      ntext: has(FLAG.text) ? 1 : null,
      nphoto: has(FLAG.photos) ? 1 : null,
    };
  };
  const [first] = tours;
  // As in `readRows`, all start as a copy of one record.
  const whole = first && { ...first, ...UNKNOWN, ...own(first) };
  return tours.map((tour) => Object.assign({ ...whole }, tour, UNKNOWN, own(tour)));
}
