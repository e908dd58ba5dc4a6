// How the card of a sign stands on the page.
import { h, outsideLink } from '../../core/dom.ts';
import { type SignFace, signPicture } from '../signs/sign-face.ts';
import type { SignCard } from '../signs/sign-layer.ts';
import type { SourceCredit } from '../tour-sources.ts';
import {
  creditLine,
  type Fact,
  factRows,
  numberGrid,
  type Warning,
  warningBox,
} from './card-parts.ts';

export interface Link {
  readonly text: string;
  readonly href: string;
}

export interface SignCardView {
  /** What kind of card it is. */
  readonly heading: string;
  readonly title: string;
  readonly subtitle: string;
  readonly face: SignFace;
  readonly numbers?: readonly Fact[];
  readonly rows?: readonly Fact<string | Link>[];
  /** What there is, in a word each. */
  readonly tags?: readonly string[];
  readonly texts?: readonly string[];
  readonly buttons?: readonly Link[];
  readonly warning: readonly Warning[];
  readonly credits: readonly SourceCredit[];
}

/**
 * Replaces each link value by the element that `outsideLink` makes and hands strings on unchanged,
 * so that `factRows` gets only finished values. Labels and the order of the rows stay as they are.
 */
export const linkedRows = (rows: readonly Fact<string | Link>[]): HTMLElement[] =>
  factRows(
    rows.map(([label, value]) => [
      label,
      typeof value === 'string' ? value : outsideLink(value.href, value.text, 'link'),
    ]),
  );

/** `own` stands after the facts. */
export function signCard(view: SignCardView, own: readonly Node[] = []): SignCard {
  // Lists that a view leaves out count as empty, so the steps below can spread and measure them
  // without asking. `warning` and `credits` have no such default: each view must bring them, if
  // only as empty lists.
  const { heading, title, subtitle, face, numbers = [], rows = [], tags = [] } = view;
  const { texts = [], buttons = [], warning, credits } = view;
  // The order here is the order on the card. Without tags or buttons the condition leaves `false`
  // in the list instead of an empty box, so `h` has to accept `false` among its children.
  const body = [
    ...numberGrid(numbers),
    ...linkedRows(rows),
    tags.length > 0 && h('div', 'ovc-tags', ...tags.map((tag) => h('span', 'tag', tag))),
    ...texts.map((text) => h('p', 'ovc-n', text)),
    buttons.length > 0 &&
      h(
        'div',
        'ovc-buttons',
        ...buttons.map(({ href, text }) => outsideLink(href, text, 'ovc-btn btn')),
      ),
    ...own,
    ...warningBox(warning),
    creditLine(credits),
  ];
  return {
    heading,
    head: h(
      'div',
      'ovc-head',
      h('h2', '', title),
      h('small', 'ovc-kind', signPicture(face), subtitle),
    ),
    more: [h('div', 'ovc-line', ...body)],
  };
}
