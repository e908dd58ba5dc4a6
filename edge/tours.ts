// Publishing a tour and listing the published ones. The bucket's objects are the only state.
import { asText, parsed } from '../client/core/foreign-json.ts';
import { isDeeper } from '../client/core/json-depth.ts';
import { sha256Hex } from '../client/core/sha256.ts';
import { jsonRes, jsonText, tag } from './answers.ts';
import type { Bucket, HttpMetadata, StoredObject } from './bucket.ts';
import { freeSlug, sanitizeSlug } from './slug.ts';

/** Characters of the decoded text, not bytes. */
const LARGEST_TOUR = 2 * 1024 * 1024;
/** In UTF-8; of a longer body no more is read. */
const MOST_BYTES = 3 * LARGEST_TOUR;
/** Far more than tours need. */
const MOST_LEVELS = 32;
/** Characters; what indentation would make longer is stored without any. */
const LARGEST_INDENTED = 2 * LARGEST_TOUR;
/** Everybody who searches loads the list. */
const LONGEST_TITLE = 200;
const LONGEST_INSTANT = 40;
const KEYS_PER_PAGE = 200;
/** Each may take some ten megabytes while it is read. */
const READ_AT_ONCE = 4;
/** The storage refuses to write an object twice within a second, and many may publish at once. */
const WRITE_TRIES = 20;
const WRITE_AGAIN_MS = 1100;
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
    return stored ? listAnswer(request, stored) : jsonRes(await buildPublishedIndex(bucket));
  }
  if (request.method === 'POST' && url.pathname === '/api/tour') {
    return publish(request, bucket, url);
  }
  return refuse(404, 'not found');
}

/** It grows with each tour, and everybody who searches asks for it: who has it already hears so. */
function listAnswer({ headers }: Request, { body, httpEtag }: StoredObject): Response {
  // Whoever compresses an answer on its way marks its tag as weak.
  const held =
    headers
      .get('if-none-match')
      ?.replaceAll('W/', '')
      .split(/\s*,\s*/) ?? [];
  const answer = held.includes(httpEtag) ? jsonText(null, 304) : jsonText(body);
  answer.headers.set('etag', httpEtag);
  return answer;
}

const refuse = (status: number, error: string) => jsonRes({ ok: false, error }, status);

async function publish(request: Request, bucket: Bucket, url: URL): Promise<Response> {
  const text = await readText(request);
  if (!text || text.length > LARGEST_TOUR) {
    return refuse(413, 'tour payload empty or exceeds 2 MB');
  }
  const sentJson = parsed(text);
  if (sentJson === undefined) return refuse(400, 'invalid JSON');
  const body = asRecord(sentJson);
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
  const sent = asText(body?.secret);
  const secret = SECRET.test(sent) ? sent : crypto.randomUUID();
  const slug = await storeTour(bucket, {
    slug: sanitizeSlug(wished, header.id),
    document,
    digest: await sha256Hex(new TextEncoder().encode(secret)),
  });
  // The tour is there by now, whatever becomes of the list.
  await addToIndex(bucket, summarizeTour(slug, document)).catch((error) =>
    console.error('the list of tours was not written:', error),
  );
  const path = `/tour/${slug}`;
  const told = secret === sent ? undefined : secret;
  return jsonRes({ ok: true, slug, path, url: url.origin + path, secret: told });
}

/** Empty for a body that is longer than any tour. */
async function readText({ headers, body }: Request): Promise<string> {
  if (!body || Number(headers.get('content-length')) > MOST_BYTES) return '';
  const decoder = new TextDecoder();
  let text = '';
  let bytes = 0;
  for await (const piece of body) {
    bytes += piece.length;
    if (bytes > MOST_BYTES) return ''; // leaving the loop ends the reading
    text += decoder.decode(piece, { stream: true });
  }
  return text + decoder.decode();
}

function legPoints(feature: unknown): unknown[] | undefined {
  const properties = asRecord(asRecord(feature)?.properties);
  if (properties?.velmora !== 'leg') return undefined;
  const coordinates = asRecord(asRecord(feature)?.geometry)?.coordinates;
  return Array.isArray(coordinates) ? coordinates : [];
}

const isLegWithLength = (feature: unknown) => (legPoints(feature)?.length ?? 0) >= 2;

/** Who has a tour's secret may replace it. Pages draw a long one: what can be guessed guards nothing. */
const SECRET = /^[\da-f-]{36}$/;

interface Publish {
  readonly slug: string;
  readonly document: Json;
  /** Of the sender's secret. */
  readonly digest: string;
}

/**
 * Answers the slug. Slugs come from titles, and two people may title alike: a tour that is not the sender's stays, and
 * the new one gets a slug of its own. It follows from the secret, so that who never heard the answer finds it again.
 */
async function storeTour(bucket: Bucket, { slug: wished, document, digest }: Publish) {
  const text = storedText(document);
  let slug = wished;
  let letters = 0;
  for (;;) {
    const stored = await bucket.get(tourKey(slug));
    const storedDigest = stored?.customMetadata?.[DIGEST];
    const isOwn = storedDigest
      ? storedDigest === digest
      : !stored || mayReplace(document, parseRecord(await stored.text()));
    if (!isOwn) {
      letters += 8;
      // Only somebody who knew the secret can have taken them all.
      if (letters > digest.length) throw new Error('no slug is free');
      slug = freeSlug(wished, digest.slice(0, letters));
    } else if (await replace(bucket, tourKey(slug), stored, text, { [DIGEST]: digest })) {
      return slug;
    }
  }
}

/** Tours from before there were secrets are told apart by the ids in their documents. */
function mayReplace(document: Json, stored: Json | undefined): boolean {
  const [id, storedId] = [document, stored].map((each) => asText(asRecord(each?.velmora)?.id));
  return !id || !storedId || id === storedId;
}

/** Outside the public document, which holds all else that a tour has. */
const DIGEST = 'secret-sha256';

function storedText(document: Json): string {
  const text = JSON.stringify(document);
  const isLong = text.length + indentation(document, 0) > LARGEST_INDENTED;
  return isLong ? text : JSON.stringify(document, null, 2);
}

/** How many characters two blanks a level and new lines add to a text, or a little less. */
function indentation(value: unknown, level: number): number {
  if (typeof value !== 'object' || value === null) return 0;
  let added = 0;
  for (const inner of Object.values(value)) {
    added += 3 + 2 * level + indentation(inner, level + 1);
  }
  return added;
}

const parseRecord = (text: string) => asRecord(parsed(text));

/** False, with nothing written, when somebody else wrote the object since it was read. */
async function replace(
  bucket: Bucket,
  key: string,
  read: StoredObject | null,
  text: string,
  customMetadata?: Record<string, string>,
): Promise<boolean> {
  const onlyIf = new Headers(read ? { 'if-match': read.httpEtag } : { 'if-none-match': '*' });
  for (let tries = 1; ; tries++) {
    try {
      return (
        (await bucket.put(key, text, { httpMetadata: STORED, customMetadata, onlyIf })) !== null
      );
    } catch (error) {
      if (tries === WRITE_TRIES) throw error;
      await new Promise((done) => setTimeout(done, WRITE_AGAIN_MS));
    }
  }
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
const buildPublishedIndex = (bucket: Bucket) => writeIndex(bucket, () => readEntries(bucket));

async function readEntries(bucket: Bucket): Promise<PublishedTourEntry[]> {
  const entries: PublishedTourEntry[] = [];
  let cursor: string | undefined;
  do {
    const page = await bucket.list({ prefix: 'tour/', limit: KEYS_PER_PAGE, cursor });
    for (let at = 0; at < page.objects.length; at += READ_AT_ONCE) {
      const keys = page.objects.slice(at, at + READ_AT_ONCE);
      const found = await Promise.all(keys.map(({ key }) => readEntry(bucket, key)));
      entries.push(...found.filter((entry) => entry !== undefined));
    }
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

function summarizeTour(slug: string, document: Json): PublishedTourEntry {
  const header = asRecord(document.velmora) ?? {};
  const features = Array.isArray(document.features) ? document.features : [];
  const [start] = features.map(legPoints).find(Boolean) ?? [];
  const [lon, lat] = Array.isArray(start) ? start.map(coordinate) : [];
  return {
    slug,
    name: cut(asText(header.title).trim(), LONGEST_TITLE) || slug,
    lon: lon ?? null,
    lat: lat ?? null,
    created: cut(
      asText(header.updated) || asText(header.created) || new Date().toISOString(),
      LONGEST_INSTANT,
    ),
  };
}

/** Whole characters, also those that take two places in a text. */
const cut = (text: string, most: number) =>
  text.length > most
    ? Array.from(text.slice(0, 2 * most))
        .slice(0, most)
        .join('')
    : text;

function coordinate(value: unknown): number | null {
  const deg = Number(asText(value).trim() || Number.NaN);
  return Number.isFinite(deg) ? Number(deg.toFixed(5)) : null;
}
