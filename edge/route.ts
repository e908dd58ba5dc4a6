// Decides from a request's path alone who answers it: the page, a stored file, or a redirect. Pure.
import { DATA_PREFIXES, PAGE_FOLDERS } from '../client/core/address/place-slug.ts';
import { isOneOf } from '../client/core/foreign-json.ts';

/** The folder with the snapshot of the build before this one. */
export const PREV = '_prev';

export type EdgeRouteDecision =
  | { kind: 'shell' | 'prev-shell' | 'pass' }
  | { kind: 'redirect'; to: string }
  | { kind: 'prev-file' | 'prev-folder' | 'folder'; path: string };

export function route(requested: string): EdgeRouteDecision {
  // Two slashes in front would make a redirect lead to another host.
  const path = requested.replace(/^\/{2,}/, '/');
  const segments = path.split('/').filter(Boolean);
  const head = (segments.at(0) ?? '').toLowerCase();
  const last = segments.at(-1) ?? '';
  const isTrailing = path.length > 1 && path.endsWith('/');

  if (path === '' || path === '/') return { kind: 'shell' };
  if (head === PREV) return routePrevious(segments.slice(1), isTrailing);
  if (isOneOf(DATA_PREFIXES, head)) return { kind: 'pass' };
  if (isOneOf(PAGE_FOLDERS, head) || /^beta\d+$/.test(head)) {
    if (segments.length === 1 && !isTrailing) return { kind: 'redirect', to: `${path}/` };
    if (last.includes('.')) return { kind: 'pass' };
    return isTrailing
      ? { kind: 'folder', path: `${path}index.html` }
      : { kind: 'redirect', to: `${path}/` };
  }
  // A mistyped file gets the origin's 404, never the page.
  if (last.includes('.')) return { kind: 'pass' };
  const isTour = segments.length === 2 && head === 'tour';
  if (segments.length > 1 && !isTour) return { kind: 'pass' };
  if (isTrailing) return { kind: 'redirect', to: path.replace(/\/+$/, '') || '/' };
  return { kind: 'shell' };
}

/** The previous build is routed like the live one, one folder deeper. */
function routePrevious(inside: string[], isTrailing: boolean): EdgeRouteDecision {
  if (inside.length === 0) {
    return isTrailing ? { kind: 'prev-shell' } : { kind: 'redirect', to: `/${PREV}/` };
  }
  const path = `/${inside.join('/')}${isTrailing ? '/' : ''}`;
  const decision = route(path);
  switch (decision.kind) {
    case 'redirect':
      return { kind: 'redirect', to: `/${PREV}${decision.to}` };
    case 'pass':
      return { kind: 'prev-file', path };
    case 'folder':
      return { kind: 'prev-folder', path: decision.path };
    default:
      return { kind: 'prev-shell' };
  }
}
