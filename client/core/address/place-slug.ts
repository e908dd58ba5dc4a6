// Which address paths name a place. The service worker holds to the same rule.
import { normalizeSearchText } from '../search-text.ts';

/** First path segments that belong to the site itself, the server's folders among them. */
export const RESERVED: ReadonlySet<string> = new Set(
  `beta demo archive about tours tour coverage old tune admin api app help privacy terms data terrain
  places js vendor icons fixtures avalanche data-stations status tour_rank winter _preview _prev
  preview cdn-cgi index sw robots sitemap favicon`.split(/\s+/),
);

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
