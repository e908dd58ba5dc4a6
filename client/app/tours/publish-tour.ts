// Shares a tour on the site, where everybody can open it by its link.
import { asText, isRecord } from '../../core/foreign-json.ts';
import { failWords } from '../../core/net/netcache.ts';
import type { TextStore } from '../../core/runtime.ts';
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

/** By a tour's id, what its first publish was answered with: who has the secret may replace the tour. */
function sharedBefore({ local }: PublishParts): Json {
  try {
    const kept: unknown = JSON.parse(local.read(SHARED_KEY) ?? '{}');
    return isRecord(kept) ? kept : {};
  } catch {
    return {};
  }
}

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
 * Answers the tour's public address, which stays the same for as long as this device shares it. Rejects with
 * words for the reader, in English.
 */
export async function publishTour(
  parts: PublishParts,
  wished: string,
  tour: TourDocument,
): Promise<string> {
  const { id } = tour.velmora;
  const before = sharedBefore(parts)[id];
  const { slug = wished, secret } = isRecord(before) ? before : {};
  const { status, answer } = await ask(parts, { slug, secret, tour }).catch((cause) => {
    throw new Error(failWords(cause), { cause });
  });
  const url = asText(answer.url);
  if (answer.ok !== true || !URL.canParse(url)) throw new Error(refusal(status, answer));
  if (answer.secret) {
    const own = { slug: answer.slug, secret: answer.secret };
    parts.local.write(SHARED_KEY, JSON.stringify({ ...sharedBefore(parts), [id]: own }));
  }
  return url;
}
