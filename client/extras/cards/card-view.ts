// What the card of a line says, as plain texts, and how it stands on the page.
import { h } from '../../core/dom.ts';
import type { LineStyle } from '../lines/line-style.ts';
import { swatch } from '../swatch.ts';
import type { SourceCredit } from '../tour-sources.ts';

type Fact = readonly [label: string, value: string];

export interface CardView {
  readonly title: string;
  readonly subtitle: string;
  readonly style: LineStyle;
  /** Large, two in a row. */
  readonly numbers: readonly Fact[];
  readonly rows: readonly Fact[];
  /** Paragraphs, each with its first words in bold. */
  readonly warning: readonly (readonly [bold: string, text: string])[];
  readonly note: string;
  readonly credits: readonly SourceCredit[];
}

export function cardElements(view: CardView): {
  readonly head: readonly HTMLElement[];
  readonly body: readonly HTMLElement[];
} {
  const { title, subtitle, style, numbers, rows, warning, note, credits } = view;
  const large = numbers.map(([label, value]) =>
    h('div', '', h('small', '', label), h('b', '', value)),
  );
  const small = rows.map(([label, value]) => h('div', 'kv', label, h('b', '', value)));
  const paragraphs = warning.map(([bold, text]) =>
    h('p', '', bold && h('b', '', bold), ` ${text}`),
  );
  return {
    head: [h('b', '', title), h('small', 'ovc-kind', swatch(style), subtitle)],
    body: [
      h('div', 'nums', ...large),
      ...(small.length ? [h('div', 'ovc-rows', ...small)] : []),
      ...(paragraphs.length ? [h('div', 'warnbox', ...paragraphs)] : []),
      h('p', 'hint', note),
      h('p', 'ovc-src', ...credits.flatMap(credit)),
    ],
  };
}

function credit({ text, href }: SourceCredit, i: number): (Node | string)[] {
  const between = i ? [' · '] : [];
  if (!href) return [...between, text];
  const link = h('a', '', text);
  link.href = href;
  link.target = '_blank';
  link.rel = 'noopener noreferrer';
  return [...between, link];
}
