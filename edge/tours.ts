// Publishing a tour and listing the published ones. The bucket's objects are the only state.
import { jsonRes, jsonText, tag } from './answers.ts';
import type { Bucket, HttpMetadata, StoredObject } from './bucket.ts';
import { asText, ownSlug, sanitizeSlug } from './slug.ts';

/** Characters of the decoded text, not bytes. */
const LARGEST_TOUR = 2 * 1024 * 1024;
/** In UTF-8; a body that says it is longer need not be read. */
const MOST_BYTES = 3 * LARGEST_TOUR;
/** Far more than tours need; indented, a deeply nested text would grow a hundredfold. */
const MOST_LEVELS = 32;
const KEYS_PER_PAGE = 200;
const INDEX = 'tour/index.json';
const STORED: HttpMetadata = {
  contentType: 'application/json',
  contentEncoding: 'identity',
  cacheControl: 'no-cache',
};

export interface PublishedTourEntry {
  slug: string;
  name: string;
  lon: number | null;
  lat: number | null;
  /** ISO instant. */
  created: string;
}

type Json = Record<string, unknown>;

const asRecord = (value: unknown): Json | undefined =>
  typeof value === 'object' && value !== null ? (value as Json) : undefined;

const tourKey = (slug: string) => `tour/${slug}.tour`;

/** The phone app keeps the page at an address of its own, and publishes from there. */
const OPEN_TO_ALL = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, POST',
  'access-control-allow-headers': 'content-type',
};

export async function handleApi(
  request: Request,
  { TOUR_BUCKET: bucket }: { TOUR_BUCKET?: Bucket },
  url: URL,
): Promise<Response> {
  const isPreflight = request.method === 'OPTIONS';
  const answer = isPreflight
    ? new Response(null, { status: 204 })
    : await answerApi(request, bucket, url);
  const open = tag(answer, 'api');
  for (const [name, value] of Object.entries(OPEN_TO_ALL)) open.headers.set(name, value);
  return open;
}

async function answerApi(request: Request, bucket: Bucket | undefined, url: URL) {
  if (!bucket) return refuse(503, 'tour storage not configured');
  if (request.method === 'GET' && url.pathname === '/api/tours') {
    const stored = url.searchParams.get('rebuild') === '1' ? null : await bucket.get(INDEX);
    return stored ? jsonText(stored.body) : jsonRes(await buildPublishedIndex(bucket));
  }
  if (request.method === 'POST' && url.pathname === '/api/tour') {
    return publish(request, bucket, url);
  }
  return refuse(404, 'not found');
}

const refuse = (status: number, error: string) => jsonRes({ ok: false, error }, status);

async function publish(request: Request, bucket: Bucket, url: URL): Promise<Response> {
  const isHuge = Number(request.headers.get('content-length')) > MOST_BYTES;
  const text = isHuge ? '' : await request.text();
  if (!text || text.length > LARGEST_TOUR) {
    return refuse(413, 'tour payload empty or exceeds 2 MB');
  }
  let body: Json | undefined;
  try {
    body = asRecord(JSON.parse(text));
  } catch {
    return refuse(400, 'invalid JSON');
  }
  const document = body?.type === 'FeatureCollection' ? body : asRecord(body?.tour);
  const header = asRecord(document?.velmora);
  if (
    document?.type !== 'FeatureCollection' ||
    !header ||
    !Array.isArray(document.features) ||
    isDeeper(document, MOST_LEVELS)
  ) {
    return refuse(400, 'not a valid .tour FeatureCollection');
  }
  if (!document.features.some(isLegWithLength)) return refuse(400, 'tour has no legs');

  const wished = body?.slug || url.searchParams.get('slug') || header.title;
  const slug = await storeTour(bucket, sanitizeSlug(wished, header.id), document);
  await addToIndex(bucket, summarizeTour(slug, document));
  const path = `/tour/${slug}`;
  return jsonRes({ ok: true, slug, path, url: url.origin + path });
}

const isDeeper = (value: unknown, levels: number): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((inner) => isDeeper(inner, levels - 1)));

function legPoints(feature: unknown): unknown[] | undefined {
  const properties = asRecord(asRecord(feature)?.properties);
  if (properties?.velmora !== 'leg') return undefined;
  const coordinates = asRecord(asRecord(feature)?.geometry)?.coordinates;
  return Array.isArray(coordinates) ? coordinates : [];
}

const isLegWithLength = (feature: unknown) => (legPoints(feature)?.length ?? 0) >= 2;

/** Slugs come from titles, and two people may title alike: gives the slug that was free. */
async function storeTour(bucket: Bucket, slug: string, document: Json): Promise<string> {
  const stored = await bucket.get(tourKey(slug));
  const id = idOf(document);
  const storedId = stored && idOf(parseRecord(await stored.text()));
  const own = ownSlug(slug, id); // no other than `slug` once a long title is cut
  if (id && storedId && storedId !== id && own !== slug) return storeTour(bucket, own, document);
  const isStored = await replace(bucket, tourKey(slug), stored, JSON.stringify(document, null, 2));
  return isStored ? slug : storeTour(bucket, slug, document);
}

const idOf = (document: Json | undefined) => asText(asRecord(document?.velmora)?.id);

function parseRecord(text: string): Json | undefined {
  try {
    return asRecord(JSON.parse(text));
  } catch {
    return undefined;
  }
}

/** False, with nothing written, when somebody else wrote the object since it was read. */
async function replace(bucket: Bucket, key: string, read: StoredObject | null, text: string) {
  const onlyIf = new Headers(read ? { 'if-match': read.httpEtag } : { 'if-none-match': '*' });
  return (await bucket.put(key, text, { httpMetadata: STORED, onlyIf })) !== null;
}

/** `renew` makes the new list from the stored text, again whenever somebody else was quicker. */
async function writeIndex(
  bucket: Bucket,
  renew: (stored: string | undefined) => Promise<PublishedTourEntry[]>,
): Promise<PublishedTourEntry[]> {
  for (;;) {
    const stored = await bucket.get(INDEX);
    const list = await renew(await stored?.text());
    if (await replace(bucket, INDEX, stored, JSON.stringify(list))) return list;
  }
}

const addToIndex = (bucket: Bucket, entry: PublishedTourEntry) =>
  writeIndex(bucket, async (stored = '') => {
    const list = parseRecord(stored);
    if (!Array.isArray(list)) return readEntries(bucket);
    return [entry, ...list.filter((other) => other && other.slug !== entry.slug)];
  });

/** Reads every published tour, newest first, and stores the list. */
export const buildPublishedIndex = (bucket: Bucket) =>
  writeIndex(bucket, () => readEntries(bucket));

async function readEntries(bucket: Bucket): Promise<PublishedTourEntry[]> {
  const entries: PublishedTourEntry[] = [];
  let cursor: string | undefined;
  do {
    const page = await bucket.list({ prefix: 'tour/', limit: KEYS_PER_PAGE, cursor });
    const found = await Promise.all(page.objects.map(({ key }) => readEntry(bucket, key)));
    entries.push(...found.filter((entry) => entry !== undefined));
    cursor = page.truncated ? page.cursor : undefined;
  } while (cursor);
  return entries.sort((a, b) => (a.created < b.created ? 1 : a.created > b.created ? -1 : 0));
}

/** None for what is no tour, or is gone by now. */
async function readEntry(bucket: Bucket, key: string): Promise<PublishedTourEntry | undefined> {
  const [, slug] = /^tour\/([^/]+)\.tour$/.exec(key) ?? [];
  const stored = slug ? await bucket.get(key) : null;
  const document = stored && parseRecord(await stored.text());
  return slug && document ? summarizeTour(slug, document) : undefined;
}

export function summarizeTour(slug: string, document: Json): PublishedTourEntry {
  const header = asRecord(document.velmora) ?? {};
  const features = Array.isArray(document.features) ? document.features : [];
  const [start] = features.map(legPoints).find(Boolean) ?? [];
  const [lon, lat] = Array.isArray(start) ? start.map(coordinate) : [];
  return {
    slug,
    name: asText(header.title).trim() || slug,
    lon: lon ?? null,
    lat: lat ?? null,
    created: asText(header.updated) || asText(header.created) || new Date().toISOString(),
  };
}

function coordinate(value: unknown): number | null {
  const deg = Number(asText(value).trim() || Number.NaN);
  return Number.isFinite(deg) ? Number(deg.toFixed(5)) : null;
}
