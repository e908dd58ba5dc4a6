// What the chosen ski pass says, as a card shows it.
import { h } from '../../core/dom.ts';
import type { PassVerdict } from '../../map/ports/labels.ts';

export const passVerdict = ({ access, text, note, caution, source }: PassVerdict): HTMLElement =>
  h(
    'div',
    `ovc-pass ${access}`,
    h('b', '', text),
    note && h('p', '', note),
    caution && h('p', 'hint', caution),
    source && h('p', 'hint', source),
  );
