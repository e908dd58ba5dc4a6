// The kinds of files that the site publishes beside the page. Whoever keeps copies of them goes by this list.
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

/** The first that fits a file says what it is. */
const PUBLISHED: readonly Row[] = [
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

  ['avalanche/{...}.json', 'changes', 'anew', DATED],
  ['status/{...}.json', 'changes', 'anew', DATED],
  ['coverage/v1/index.json', 'changes', 'anew', DATED],
  ['coverage/v1/{build}/{cell}.bin', 'stays', 'once'],

  // Tiles are many and seldom change: refreshes leave them, and the map looks for newer ones as it reads them.
  ['places/overlays/{pistes|huts}/{range}/index.json', 'changes', 'anew'],
  ['places/overlays/tours/{range}/{index|search|finder}.json', 'changes', 'anew'],
  ['places/overlays/{pistes|huts|tours|roads}/{range}/{tile}.json', 'changes', 'once'],
  ['places/overlays/tourgraph/{network}/{index|rules|search|finder}.json', 'changes', 'anew'],
  ['places/overlays/tourgraph/{network}/{conn|unsorted|hazards}/{...}.json', 'changes', 'once'],
  ['places/overlays/corrections.json', 'changes', 'anew'],
  ['places/{tirol_places|curated_labels}.json', 'changes', 'anew'],
  ['places/{ski_areas_|skiareas/}{range}.json', 'changes', 'anew'],
  ['places/regions/{range}/search.json', 'changes', 'anew'],
  ['places/status_live_map/{resort}.json', 'changes', 'anew'],
  ['places/{...}.json', 'changes', 'no'],

  ['tour/{slug}.tour', 'changes', 'anew'],
  ['tour/index.json', 'changes', 'no'],
  ['tour_rank/{...}.json', 'changes', 'no'],
  ['tour_rank_v3/{...}.json', 'changes', 'no'],
];

function patternOf(address: string): RegExp {
  const pattern = address.replace(/\{(.+?)\}|\./g, (found, name) => {
    if (found === '.') return '\\.';
    if (name === '...') return '.+';
    return name.includes('|') ? `(?:${name})` : '[^/]+';
  });
  return new RegExp(`^${pattern}$`);
}

const FILES = PUBLISHED.map(([address, content, tour, notInBrowsers]) => ({
  pattern: patternOf(address),
  ...{ content, tour, notInBrowsers },
}));

/** Of a path without the site's own folder in front. */
export function publishedAs(path: string): PublishedFile | undefined {
  // A past season, for when there is no forecast.
  const own = path.replace(/^fixtures\//, 'data/');
  return FILES.find(({ pattern }) => pattern.test(own));
}
