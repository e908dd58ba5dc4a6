// The address bar: the path names a place, the hash carries the view, the query carries switches.
// Units that still think of the view as a long query are served one, and what they write lands in
// the hash. A changed view replaces the current history entry; only places add one.
import { isSameName, nameIn, nameInQuery, type OpenName, putName } from './open-name.ts';
import { slugFromPath } from './place-slug.ts';
import {
  type Anchor,
  CAMERA_KEYS,
  decodeHash,
  encodeParams,
  isLegacyView,
  normalizeParams,
  splitQuery,
} from './viewhash.ts';

export type CameraKey = (typeof CAMERA_KEYS)[number];
export type CameraValues = { readonly [K in CameraKey]?: number };

export interface UrlState {
  /** The place that the path names. */
  slug: string | null;
  /** Where that place lies. */
  get anchor(): Anchor | null;
  set anchor(place: { lat: number | string; lon: number | string } | null);
  get(key: string): string | null;
  /** Reaches the address with the next write. */
  set(key: string, value: string | number | null): void;
  cameraOf(hash: string): CameraValues;
  /** Keys that the record lacks are removed, all five with null; then the address is written. */
  setCamera(camera: CameraValues | null): void;
  hasCamera(): boolean;
}

export interface AddressState {
  readonly urlState: UrlState;
  /** The page was opened by a link that leaves the older overlay defaults unsaid. */
  readonly legacyLink: boolean;
  /** Somebody followed a link or typed the address: a reload finds the state that the page has given its entry. */
  readonly isSent: boolean;
  canonPath(path: string): string;
  flush(): void;
  /** Writes nothing until the answer is called: each new address costs the browser's time. */
  holdAddress(): () => void;
  viewQuery(): URLSearchParams;
  stateUrl(): URL;
  commitUrl(address: URL | string): void;
  /** From the site's root: the phone app's own copy of the page lies where nobody else finds it. */
  compactHref(address: URL | string): string;
  openName(): OpenName | null;
  /** In place of whatever else the address names. With null, a place that the path names stays. */
  nameOpen(name: OpenName | null): void;
  /** The path alone names what is open from now on. An entry that is replaced keeps its state, unless there is another. */
  pushPath(
    path: string,
    state?: unknown,
    options?: { replace?: boolean; keepCamera?: boolean },
  ): void;
  pathFor(slug: string | null | undefined): string;
  setNoindex(on: boolean): void;
}

/** `base` is the app's own path, ending in a slash. Made once for a page: it wraps its history. */
export function createAddressState(page: Window, base: string): AddressState {
  const { location, history, document } = page;
  const replaceEntry = history.replaceState.bind(history);
  const pushEntry = history.pushState.bind(history);
  const isSent = history.state === null;
  /** Each link opens a visit of its own, which a reload goes on with. */
  const visit: number = history.state?.visit ?? page.performance.timeOrigin;
  const inVisit = (state: unknown): object => Object.assign({}, state, { visit });

  const opensElse = nameInQuery(new URLSearchParams(location.search)) !== null;
  let slug = opensElse ? null : slugFromPath(location.pathname, base);
  let anchor: Anchor | null = null;
  if (slug !== null && canonPath(location.pathname) !== location.pathname) {
    const { pathname, search, hash } = location;
    writeEntry(replaceEntry, history.state, canonPath(pathname) + search + hash);
  }
  const [opened] = splitQuery(new URLSearchParams(location.search));
  const legacyLink = isLegacyView(location.hash, opened.size > 0);
  let view = normalizeParams(opened);
  merge(decodeHash(location.hash));

  function merge(params: URLSearchParams): void {
    for (const [key, value] of params) view.set(key, value);
  }

  function canonPath(path: string): string {
    const short = path.replace(/^\/{2,}/, '/').replace(/\/+$/, '');
    return `${short}/` === base ? base : short || '/';
  }

  let isHeld = false;
  /** The query that waits to be written, without the view's keys. */
  let heldRest: URLSearchParams | null = null;

  const restQuery = () => heldRest ?? splitQuery(new URLSearchParams(location.search))[1];

  function addressOf(path: string, rest: URLSearchParams, params: URLSearchParams): string {
    const written = canonPath(nameInQuery(rest) ? base : path);
    const isPlace = slugFromPath(written, base) !== null;
    const hash = encodeParams(params, { anchor: isPlace ? anchor : null });
    return written + (rest.size ? `?${rest}` : '') + (hash && `#${hash}`);
  }

  function writeEntry(write: History['pushState'], state: unknown, address: string): void {
    try {
      write(inVisit(state), '', address);
    } catch {
      // A sandboxed frame refuses: the address lags, the map goes on.
    }
  }

  function flush(rest = restQuery()): void {
    heldRest = isHeld ? rest : null;
    if (isHeld) return;
    const address = addressOf(location.pathname, rest, view);
    if (address === location.pathname + location.search + location.hash) return;
    writeEntry(replaceEntry, history.state, address);
  }

  const openName = () => nameIn(location.pathname, restQuery(), base);

  function writePath(
    write: History['pushState'],
    path: string,
    state: unknown,
    name: OpenName | null,
  ): void {
    const rest = restQuery();
    putName(rest, name);
    if (isHeld) heldRest = rest;
    writeEntry(write, state, addressOf(path, rest, view));
  }

  /** View keys that any unit writes into a query end up in the hash. */
  function wrap(write: History['pushState']): History['pushState'] {
    return (state, title, address) => {
      const url =
        address != null && URL.canParse(String(address), document.baseURI)
          ? new URL(address, document.baseURI)
          : null;
      const own = inVisit(state);
      if (url?.origin !== location.origin) return write(own, title, address);
      const [params, rest] = splitQuery(url.searchParams);
      merge(params);
      normalizeParams(view);
      write(own, title, addressOf(url.pathname, rest, view));
    };
  }
  history.replaceState = wrap(replaceEntry);
  history.pushState = wrap(pushEntry);
  // A link that differs in its hash alone loads nothing by itself, and neither does the step back from it. Whoever hears
  // of steps through the history would write the view on the screen over the other one.
  page.addEventListener('popstate', (event) => {
    if (history.state?.visit === visit) return;
    event.stopImmediatePropagation();
    isHeld = true; // the map may still move
    location.reload();
  });
  writeEntry(replaceEntry, history.state, addressOf(location.pathname, restQuery(), view));

  const urlState: UrlState = {
    get slug() {
      return slug;
    },
    set slug(place) {
      slug = place;
    },
    get anchor() {
      return anchor;
    },
    set anchor(place) {
      anchor = place && { lat: Number(place.lat), lon: Number(place.lon) };
    },
    get: (key) => view.get(key),
    set(key, value) {
      if (value === null) view.delete(key);
      else view.set(key, String(value));
    },
    cameraOf(hash) {
      const params = decodeHash(hash);
      const named = CAMERA_KEYS.filter((key) => params.has(key));
      return Object.fromEntries(named.map((key) => [key, Number(params.get(key))]));
    },
    setCamera(camera) {
      for (const key of CAMERA_KEYS) {
        const value = camera?.[key];
        urlState.set(key, Number.isFinite(value) ? (value ?? null) : null);
      }
      flush();
    },
    hasCamera: () => CAMERA_KEYS.some((key) => view.has(key)),
  };

  function longQuery(): URLSearchParams {
    const query = new URLSearchParams(restQuery());
    for (const [key, value] of view) query.append(key, value);
    return query;
  }

  const pathFor = (place: string | null | undefined) =>
    place ? base + encodeURIComponent(place) : base;

  return {
    urlState,
    legacyLink,
    isSent,
    canonPath,
    flush: () => flush(),
    holdAddress() {
      isHeld = true;
      return () => {
        isHeld = false;
        flush();
      };
    },
    viewQuery() {
      const query = longQuery();
      if (slug !== null) query.set('place', slug);
      return query;
    },
    stateUrl() {
      const url = new URL(location.href);
      url.hash = '';
      url.search = String(longQuery());
      return url;
    },
    commitUrl(address) {
      const [params, rest] = splitQuery(new URL(address, location.href).searchParams);
      view = normalizeParams(params);
      flush(rest);
    },
    compactHref(address) {
      const url = new URL(address, location.href);
      const [params, rest] = splitQuery(url.searchParams);
      return addressOf(url.pathname, rest, params);
    },
    openName,
    nameOpen(name) {
      const named = openName();
      if (isSameName(name, named)) return;
      const here = named?.kind === 'shared' ? base : location.pathname;
      const path = name?.kind === 'shared' ? `${base}tour/${name.id}` : here;
      writePath(replaceEntry, path, history.state, name);
    },
    pushPath(path, given, { replace = false, keepCamera = false } = {}) {
      const state = given === undefined && replace ? history.state : given;
      if (!keepCamera) for (const key of CAMERA_KEYS) view.delete(key);
      writePath(replace ? replaceEntry : pushEntry, path, state, null);
    },
    pathFor,
    setNoindex(on) {
      const robots = document.querySelector<HTMLMetaElement>('meta[name="robots"]');
      if (!on) {
        if (robots?.content === 'noindex') robots.remove();
        return;
      }
      const meta = robots ?? document.head.appendChild(document.createElement('meta'));
      meta.name = 'robots';
      meta.content = 'noindex';
    },
  };
}
