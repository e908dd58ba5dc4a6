// A tour's beginning, and the stamp of each save.
import { asText, isRecord } from '../../core/foreign-json.ts';
import { SITE_HOST } from '../../core/site.ts';
import { SCHEMA, type TimeStamp, type TourDocument } from './types.ts';

/**
 * Keeps the first 19 characters of the ISO form, so parts of a second are dropped, not rounded:
 * 12:00:00.900 becomes 12:00:00Z. A number that is no valid date throws.
 */
export const timeStamp = (ms = Date.now()): TimeStamp =>
  `${new Date(ms).toISOString().slice(0, 19)}Z`;

interface Wishes {
  readonly title?: string;
  readonly kind?: string;
  readonly author?: string;
}

export function newRoute(
  { title = '', kind = 'plan', author }: Wishes = {},
  nowMs = Date.now(),
): TourDocument {
  // Taken once, so that `created` and `updated` of a new tour are equal.
  const now = timeStamp(nowMs);
  return {
    type: 'FeatureCollection',
    velmora: {
      schema: SCHEMA,
      kind,
      id: crypto.randomUUID?.() ?? drawUuid(),
      rev: 1,
      title,
      description: '',
      author: { name: author ?? null },
      created: now,
      updated: now,
      app: SITE_HOST,
      variants: [{ id: 'main', name: 'A' }],
    },
    features: [],
  };
}

/** Browsers make UUIDs on secure addresses only. */
export const drawUuid = (random = Math.random) =>
  'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, (place) => {
    const digit = Math.floor(random() * 16);
    // A `y` must lie within 8 to b, which marks the UUID's variant: a digit of 13 gives 8 + 1, so
    // 9.
    return (place === 'x' ? digit : 8 + (digit % 4)).toString(16);
  });

export function touch(document: TourDocument, nowMs = Date.now()): TourDocument {
  const header = document.velmora;
  // A `rev` that is no number counts as 0, so this save becomes 1.
  header.rev = (Math.trunc(Number(asText(header.rev))) || 0) + 1;
  header.updated = timeStamp(nowMs);
  // Needs `updated` from the step above.
  header.created ||= header.updated;
  if (!isRecord(header.author)) header.author = { name: null };
  header.author.name ||= null;
  return document;
}
