// Publishing a tour and listing the published ones. The bucket's objects are the only state.
import { jsonRes, jsonText, tag } from './answers.ts';
import type { Bucket, HttpMetadata } from './bucket.ts';
import { asText, ownSlug, sanitizeSlug } from './slug.ts';

/** Characters of the decoded text, not bytes. */
const LARGEST_TOUR = 2 * 1024 * 1024;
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
    return publish(await request.text(), bucket, url);
  }
  return refuse(404, 'not found');
}

const refuse = (status: number, error: string) => jsonRes({ ok: false, error }, status);

async function publish(text: string, bucket: Bucket, url: URL): Promise<Response> {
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
  if (document?.type !== 'FeatureCollection' || !header || !Array.isArray(document.features)) {
    return refuse(400, 'not a valid .tour FeatureCollection');
  }
  if (!document.features.some(isLegWithLength)) return refuse(400, 'tour has no legs');

  const wished = body?.slug || url.searchParams.get('slug') || header.title;
  const slug = await freeSlug(bucket, sanitizeSlug(wished, header.id), header.id);
  await bucket.put(tourKey(slug), JSON.stringify(document, null, 2), { httpMetadata: STORED });
  await addToIndex(bucket, summarizeTour(slug, document));
  const path = `/tour/${slug}`;
  return jsonRes({ ok: true, slug, path, url: url.origin + path });
}

function legPoints(feature: unknown): unknown[] | undefined {
  const properties = asRecord(asRecord(feature)?.properties);
  if (properties?.velmora !== 'leg') return undefined;
  const coordinates = asRecord(asRecord(feature)?.geometry)?.coordinates;
  return Array.isArray(coordinates) ? coordinates : [];
}

const isLegWithLength = (feature: unknown) => (legPoints(feature)?.length ?? 0) >= 2;

/** Slugs come from titles, and two people may title alike: nobody's tour replaces another's. */
async function freeSlug(bucket: Bucket, slug: string, id: unknown): Promise<string> {
  const isOthers = async (wished: string) => {
    const stored = await readTour(bucket, wished);
    const storedId = asRecord(stored?.velmora)?.id;
    return Boolean(id && storedId && storedId !== id);
  };
  if (!(await isOthers(slug))) return slug;
  const own = ownSlug(slug, id);
  if (!(await isOthers(own))) return own;
  for (let next = 2; ; next++) {
    const numbered = `${own.slice(0, 115)}-${next}`;
    if (!(await isOthers(numbered))) return numbered;
  }
}

/** Null for a tour that is gone or cannot be read. */
async function readTour(bucket: Bucket, slug: string): Promise<Json | null> {
  const stored = await bucket.get(tourKey(slug));
  if (!stored) return null;
  try {
    return asRecord(JSON.parse(await stored.text())) ?? null;
  } catch {
    return null;
  }
}

async function addToIndex(bucket: Bucket, entry: PublishedTourEntry): Promise<void> {
  const stored = await bucket.get(INDEX);
  let list: unknown;
  try {
    list = stored && JSON.parse(await stored.text());
  } catch {
    list = null;
  }
  if (!Array.isArray(list)) {
    await buildPublishedIndex(bucket);
    return;
  }
  const others = list.filter((other) => other && other.slug !== entry.slug);
  await storeIndex(bucket, [entry, ...others]);
}

const storeIndex = (bucket: Bucket, list: unknown[]) =>
  bucket.put(INDEX, JSON.stringify(list), { httpMetadata: STORED });

/** Reads every published tour, newest first, and stores the list. */
export async function buildPublishedIndex(bucket: Bucket): Promise<PublishedTourEntry[]> {
  const entries: PublishedTourEntry[] = [];
  let cursor: string | undefined;
  do {
    const page = await bucket.list({ prefix: 'tour/', limit: KEYS_PER_PAGE, cursor });
    for (const { key } of page.objects) {
      const [, slug] = /^tour\/([^/]+)\.tour$/.exec(key) ?? [];
      const document = slug && (await readTour(bucket, slug));
      if (document) entries.push(summarizeTour(slug, document));
    }
    cursor = page.truncated ? page.cursor : undefined;
  } while (cursor);
  entries.sort((a, b) => (a.created < b.created ? 1 : a.created > b.created ? -1 : 0));
  await storeIndex(bucket, entries);
  return entries;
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
