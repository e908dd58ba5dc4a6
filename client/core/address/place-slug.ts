// Which address paths name a place. The service worker holds to the same rule.
import { normalizeSearchText } from '../search-text.ts';

/** First path segments under which only files lie: all that `published.ts` lists, and the server's own. */
export const DATA_PREFIXES = [
  'data',
  'data-stations',
  'terrain',
  'places',
  'avalanche',
  'status',
  'tour_rank',
  'tour_rank_v3',
  'winter',
  'fixtures',
  'js',
  'vendor',
  'icons',
  'api',
  'cdn-cgi',
] as const;

/** First segments of folders that have an `index.html` of their own. */
export const PAGE_FOLDERS = ['beta', 'coverage', 'old', 'tune', '_preview', 'tours'] as const;

/** First segments that belong to the site itself. */
export const RESERVED: ReadonlySet<string> = new Set([
  ...DATA_PREFIXES,
  ...PAGE_FOLDERS,
  ...`demo archive about tour admin app help privacy terms _prev preview index sw robots sitemap
  favicon`.split(/\s+/),
]);

const LONGEST = 120;

export const slugText = (name: unknown) => normalizeSearchText(name).replaceAll(' ', '-');

export function decodeText(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** What follows the app's own path, without slashes at either end. */
const under = (pathname: string, base: string) =>
  pathname.startsWith(base) ? pathname.slice(base.length).replace(/^\/+|\/+$/g, '') : '';

/** The one segment under `base` that names a place, or null. */
export function slugFromPath(pathname: string, base = '/'): string | null {
  const rest = under(pathname, base);
  if (rest === '' || rest === 'index.html' || rest.includes('/')) return null;
  const slug = decodeText(rest);
  if (/[/.]/.test(slug) || slug.length > LONGEST) return null;
  const [head] = slug.split('~');
  return RESERVED.has(slugText(head)) || RESERVED.has(head.toLowerCase()) ? null : slug;
}

/** The name of the shared tour that a path leads to, or null. */
export function tourSlugFromPath(pathname: string, base = '/'): string | null {
  const [, segment] = /^tour\/([^/]+)$/.exec(under(pathname, base)) ?? [];
  const slug = decodeText(segment ?? '').replace(/\.tour$/i, '');
  return /^[\w-]{1,200}$/.test(slug) ? slug : null;
}
