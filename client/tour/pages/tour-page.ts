// The published page of a tour: its connections, its ways down, texts, photos and sources. Outside data: each reader
// skips what it lacks.
import { fnv1aBytes } from '../../core/fnv.ts';
import { isRecord } from '../../core/foreign-json.ts';

export interface PageWay {
  readonly conns?: readonly (string | number)[];
  /** Negative where a connection is travelled against its own direction. */
  readonly dirs?: readonly number[];
  readonly to?: string;
  readonly name?: string;
  readonly evidence?: string | readonly string[];
  readonly records?: readonly string[] | number;
}

export interface TourPage {
  readonly id?: string | number;
  readonly name?: string;
  readonly name_src?: string;
  readonly shape?: string;
  readonly start?: string;
  readonly dest?: string;
  readonly via?: readonly string[];
  readonly up?: readonly (string | number)[];
  readonly up_dir?: readonly number[];
  readonly up_line?: readonly number[];
  readonly down?: readonly (PageWay | null)[];
  /** Recorded by other tours of the same objective. */
  readonly other_descents?: readonly (PageWay | null)[];
  readonly descent_assumed?: boolean;
  readonly texts?: readonly PageText[];
  readonly media?: readonly { readonly kind?: string }[];
  readonly records?: readonly PageRecord[];
}

interface PageText {
  readonly field?: string;
  readonly text?: string;
  readonly lang?: string;
  readonly src?: string;
}

interface PageRecord {
  readonly src?: string;
  readonly id?: string | number;
  readonly url?: string;
  readonly author?: string;
  readonly licence?: string;
  readonly credit?: string;
}

const BUCKETS = 64;

/** Of tours and of places. */
export const pageBucket = (id: string | number): string =>
  String(fnv1aBytes(String(id)) % BUCKETS).padStart(2, '0');

/** What a file of many has under an id; null for nothing. */
export const memberOf = (file: unknown, id: string | number): unknown =>
  isRecord(file) && Object.hasOwn(file, id) ? file[id] : null;

/** Of a folder that may come without one. */
export const withSlash = (base: string): string => base.replace(/\/?$/, '/');

/** Null for a tour without a page, and while it cannot be read. `base` is the range's folder. */
export async function loadTourPage(
  id: string | number | null | undefined,
  fetchJSON: (url: string) => Promise<unknown>,
  base: string,
): Promise<TourPage | null> {
  if (id === null || id === undefined || id === '') return null;
  const url = `${withSlash(base)}tour/${pageBucket(id)}.json`;
  const page = memberOf(await fetchJSON(url).catch(() => null), id);
  return isRecord(page) ? page : null;
}

export interface PageSummary {
  readonly text: string;
  readonly lang: string;
  readonly src: string;
  /** The source's name. */
  readonly credit: string;
}

const CREDITS: Readonly<Record<string, string>> = { camptocamp: 'Camptocamp' };

/** Its description, or else its longest text. */
export function summaryOf(page: TourPage | null): PageSummary | null {
  const texts = (page?.texts ?? []).filter(
    (entry) => typeof entry?.text === 'string' && entry.text.trim(),
  );
  const longest = texts.reduce<PageText | undefined>(
    (best, entry) => (best && best.text!.length >= entry.text!.length ? best : entry),
    undefined,
  );
  const chosen = texts.find(({ field }) => field === 'description') ?? longest;
  if (!chosen) return null;
  const src = String(chosen.src ?? '');
  return {
    text: chosen.text!.trim(),
    lang: String(chosen.lang ?? ''),
    src,
    credit: CREDITS[src] ?? src,
  };
}
