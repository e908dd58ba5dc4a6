// The name under which a published tour is stored and linked. Pure but for the last resort's clock.
import { asText } from '../client/core/foreign-json.ts';

const LONGEST = 120;

/** a to z, 0 to 9, "_" and "-"; a text that gives none falls back on the tour's own id. */
export function sanitizeSlug(raw: unknown, fallbackId: unknown, nowMs = Date.now()): string {
  const slug = asText(raw)
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replaceAll('ß', 'ss')
    .toLowerCase()
    .replace(/\.tour$/, '')
    .replace(/[^a-z0-9_-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, LONGEST);
  if (/^[a-z0-9]/.test(slug)) return slug;
  return `tour-${idLetters(fallbackId, 10) || String(nowMs).slice(-6)}`;
}

/** For a tour whose slug is taken by somebody else's; the mark is its own. */
export const freeSlug = (slug: string, mark: string) =>
  `${slug.slice(0, LONGEST - 1 - mark.length)}-${mark}`;

const idLetters = (id: unknown, most: number) =>
  asText(id)
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '')
    .slice(0, most);
