// The card of the line that was tapped. It keeps the line and what was read of it, since the map soon draws
// others.
import { h } from '../../core/dom.ts';
import type { PlaceOnMap } from '../../look/panel-room.ts';
import type { CardFrame } from '../../places/card/card-frame.ts';
import { indexOf, type LitLine } from '../line-glow.ts';
import { keepKnown, type LineFacts } from '../lines/line-facts.ts';
import type { DrawnLine } from '../lines/line-feature.ts';
import { type CardView, cardElements } from './card-view.ts';

export interface CardSubject {
  /** What kind of thing the card is about. */
  readonly heading: string;
  /** By the line's place in its layer; null for none there. */
  read(index: number): LineFacts<DrawnLine> | null;
  view(facts: LineFacts<DrawnLine>): CardView;
}

export interface OpenLineCard {
  readonly line: LitLine;
  /** Other ground has come, which may tell more. */
  refresh(): void;
}

/** Null for a line that has just gone. */
export function openLineCard(
  frame: Pick<CardFrame, 'open'>,
  line: LitLine,
  { heading, read, view }: CardSubject,
  {
    more,
    ...card
  }: { readonly at?: PlaceOnMap; readonly more: readonly Node[]; readonly ended: () => void },
): OpenLineCard | null {
  const first = read(indexOf(line));
  if (!first) return null;
  let facts = first;
  let shown = '';
  const head = h('div', 'ovc-head');
  const body = h('div', 'ovc-line');

  /** Writes only what says something new: a reader's place in the card stays. */
  function write(): void {
    const next = view(facts);
    const said = JSON.stringify(next);
    if (said === shown) return;
    shown = said;
    const elements = cardElements(next);
    head.replaceChildren(...elements.head);
    body.replaceChildren(...elements.body);
  }

  write();
  frame.open({ heading, head, more: [body, ...more], ...card });
  return {
    line,
    refresh() {
      const index = indexOf(line);
      const now = index < 0 ? null : read(index);
      if (now) facts = keepKnown(facts, now);
      write();
    },
  };
}
