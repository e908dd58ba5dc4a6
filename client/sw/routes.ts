// Where the service worker answers a request from, decided by its address alone. Pure.
import { RESERVED } from '../core/address/place-slug.ts';

/**
 * - `shell`: the page, under all its addresses.
 * - `app`: files that change in place; the network first.
 * - `code`: the build's own files, whose names change with their content.
 * - `static`, `field`: ground and forecasts, which never change under their address; fields within a budget.
 * - `corrected`: fields that are made anew for past days; the network first.
 * - `release`: the pointer to the terrain release in force, checked before it is trusted.
 */
export type Source = 'shell' | 'app' | 'code' | 'static' | 'field' | 'corrected' | 'release';

const LONGEST_SLUG = 120;

/** The first that fits decides. Null is left to the browser. */
const BEFORE_PAGES: readonly (readonly [RegExp, Source | null])[] = [
  // Other builds lie under the same site.
  [/^(beta\d*|tours|_prev)\//, null],
  [/^terrain\/tirol-dem\//, null],
  [/^terrain\/merc\/manifest\.json$/, 'release'],
  [/^terrain\/merc\/v-[0-9a-f]{64}\/(coverage\.json|(\d|1[0-6])\/\d+\/\d+\.nq\.gz)$/, 'field'],
  // The deepest levels are too many to keep.
  [/^terrain\/merc\//, null],
  [/^(index\.html)?$/, 'shell'],
];

const FILES: readonly (readonly [RegExp, Source])[] = [
  [/^terrain\/.+\.json$/, 'app'],
  [/^(terrain|vendor)\//, 'static'],
  [/^(icons\/.+|manifest\.webmanifest)$/, 'app'],
  [/^(data|fixtures)\/(.+\/)?cells\/[^/]+\.nq\.gz$/, 'field'],
  [/^data-stations\/(.+\/)?cells\/[^/]+\.nq\.gz$/, 'corrected'],
  // A range's picture of a day; those of single squares are too many.
  [/^(data|fixtures)\/overview\/[^/]+\/[^/]+\/(?!.*\.l1\.)[^/]+\.webp$/, 'field'],
  [/^js\/[^/]+-[\w-]{8}\.\w+$/, 'code'],
  [/^(js|places|tour_rank_v3|tourfiles)\//, 'app'],
  [/^tour\/[\w-]{1,160}\.tour$/, 'app'],
  [/^data\/(current|accuracy|last_success|sky)\.json$/, 'app'],
  [/^fixtures\/current\.json$/, 'app'],
  [/^data-stations\/(ingest|current)\.json$/, 'app'],
  [/^(data|fixtures|data-stations)\/(.+\/)?index\.json$/, 'app'],
  [/^(data|fixtures)\/stations\/[^/]+\.json$/, 'app'],
];

const sourceOf = <Kind>(table: readonly (readonly [RegExp, Kind])[], path: string) =>
  table.find(([pattern]) => pattern.test(path))?.[1];

/** Of a path without the app's own folder in front. */
export function classify(path: string, isNavigation: boolean): Source | null {
  const early = sourceOf(BEFORE_PAGES, path);
  if (early !== undefined) return early;
  if (isNavigation) return isPage(path) ? 'shell' : null;
  return sourceOf(FILES, path) ?? null;
}

/** Whether the app answers a visit of this path: a place, or a shared tour. */
function isPage(path: string): boolean {
  if (/^tour\/[\w-]{1,160}$/.test(path)) return true;
  if (path.includes('/')) return false;
  let name: string;
  try {
    name = decodeURIComponent(path);
  } catch {
    return false;
  }
  if (/[./]/.test(name) || name.length > LONGEST_SLUG) return false;
  const [head] = name.toLowerCase().split('~');
  return !RESERVED.has(head) && !/^beta\d*$/.test(head);
}

/** Pictures of the season that is no longer drawn. */
export const isOfOtherSeason = (path: string, keep: 'winter' | 'summer'): boolean =>
  keep === 'winter' ? /\/terrain\/ortho(4|16)\//.test(path) : /\/terrain\/winter[^/]*\//.test(path);
