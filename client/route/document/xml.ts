// The little XML that tour files need. It works without a page, in workers too, and lets pass what the
// browser's own reader refuses, such as a bare "&" or a prefix that was never declared.
import { escHtml, unescapeMarkup } from '../../core/markup.ts';

export interface XmlElement {
  /** Without its prefix. */
  readonly name: string;
  /** As they are written. */
  readonly attributes: string;
  /** Its own, without that of the elements inside, as it is written: for `textOf`. */
  written: string;
  /** Its place among all elements of the file, and where those inside it end. */
  readonly at: number;
  end: number;
}

const TOKEN =
  /<(?:!--[\s\S]*?--|\?[\s\S]*?\?|!DOCTYPE[^[>]*(?:\[[^\]]*\]\s*)?)>|<!\[CDATA\[([\s\S]*?)\]\]>|<\/([^\s<>]+)\s*>|<([^\s<>/!?]+)((?:\s+[^\s<>/=]+\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>/y;

/** All elements in the order of the file, the root first; null for what is not XML. */
export function readXml(source: string): XmlElement[] | null {
  const all: XmlElement[] = [];
  const open: { tag: string; element: XmlElement }[] = [];
  let at = 0;
  while (at < source.length) {
    const next = source.indexOf('<', at);
    const text = next === at ? '' : source.slice(at, next < 0 ? undefined : next);
    if (text.trim()) {
      const inside = open.at(-1);
      if (!inside) return null;
      inside.element.written += text;
    }
    if (next < 0) break;

    TOKEN.lastIndex = next;
    const token = TOKEN.exec(source);
    if (!token) return null;
    at = TOKEN.lastIndex;
    const [, verbatim, closed, opened, attributes, empty] = token;
    if (verbatim && open.length) open.at(-1)!.element.written += verbatim.replaceAll('&', '&amp;');
    if (closed) {
      const last = open.pop();
      if (last?.tag !== closed) return null;
      last.element.end = all.length;
    }
    if (opened) {
      if (all.length && !open.length) return null;
      const name = opened.slice(opened.indexOf(':') + 1);
      const element = { name, attributes, written: '', at: all.length, end: all.length + 1 };
      all.push(element);
      if (!empty) open.push({ tag: opened, element });
    }
  }
  return all.length && !open.length ? all : null;
}

/** Most texts of a file are never asked for. */
export const textOf = ({ written }: XmlElement): string => unescapeMarkup(written);

/** The elements of that name inside another, however deep. */
export function inside(all: readonly XmlElement[], outer: XmlElement, name: string): XmlElement[] {
  const found: XmlElement[] = [];
  for (let i = outer.at + 1; i < outer.end; i++) if (all[i].name === name) found.push(all[i]);
  return found;
}

/** The first of them. */
export function firstInside(
  all: readonly XmlElement[],
  outer: XmlElement,
  name: string,
): XmlElement | undefined {
  for (let i = outer.at + 1; i < outer.end; i++) if (all[i].name === name) return all[i];
  return undefined;
}

/** The first that lies right in another, not deeper. */
export function childOf(
  all: readonly XmlElement[],
  outer: XmlElement,
  name: string,
): XmlElement | undefined {
  for (let i = outer.at + 1; i < outer.end; i = all[i].end) if (all[i].name === name) return all[i];
  return undefined;
}

const ATTRIBUTE = /([^\s=]+)\s*=\s*("[^"]*"|'[^']*')/g;

export function attribute({ attributes }: XmlElement, name: string): string | undefined {
  ATTRIBUTE.lastIndex = 0;
  for (let found = ATTRIBUTE.exec(attributes); found; found = ATTRIBUTE.exec(attributes)) {
    if (found[1] === name) return unescapeMarkup(found[2].slice(1, -1));
  }
  return undefined;
}

/** Safe between tags and in attributes, without the characters that XML cannot hold. */
export const escXml = (text: string): string =>
  escHtml(text.replace(/[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu, ''));
