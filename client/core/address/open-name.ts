// What is open over the map, as its address names it: one thing at most. The path names places and shared tours, a key
// of the query all else. Pure.
import { tourSlugFromPath } from './place-slug.ts';

/** Places are named by `slugFromPath`. */
export interface OpenName {
  /** A page of the tours' network, a mapped tour, or one that somebody has shared. */
  readonly kind: 'page' | 'tour' | 'shared';
  readonly id: string;
}

const KEYS = ['page', 'tour'] as const;
/** A region's folder and what it holds there: `tour=1` opens the tour editor. */
const ID = /^[\w-]+\/./s;

export function nameInQuery(query: Pick<URLSearchParams, 'get'>): OpenName | null {
  for (const kind of KEYS) {
    const id = query.get(kind) ?? '';
    if (ID.test(id)) return { kind, id };
  }
  return null;
}

/** The query counts more: older addresses name what was open there, and in the path the place that was open before. */
export function nameIn(
  pathname: string,
  query: Pick<URLSearchParams, 'get'>,
  base = '/',
): OpenName | null {
  const slug = tourSlugFromPath(pathname, base);
  return nameInQuery(query) ?? (slug === null ? null : { kind: 'shared', id: slug });
}

/** In place of what the query names. The path has to name it where the query can't. */
export function putName(query: URLSearchParams, name: OpenName | null): void {
  if (nameInQuery(query)) for (const key of KEYS) query.delete(key);
  if (name && name.kind !== 'shared') query.set(name.kind, name.id);
}

export const isSameName = (a: OpenName | null, b: OpenName | null): boolean =>
  a?.kind === b?.kind && a?.id === b?.id;
