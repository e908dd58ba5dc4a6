// A tour's title, and the file name made from it.
import { asText } from '../../core/foreign-json.ts';
import { timeStamp } from './new-route.ts';
import { EXT, type TourDocument } from './types.ts';

/** Letters that do not come apart into a plain one and its accent. */
const FOLDED: Readonly<Record<string, string>> = {
  ß: 'ss',
  æ: 'ae',
  œ: 'oe',
  ø: 'o',
  Ø: 'o',
  đ: 'd',
  Đ: 'd',
  ł: 'l',
  Ł: 'l',
};

/** Whether the title follows the route; one that a person typed is left alone. */
export function titleIsAuto({ velmora: { titleAuto, title } }: TourDocument): boolean {
  return titleAuto ?? !asText(title).trim();
}

/** An empty title hands the tour back to be named from its route. */
export function setTitle(document: TourDocument, title = '', auto = false): TourDocument {
  const header = document.velmora;
  header.title = title.trim();
  header.titleAuto = auto || !header.title;
  return document;
}

/** Safe in file systems and addresses; long titles end with a whole word. */
export function slug(title: unknown): string {
  const text = asText(title)
    .replace(/[ßæœøØđĐłŁ]/g, (letter) => FOLDED[letter])
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-|-$/g, '');
  const [words = text.slice(0, 60)] = /^.{1,60}(?=-|$)/.exec(text) ?? [];
  return words;
}

export const fileName = (document: TourDocument, extension = EXT, nowMs = Date.now()): string =>
  (slug(document.velmora.title) || `tour-${timeStamp(nowMs).slice(0, 10)}`) + extension;
