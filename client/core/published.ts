// The kinds of files that the site publishes beside the page: their addresses, whether their content changes, and who
// keeps copies of them.
import type { DATA_PREFIXES } from './address/place-slug.ts';

export interface PublishedFile {
  /** Whoever has a file that stays as it is under its address need not ask for it again. */
  readonly content: 'changes' | 'stays';
  /** Whether a tour that is kept for days without a network needs it: as it first came, or anew with each refresh. */
  readonly tour: 'once' | 'anew' | 'no';
  /** Why browsers keep none, though the phone app does. */
  readonly notInBrowsers?: string;
}

/**
 * Addresses are under the site's folder. A word in braces stands for any name, words with strokes between them for one
 * of these, and dots for a name in any folders.
 */
type Row = readonly [
  address: `${(typeof DATA_PREFIXES)[number] | 'coverage' | 'tour'}/${string}`,
  content: PublishedFile['content'],
  tour: PublishedFile['tour'],
  notInBrowsers?: string,
];

const TOO_MANY = 'too many for their stores';
/** See `getJSON`. */
const DATED = 'the page itself does, since it tells how old they are';

/** What `addressOf` knows by name. Here, too, the first that fits a file says what it is. */
const ASKED = {
  /** Signs and lines on the map: "index", or the key of a tile. */
  overlay: ['places/overlays/{kind}/{range}/{file}.json', 'changes', 'no'],
  tourNetwork: ['places/overlays/tourgraph/{network}/{...}.json', 'changes', 'no'],
  tourDetails: ['places/overlays/tourdetails/c2c/{bucket}.json', 'changes', 'no'],
  corrections: ['places/overlays/corrections.json', 'changes', 'anew'],
  borders: ['places/borders.json', 'changes', 'no'],
  innerBorders: ['places/borders_admin1.json', 'changes', 'no'],
  /** Names on the map from far out. */
  chosenNames: ['places/curated_labels.json', 'changes', 'anew'],
  rangeGroups: ['places/overview_ranges.json', 'changes', 'no'],
  alpinePlaces: ['places/tirol_places.json', 'changes', 'anew'],
  skiPlaces: ['places/ski_areas_{range}.json', 'changes', 'anew'],
  /** What a range's other lists leave out. */
  searchPlaces: ['places/regions/{range}/search.json', 'changes', 'anew'],
  placeTile: ['places/regions/{range}/{file}.json', 'changes', 'once'],
  skiAreas: ['places/skiareas/{range}.json', 'changes', 'anew'],
  skiPass: ['places/passes/{pass}.json', 'changes', 'no'],
  webcams: ['places/webcams_{range}.json', 'changes', 'no'],
  liveStatus: ['places/status_live_map/{resort}.json', 'changes', 'anew'],
  resortStatus: ['status/{...}.json', 'changes', 'anew', DATED],
  regionalSnow: ['data/region_snow/{day}.{kind}.json', 'changes', 'no'],
  sharedTours: ['tour/index.json', 'changes', 'no'],
  sharedTour: ['tour/{slug}.tour', 'changes', 'anew'],
  ranking: ['tour_rank_v3/{...}.json', 'changes', 'no'],
  olderRanking: ['tour_rank/{...}.json', 'changes', 'no'],
} as const satisfies Readonly<Record<string, Row>>;

/** The first that fits a file says what it is. */
export const PUBLISHED: readonly Row[] = [
  ['terrain/merc/manifest.json', 'changes', 'anew'],
  ['terrain/merc/{release}/coverage.json', 'stays', 'once'],
  ['terrain/merc/{release}/{17|18}/{x}/{y}.nq.gz', 'stays', 'once', TOO_MANY],
  ['terrain/merc/{release}/{z}/{x}/{y}.nq.gz', 'stays', 'once'],
  ['terrain/merc/{z}/{x}/{y}.nq.gz', 'stays', 'once', 'no release vouches for them'],
  ['terrain/tirol-dem/{...}', 'stays', 'no', TOO_MANY],
  ['terrain/{overview|globe}/index.json', 'changes', 'no'],
  ['terrain/{overview|globe}/{...}', 'stays', 'no'],
  ['terrain/{...}.json', 'changes', 'anew'],
  ['terrain/{...}', 'stays', 'once'],

  ['data/{current|accuracy}.json', 'changes', 'anew'],
  ['data/overview/{day}/{run}/{cell}.l1.webp', 'stays', 'no', TOO_MANY],
  ['data/overview/{...}', 'stays', 'no'],
  ['data/merc/{...}', 'stays', 'no', 'only developers see them'],
  // A newer run has a folder of its own.
  ['data/{...}/index.json', 'stays', 'once'],
  ['data/{...}.nq.gz', 'stays', 'once'],
  ['data/{...}.json', 'changes', 'no'],
  ['data-stations/{ingest|current}.json', 'changes', 'anew'],
  // Past days are corrected again. A tour that followed would fetch all its days with each refresh.
  ['data-stations/{...}/index.json', 'changes', 'once'],
  ['data-stations/{...}.nq.gz', 'changes', 'once'],

  // Where the regions lie: nobody is told how old that is.
  ['avalanche/regions_v1.json', 'changes', 'anew'],
  ['avalanche/{...}.json', 'changes', 'anew', DATED],
  ['coverage/v1/index.json', 'changes', 'anew', DATED],
  ['coverage/v1/{build}/{cell}.bin', 'stays', 'once'],

  // Tiles are many and seldom change: refreshes leave them, and the map looks for newer ones as it reads them.
  ['places/overlays/{pistes|huts}/{range}/index.json', 'changes', 'anew'],
  ['places/regions/{range}/index.json', 'changes', 'anew'],
  ['places/overlays/tours/{range}/{index|search|finder}.json', 'changes', 'anew'],
  ['places/overlays/{pistes|huts|tours|roads}/{range}/{tile}.json', 'changes', 'once'],
  ['places/overlays/tourgraph/{network}/{index|rules|search|finder}.json', 'changes', 'anew'],
  // A tour's page names its connections by number, and may be newer than the tiles on a phone. So whoever publishes the
  // network must never give a connection's number to another one, or tours are drawn along other ways than their own.
  ['places/overlays/tourgraph/{network}/{conn|unsorted}/{...}.json', 'changes', 'once'],
  // Few, and a danger that has become known since must not be missing on the way.
  ['places/overlays/tourgraph/{network}/hazards/{...}.json', 'changes', 'anew'],

  ...Object.values(ASKED),
  ['places/{...}.json', 'changes', 'no'],
];

function fill(name: keyof typeof ASKED, words: readonly string[]): string {
  let at = 0;
  return ASKED[name][0].replace(/\{.+?\}/g, (brace) => words[at++] ?? brace);
}

/** For the braces of an address, in their order. */
type Words<Address> = Address extends `${string}{${string}}${infer Rest}`
  ? [word: string, ...Words<Rest>]
  : [];

export const addressOf = <Name extends keyof typeof ASKED>(
  name: Name,
  ...words: Words<(typeof ASKED)[Name][0]>
): string => fill(name, words);

/** Where such files lie, as far as the words lead. */
export const publishedFolder = (name: keyof typeof ASKED, ...words: readonly string[]): string =>
  fill(name, words).replace(/\/[^/]*\{.*/, '');

function patternOf(address: string): RegExp {
  const pattern = address.replace(/\{(.+?)\}|\./g, (found, name) => {
    if (found === '.') return '\\.';
    if (name === '...') return '.+';
    return name.includes('|') ? `(?:${name})` : '[^/]+';
  });
  return new RegExp(`^${pattern}$`);
}

/** Made when they are first wanted: the first picture asks for addresses alone. */
let files: readonly (PublishedFile & { readonly pattern: RegExp })[] | null = null;

/** Of a path without the site's own folder in front. */
export function publishedAs(path: string): PublishedFile | undefined {
  // A past season, for when there is no forecast.
  const own = path.replace(/^fixtures\//, 'data/');
  files ??= PUBLISHED.map(([address, content, tour, notInBrowsers]) => ({
    pattern: patternOf(address),
    content,
    tour,
    notInBrowsers,
  }));
  return files.find(({ pattern }) => pattern.test(own));
}

/** Folders of a forecast's run (YYYYMMDDHH) and of a terrain release. */
const VERSION_FOLDERS = /\/(?:\d{10}|v-[0-9a-f]{8,})(?=\/)/;

/** Not the lists: the corrected one names far fewer cells. */
const CORRECTED_CELLS = /\/data-stations(?=\/.*\/cells\/)/;

/** Whether a cell's snow has the stations' corrections. */
export const isCorrected = (address: string): boolean => CORRECTED_CELLS.test(address);

/**
 * What a file's address has in common with those that may stand in for it: of other runs and releases, and of snow
 * with or without the stations' corrections. Null for a file without any.
 */
export const versionless = (address: string): string | null =>
  VERSION_FOLDERS.test(address)
    ? address.replace(VERSION_FOLDERS, '/*').replace(CORRECTED_CELLS, '/data')
    : null;

/** Compares as text: a later run is greater. */
export const versionOf = (address: string): string => VERSION_FOLDERS.exec(address)?.[0] ?? '';
