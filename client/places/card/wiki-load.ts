// Finds a place's article in an encyclopedia, in German, Italian or English, and reads its summary.
import { language } from '../../core/language/i18n.ts';
import { type EncyclopediaSites, readServices } from '../../core/services.ts';
import {
  filePageOf,
  isWikidataId,
  shortExtract,
  type WikiArticle,
  type WikiInfo,
} from './wiki-text.ts';

const SUPPORTED = ['de', 'it', 'en'] as const;
type Lang = (typeof SUPPORTED)[number];

/** Of one request. */
const DEADLINE_MS = 8000;

interface Picture {
  readonly source?: string;
  readonly width?: number;
  readonly height?: number;
}

interface Summary {
  readonly type?: string;
  readonly title?: string | null;
  readonly extract?: string | null;
  readonly thumbnail?: Picture | null;
  readonly originalimage?: Picture | null;
  readonly content_urls?: { readonly desktop?: { readonly page?: string } };
}

interface Entities {
  /** The service reports its own troubles with a status of success. */
  readonly error?: unknown;
  readonly entities?: Readonly<
    Record<string, { readonly sitelinks?: Readonly<Record<string, { readonly title?: string }>> }>
  >;
}

const isLang = (lang: string): lang is Lang => (SUPPORTED as readonly string[]).includes(lang);

/** Which languages to try first, for a reader of one. */
export function langOrder(own: string = language): Lang[] {
  return [...new Set<Lang>([...(isLang(own) ? [own] : []), 'de', 'en'])];
}

/** The answer may be anything; what is missing in it is read as absent. */
async function askJSON(url: string): Promise<unknown> {
  const answer = await fetch(url, {
    headers: { accept: 'application/json' },
    credentials: 'omit',
    signal: AbortSignal.timeout(DEADLINE_MS),
  });
  if (!answer.ok) throw new Error(`status ${answer.status}`);
  return answer.json();
}

const inPath = (title: string) => encodeURIComponent(title.replaceAll(' ', '_'));

/** Addresses of other kinds, such as scripts, are no addresses. */
const webAddress = (url: string | undefined) =>
  /^https?:\/\//i.test(url ?? '') ? (url ?? '') : '';

function isArticle(summary: Summary | null): summary is Summary {
  if (!summary || summary.type === 'disambiguation') return false;
  return summary.type !== 'no-extract' || Boolean(summary.thumbnail);
}

export interface WikiLoaderOptions {
  /** Without them every place counts as one that could not be looked up. */
  readonly sites: EncyclopediaSites | undefined;
  readonly ask?: (url: string) => Promise<unknown>;
  readonly order?: () => readonly Lang[];
}

/** Who asks for the same place again shares the answer; only a failure is forgotten. */
export function createWikiLoader({
  sites,
  ask = askJSON,
  order = langOrder,
}: WikiLoaderOptions): (wd: string | undefined) => Promise<WikiInfo> {
  const known = new Map<string, Promise<WikiInfo>>();

  function articleOf(
    { articles, ...files }: EncyclopediaSites,
    lang: Lang,
    link: string,
    summary: Summary,
  ): WikiArticle {
    const { title, thumbnail, originalimage } = summary;
    const thumb = webAddress(thumbnail?.source);
    const page = webAddress(summary.content_urls?.desktop?.page);
    return {
      lang,
      title: title || link,
      extract: shortExtract(summary.extract ?? ''),
      thumb,
      tw: (thumb && thumbnail?.width) || 0,
      th: (thumb && thumbnail?.height) || 0,
      page: page || `${articles.replace('{lang}', lang)}/wiki/${inPath(link)}`,
      file: filePageOf(originalimage?.source ?? thumbnail?.source, { articles, ...files }),
    };
  }

  async function lookUp(wd: string, from: EncyclopediaSites): Promise<WikiInfo> {
    const query = new URLSearchParams({
      action: 'wbgetentities',
      ids: wd,
      props: 'sitelinks',
      sitefilter: SUPPORTED.map((lang) => `${lang}wiki`).join('|'),
      format: 'json',
      origin: '*',
    });
    const { entities, error } = (await ask(`${from.items}/w/api.php?${query}`)) as Entities;
    if (error) throw new Error('the ids could not be looked up', { cause: error });
    const links = entities?.[wd]?.sitelinks ?? {};
    let hasFailed = false;
    for (const lang of new Set([...order(), ...SUPPORTED])) {
      const title = links[`${lang}wiki`]?.title;
      if (!title) continue;
      const site = from.articles.replace('{lang}', lang);
      try {
        const url = `${site}/api/rest_v1/page/summary/${inPath(title)}`;
        const summary = (await ask(url)) as Summary | null;
        if (isArticle(summary)) return articleOf(from, lang, title, summary);
      } catch (error) {
        hasFailed = true;
        // Another language may have it, unless nobody answers there at all.
        if (error instanceof DOMException && error.name === 'TimeoutError') break;
      }
    }
    if (hasFailed) throw new Error('a Wikipedia summary could not be loaded');
    return { none: true };
  }

  return async (wd) => {
    if (!isWikidataId(wd)) return { none: true };
    if (!sites) return null;
    const asked = known.get(wd);
    if (asked) return asked;
    const answer = lookUp(wd, sites).catch((error: unknown) => {
      console.warn('wikipedia summary failed', error);
      known.delete(wd);
      return null;
    });
    known.set(wd, answer);
    return answer;
  };
}

export const loadWiki = createWikiLoader({ sites: readServices().encyclopedia });
