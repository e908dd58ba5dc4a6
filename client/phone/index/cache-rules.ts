// Which answers may be copied onto the phone, and which of those change in place.
import { publishedAs } from '../../core/published.ts';
import { BETA_HOST_NAME, LIVE_ORIGIN, PHONE_SCHEME, SITE_HOST } from '../../core/site.ts';
import type { CacheVerdict, FileKind } from '../records.ts';
import { MAX_CACHE_BYTES } from './budget.ts';
import { type OutsideAddresses, outsideAddresses } from './outside-addresses.ts';

const HOME_HOSTS: ReadonlySet<string> = new Set([
  SITE_HOST,
  BETA_HOST_NAME,
  'localhost',
  '127.0.0.1',
]);

export const NEVER: CacheVerdict = Object.freeze({ cache: false, mut: false, kind: 'never' });

export type HeaderSource =
  | { get(name: string): string | null | undefined }
  | Readonly<Record<string, unknown>>
  | null
  | undefined;

export interface RequestFacts {
  readonly method?: string;
  /** Missing before the answer has come. */
  readonly status?: number;
  readonly bytes?: number;
  readonly credentials?: string;
  /** What a relative address starts from. */
  readonly base?: string;
  readonly pageOrigin?: string | null;
  readonly outside?: OutsideAddresses;
}

/** The builds in their own folders read the same files as the one at the root. */
const BUILD_FOLDER = /^\/(?:beta\d*|tours)(?=\/|$)/;
/** How each build of the page differs from the last: always asked for anew. */
const BUILD_FILES = new Set(['/build.json', '/app-files.json', '/sw.js']);
const PAGE_FILES = new Set(['/', '/index.html', '/manifest.webmanifest']);
/** The last one is answered by the phone app itself. */
const PAGE_FOLDERS = ['/js/', '/vendor/', '/icons/', '/_shell/'];
const WINTER_PICTURES = /^\/terrain\/winter_(?:flights|xyz)\//;
const INDEX_FILE = /\/(?:index|current|manifest|accuracy|ingest|coverage)\.json$/;

const withoutBuild = (path: string): string => path.replace(BUILD_FOLDER, '') || '/';
const isModule = (path: string): boolean => path.endsWith('.wasm');

/** The page's own code, which is renewed as a whole and never file by file. */
export const isPageCode = (path: string): boolean =>
  PAGE_FILES.has(path) || PAGE_FOLDERS.some((folder) => path.startsWith(folder));

const KINDS: readonly (readonly [RegExp, FileKind])[] = [
  [/\.wasm$/, 'router'],
  [INDEX_FILE, 'index'],
  [WINTER_PICTURES, 'picture'],
  [/^\/terrain\//, 'terrain'],
  [/^\/(?:data|data-stations|fixtures)\//, 'forecast'],
  [/^\/(?:avalanche|coverage)\//, 'avalanche'],
  [/^\/(?:places|status)\//, 'overlay'],
  [/^\/tour\/|\.tour$/, 'tour'],
];

function kindOfHome(pathname: string): FileKind {
  const path = withoutBuild(pathname);
  return KINDS.find(([pattern]) => pattern.test(path))?.[1] ?? 'data';
}

export function readHeader(headers: HeaderSource, name: string): string {
  if (!headers) return '';
  if (typeof headers.get === 'function') {
    return String(headers.get(name) ?? headers.get(name.toLowerCase()) ?? '');
  }
  const wanted = name.toLowerCase();
  const found = Object.entries(headers).find(([key]) => key.toLowerCase() === wanted);
  return String(found?.[1] ?? '');
}

export const isHomeUrl = (url: URL, pageOrigin: string | null = null): boolean =>
  HOME_HOSTS.has(url.hostname) ||
  url.protocol === PHONE_SCHEME ||
  (pageOrigin !== null && url.origin === pageOrigin);

export function classify(
  url: string,
  headers: HeaderSource = {},
  {
    method = 'GET',
    status,
    bytes,
    credentials,
    base = LIVE_ORIGIN,
    pageOrigin = null,
    outside = outsideAddresses(),
  }: RequestFacts = {},
): CacheVerdict {
  if (method.toUpperCase() !== 'GET' || credentials === 'include') return NEVER;
  if (status !== undefined && status !== 200) return NEVER;
  if ((bytes ?? Number(readHeader(headers, 'content-length'))) > MAX_CACHE_BYTES) return NEVER;

  if (!URL.canParse(url, base)) return NEVER;
  const address = new URL(url, base);
  if (!['http:', 'https:', PHONE_SCHEME].includes(address.protocol)) return NEVER;
  const path = withoutBuild(address.pathname);
  if (BUILD_FILES.has(path) || path === '/cdn-cgi/trace') return NEVER;
  if (outside.position && address.href.startsWith(outside.position)) return NEVER;

  // A picture that says "no picture here".
  if (/no-tile/i.test(readHeader(headers, 'x-ve-tile-info'))) return NEVER;
  if (outside.pictures.some((start) => address.href.startsWith(start))) {
    return { cache: true, mut: false, kind: 'picture' };
  }
  if (!isHomeUrl(address, pageOrigin)) return NEVER;

  if (isModule(path)) return { cache: true, mut: false, kind: 'router' };
  if (isPageCode(path)) return { cache: false, mut: false, kind: 'app' };
  const file = publishedAs(path.slice(1));
  // Such an address names its content.
  const isVersioned = address.searchParams.has('v');
  if (!file && !isVersioned) return NEVER;
  const mut = file?.content === 'changes' && !isVersioned;
  return { cache: true, mut, kind: kindOfHome(path) };
}
