// A row of the panels that tell a line's numbers.
import { h } from '../core/dom.ts';

/** The qualifier says in small how the values are meant; empty for none. */
export const row = (label: string, qualifier: string, ...values: readonly string[]): HTMLElement =>
  h(
    'div',
    'kv',
    h('span', '', label, qualifier && h('small', '', ` ${qualifier}`)),
    h('b', '', values.join(' · ')),
  );
