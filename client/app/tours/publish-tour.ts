// Shares a tour on the site, where everybody can open it by its link.
import { asText, isRecord, parsed } from '../../core/foreign-json.ts';
import { failWords } from '../../core/net/netcache.ts';
import type { TextStore } from '../../core/runtime.ts';
import { drawUuid } from '../../route/document/new-route.ts';
import type { TourDocument } from '../../route/document/types.ts';

/** Two megabytes over a phone's worst link. */
const PATIENCE_MS = 90_000;
const SHARED_KEY = 'velmora.route.shared';

export interface PublishParts {
  /** Where the site takes tours. */
  readonly address: string;
  readonly local: Pick<TextStore, 'read' | 'write'>;
  readonly fetcher?: (address: string, init: RequestInit) => Promise<Response>;
}

type Json = Readonly<Record<string, unknown>>;

interface SharedTour {
  readonly id: string;
  /** The last part of its link. */
  readonly slug: string;
  /** Who has it may replace the tour on the site. */
  readonly secret: string;
}

/** Stored by the tours' ids. */
function sharedBefore({ local }: Pick<PublishParts, 'local'>): SharedTour[] {
  const kept = parsed(local.read(SHARED_KEY) ?? '');
  return Object.entries(isRecord(kept) ? kept : {}).flatMap(([id, tour]) => {
    if (!isRecord(tour)) return [];
    return { id, slug: asText(tour.slug), secret: asText(tour.secret) };
  });
}

function keep(parts: PublishParts, tour: SharedTour): void {
  const all = [...sharedBefore(parts), tour].map(({ id, ...known }) => [id, known]);
  parts.local.write(SHARED_KEY, JSON.stringify(Object.fromEntries(all)));
}

/**
 * The id of a tour that a link brings. Somebody else's gets a new one: it may be a version of a tour that was drawn or
 * shared here, which it would replace under the same id.
 */
export function linkedId(
  parts: Pick<PublishParts, 'local'>,
  slug: string,
  { velmora }: TourDocument,
): string {
  const isOwn = sharedBefore(parts).some((shared) => shared.slug === slug);
  return isOwn ? velmora.id : drawUuid();
}

/** Unlike the browser's own UUIDs, these are to be had on every address. */
const newSecret = () => drawUuid(() => crypto.getRandomValues(new Uint32Array(1))[0] / 2 ** 32);

async function ask({ address, fetcher = fetch }: PublishParts, body: Json) {
  const response = await fetcher(address, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(PATIENCE_MS),
  });
  const answer: unknown = await response.json().catch(() => null);
  return { status: response.status, answer: isRecord(answer) ? answer : {} };
}

/** What is wrong with the tour itself is said by the site; the rest is as with any other read. */
function refusal(status: number, { error }: Json): string {
  const isOfTour = status === 400 || status === 413;
  return (isOfTour && asText(error)) || failWords({ status });
}

/**
 * Answers the tour's public address, which stays the same for as long as this device shares it, also when the site's
 * answer was lost. Rejects with words for the reader, in English.
 */
export async function publishTour(
  parts: PublishParts,
  wished: string,
  tour: TourDocument,
): Promise<string> {
  const { id } = tour.velmora;
  // By its id alone: of two groups that are led the same way, one may be led another way tomorrow.
  const { slug, secret } = sharedBefore(parts).find((shared) => shared.id === id) ?? {
    slug: wished,
    secret: newSecret(),
  };
  keep(parts, { id, slug, secret });
  const { status, answer } = await ask(parts, { slug, secret, tour }).catch((cause) => {
    throw new Error(failWords(cause), { cause });
  });
  const url = asText(answer.url);
  if (answer.ok !== true || !URL.canParse(url)) throw new Error(refusal(status, answer));
  // A site that is older than this page has made up the secret itself.
  keep(parts, { id, slug: asText(answer.slug), secret: asText(answer.secret) || secret });
  return url;
}
