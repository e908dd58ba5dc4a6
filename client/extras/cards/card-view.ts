// What the card of a line says, as plain texts, and how it stands on the page.
import { h } from '../../core/dom.ts';
import type { PassVerdict } from '../../map/ports/labels.ts';
import { passVerdict } from '../../places/card/pass-verdict.ts';
import type { LineStyle } from '../lines/line-style.ts';
import { swatch } from '../swatch.ts';
import type { SourceCredit } from '../tour-sources.ts';
import {
  creditLine,
  type Fact,
  factRows,
  numberGrid,
  type Warning,
  warningBox,
} from './card-parts.ts';

/**
 * Keep this to plain data. `openLineCard` compares views by their JSON to see whether anything new
 * is said, and a node or a function in here would change without being noticed.
 */
export interface CardView {
  readonly title: string;
  readonly subtitle: string;
  readonly style: LineStyle;
  readonly numbers: readonly Fact[];
  readonly rows: readonly Fact[];
  /** What the chosen ski pass says. */
  readonly pass?: PassVerdict | null;
  readonly warning: readonly Warning[];
  /**
   * Gets its paragraph even when empty, unlike numbers, rows and warnings, which take no room
   * then.
   */
  readonly note: string;
  readonly credits: readonly SourceCredit[];
}

/**
 * Makes new elements at each call and touches nothing on the page; the caller puts them in place.
 * Head and body are apart because the card's frame takes them separately. A pass that is null or
 * missing adds no element.
 */
export function cardElements(view: CardView): {
  readonly head: readonly HTMLElement[];
  readonly body: readonly HTMLElement[];
} {
  const { title, subtitle, style, numbers, rows, pass, warning, note, credits } = view;
  return {
    head: [h('h2', '', title), h('small', 'ovc-kind', swatch(style), subtitle)],
    body: [
      ...numberGrid(numbers),
      ...factRows(rows),
      ...(pass ? [passVerdict(pass)] : []),
      ...warningBox(warning),
      h('p', 'hint', note),
      creditLine(credits),
    ],
  };
}
