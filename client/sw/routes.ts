// Where the service worker answers a request from, decided by its address alone. Pure.
import { RESERVED } from '../core/address/place-slug.ts';
import { publishedAs } from '../core/published.ts';

/**
 * - `shell`: the page, under all its addresses.
 * - `app`: files that change in place; the network first.
 * - `code`: the build's own files, whose names change with their content.
 * - `static`, `field`: ground and forecasts, which never change under their address; fields within budgets.
 * - `corrected`: fields that are made anew for past days; the network first.
 * - `release`: the pointer to the terrain release in force, checked before it is trusted.
 */
export type Source = 'shell' | 'app' | 'code' | 'static' | 'field' | 'corrected' | 'release';

const LONGEST_SLUG = 120;

const PAGE_FILES: readonly (readonly [RegExp, Source])[] = [
  [/^js\/[^/]+-[\w-]{8}\.\w+$/, 'code'],
  [/^(js\/.+|icons\/.+|manifest\.webmanifest)$/, 'app'],
  [/^vendor\//, 'static'],
];

/** Of a path without the app's own folder in front. Null is left to the browser. */
export function classify(path: string, isNavigation: boolean): Source | null {
  if (path === '' || path === 'index.html') return 'shell';
  if (isNavigation) return isPage(path) ? 'shell' : null;
  return PAGE_FILES.find(([pattern]) => pattern.test(path))?.[1] ?? sourceOfPublished(path);
}

function sourceOfPublished(path: string): Source | null {
  const file = publishedAs(path);
  if (!file || file.notInBrowsers) return null;
  if (path === 'terrain/merc/manifest.json') return 'release';
  if (file.content === 'changes') return path.endsWith('.nq.gz') ? 'corrected' : 'app';
  // Which cells a forecast has. They stay where visitors have them.
  if (path.endsWith('/index.json')) return 'app';
  return /^terrain\/(?!merc\/)/.test(path) ? 'static' : 'field';
}

/** Whether the app answers a visit of this path: a place, or a shared tour. */
function isPage(path: string): boolean {
  if (/^tour\/[\w-]{1,160}$/.test(path)) return true;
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
