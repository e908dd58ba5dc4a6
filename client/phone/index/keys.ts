// Under which name a copy lies on the phone.
import { hash64 } from '../../core/fnv.ts';
import { isRecord } from '../../core/foreign-json.ts';
import { LIVE_ORIGIN } from '../../core/site.ts';
import { isHomeUrl } from './cache-rules.ts';

/** The same file from the site, from its beta and from the phone's own copy of the page has one key. */
export function keyOf(url: string, base = LIVE_ORIGIN, pageOrigin: string | null = null): string {
  if (!URL.canParse(url, base)) return url;
  const address = new URL(url, base);
  return isHomeUrl(address, pageOrigin) ? `~${address.pathname}${address.search}` : address.href;
}

/** Where to look for a request's copy, the best first: its own, then the same file without its query. */
export function lookupKeys(url: string, base?: string, pageOrigin?: string | null): string[] {
  const key = keyOf(url, base, pageOrigin);
  const query = key.indexOf('?');
  return query > 0 ? [key, key.slice(0, query)] : [key];
}

/** A path from the offline folder. Two digits spread the files, so that no folder holds too many. */
export function blobPath(key: string): string {
  const name = hash64(key);
  return `b/${name.slice(0, 2)}/${name}`;
}

/** Stays the same while a tour is edited; one without an id is known by its title and where it starts. */
export function tourId(document: unknown, fallbackName = ''): string {
  const { velmora, features } = isRecord(document) ? document : {};
  const header = isRecord(velmora) ? velmora : {};
  const id = String(header.id ?? '');
  if (/^[\w.-]{1,80}$/.test(id)) return id;
  const start = (Array.isArray(features) ? features : [])
    .map((feature) => feature?.geometry?.coordinates)
    .find(Array.isArray)?.[0];
  return `t${hash64(`${header.title || fallbackName}|${JSON.stringify(start ?? '')}`)}`;
}
