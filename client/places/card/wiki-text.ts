// What a place's card says of its article in an encyclopedia, as markup. Pure.
import { labelled, t } from '../../core/language/i18n.ts';
import { escHtml } from '../../core/markup.ts';
import type { EncyclopediaSites } from '../../core/services.ts';

export interface WikiArticle {
  readonly lang: string;
  readonly title: string;
  /** Empty for an article that gives none. */
  readonly extract: string;
  /** The picture's address and size in pixels, or empty and 0. */
  readonly thumb: string;
  readonly tw: number;
  readonly th: number;
  readonly page: string;
  /** Where the picture's licence is told; empty for unknown. */
  readonly file: string;
}

/** `none`: no article in a language that the map reads. Null: nobody could tell. */
export type WikiInfo = WikiArticle | { readonly none: true } | null;

const SENTENCES = 3;
const LONGEST = 430;
/** A sentence that is only a little longer stays whole. */
const TOLERATED = 440;
const SENTENCE_END = /(?<=[.!?])\s+(?=[A-ZÀ-ÖØ-Þ"„])/;

export const isWikidataId = (id: string | undefined): id is string => /^Q\d+$/.test(id ?? '');

export function shortExtract(text: string | undefined): string {
  const [first = '', ...more] = (text ?? '').replace(/\s+/g, ' ').trim().split(SENTENCE_END);
  let extract = first;
  for (const sentence of more.slice(0, SENTENCES - 1)) {
    if (extract.length + 1 + sentence.length > LONGEST) break;
    extract += ` ${sentence}`;
  }
  if (extract.length <= TOLERATED) return extract;
  return `${extract.slice(0, LONGEST).replace(/\s+\S*$/, '')}…`;
}

/** The page of a picture's file, from the picture's own address; empty where that tells none. */
export function filePageOf(
  source: string | undefined,
  { pictures, files, articles }: Pick<EncyclopediaSites, 'pictures' | 'files' | 'articles'>,
): string {
  const origin = pictures.find((host) => source?.startsWith(`${host}/`));
  const path = origin && source?.slice(origin.length);
  const [, project, name] =
    path?.match(/^\/wikipedia\/([a-z-]+)\/(?:thumb\/)?[\da-f]\/[\da-f]{2}\/([^/?#]+)/) ?? [];
  if (!name) return '';
  const site = project === 'commons' ? files : articles.replace('{lang}', project);
  return `${site}/wiki/File:${name}`;
}

const link = (url: string, text: string, cls = '') =>
  `<a${cls && ` class="${cls}"`} href="${escHtml(url)}" target="_blank" rel="noopener noreferrer">${escHtml(text)}</a>`;

/** `items` is the site that ids lead to. */
export function wikiHTML(info: WikiInfo, wd: string | undefined, items: string): string {
  if (!info || 'none' in info) {
    const words = info
      ? t('No Wikipedia article found for this place.')
      : t('The Wikipedia summary could not be loaded right now.');
    const item = isWikidataId(wd) ? link(`${items}/wiki/${wd}`, 'Wikidata') : '';
    return `<p class="ovc-n">${escHtml(words)}</p>${item && `<p class="ovc-src">${item}</p>`}`;
  }
  const { lang, title, extract, thumb, tw, th, page, file } = info;
  const size = tw && th ? ` width="${escHtml(tw)}" height="${escHtml(th)}"` : '';
  const picture = `<div class="ovc-wimg"><img src="${escHtml(thumb)}" alt="${escHtml(title)}"${size} decoding="async" referrerpolicy="no-referrer-when-downgrade"></div>`;
  const licence = file && ` (${link(file, t('file page and licence'))})`;
  return [
    thumb && picture,
    extract && `<p class="ovc-wx" lang="${escHtml(lang)}">${escHtml(extract)}</p>`,
    link(page, `Wikipedia (${lang.toUpperCase()})`, 'ovc-btn btn'),
    `<p class="ovc-src">${escHtml(labelled(t('Text')))}${link(page, 'Wikipedia')}, CC BY-SA.`,
    thumb &&
      `<span class="ovc-credit"> ${escHtml(labelled(t('Image')))}Wikipedia / Wikimedia Commons${licence}.</span>`,
    '</p>',
  ].join('');
}
