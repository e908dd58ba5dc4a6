// Whether an address leads to a view of its own, which nobody is taken away from unasked. `query` holds the view of
// the hash too, and `place` when the path names one.
import { CAMERA_KEYS } from './viewhash.ts';

type Query = Pick<URLSearchParams, 'get' | 'has'>;

const VIEW_KEYS = [...CAMERA_KEYS, 'place', 'tour'];
/** Only its own file tells where a ski area lies, or a place that has a page. */
const DISTANT_KEYS = ['area', 'page'];

const isTourLink = (path: string) => /\/tours?\//.test(path);
const hasAny = (query: Query, keys: readonly string[]) => keys.some((key) => query.has(key));

export const namesView = (query: Query, path: string): boolean =>
  isTourLink(path) || hasAny(query, VIEW_KEYS) || hasAny(query, DISTANT_KEYS);

/** Whether the page opens over the whole range: for want of a view, or until the named one is found. */
export function wantsOverview(
  query: Query,
  path: string,
  { phone = false }: { phone?: boolean } = {},
): boolean {
  const asked = query.get('overview');
  if (asked === '0') return false;
  if (asked === '1') return true;
  return !phone && !isTourLink(path) && !hasAny(query, VIEW_KEYS);
}
