// What the cards of lines and signs are put together from.
import { h, outsideLink } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { SourceCredit } from '../tour-sources.ts';

export type Fact<Value = string> = readonly [label: string, value: Value];

/** Without those that say nothing. */
export const said = (facts: readonly Fact[]): Fact[] => facts.filter(([, value]) => value);

/** Mapped texts may run on for lines. */
export const cutShort = (text: string, longest: number): string =>
  text.length > longest ? `${text.slice(0, longest - 2)}…` : text;

/** A height that is read off the map; empty where it has none. */
export const aboutHeight = (groundM: number): string =>
  Number.isFinite(groundM) ? t('about {height} m', { height: number(Math.round(groundM)) }) : '';

/** A paragraph with its first words in bold. */
export type Warning = readonly [bold: string, text: string];

/** Without its elements, a list takes no room. */
const listed = (cls: string, parts: readonly Node[]): HTMLElement[] =>
  parts.length ? [h('div', cls, ...parts)] : [];

/** Large, two in a row. */
export const numberGrid = (facts: readonly Fact[]): HTMLElement[] =>
  listed(
    'nums',
    facts.map(([label, value]) => h('div', '', h('small', '', label), h('b', '', value))),
  );

export const factRows = (facts: readonly Fact<Node | string>[]): HTMLElement[] =>
  listed(
    'ovc-rows',
    facts.map(([label, value]) => h('div', 'kv', label, h('b', '', value))),
  );

export const warningBox = (warnings: readonly Warning[]): HTMLElement[] =>
  listed(
    'warnbox',
    warnings.map(([bold, text]) => h('p', '', bold && h('b', '', bold), ` ${text}`)),
  );

export const creditLine = (credits: readonly SourceCredit[]): HTMLElement =>
  h(
    'p',
    'ovc-src',
    ...credits.flatMap(({ text, href }, i) => [
      i ? ' · ' : '',
      href ? outsideLink(href, text) : text,
    ]),
  );
