// The rows that switch the map's extras, in columns, each with a note that shows while it is on.
import { h } from '../core/dom.ts';
import { t } from '../core/language/i18n.ts';
import { EXTRAS, GOODIE_GROUPS, type RowId } from './all.ts';
import type { Extra } from './extra.ts';

export interface RowsOptions {
  isOn(id: RowId): boolean;
  pressed(id: RowId): void;
}

export interface Rows {
  /** As their switches are. */
  paint(): void;
  /** The notes' words may come later than the rows. */
  explain(noteOf: (id: RowId) => readonly Node[]): void;
}

export function createRows(host: HTMLElement, { isOn, pressed }: RowsOptions): Rows {
  const rows: { id: RowId; row: HTMLElement; note: HTMLElement }[] = [];

  /** A row's note stays with it. */
  function cellOf(id: RowId): HTMLElement {
    const { name, hint }: Extra = EXTRAS[id];
    const row = h('button', 'ov-row', t(name));
    row.role = 'switch';
    row.dataset.ov = id;
    if (hint) row.ariaLabel = `${t(name)}: ${t(hint)}`;
    row.addEventListener('click', () => pressed(id));
    const note = h('div', 'ov-note');
    rows.push({ id, row, note });
    return h('div', 'gp-cell', row, note);
  }

  for (const { title, ids } of GOODIE_GROUPS) {
    host.append(h('section', 'gp-col', h('h3', '', t(title)), ...ids.map(cellOf)));
  }

  function paint(): void {
    for (const { id, row, note } of rows) {
      const on = isOn(id);
      row.classList.toggle('on', on);
      row.ariaChecked = String(on);
      note.hidden = !on || !note.hasChildNodes();
    }
  }
  paint();
  return {
    paint,
    explain(noteOf) {
      for (const { id, note } of rows) note.replaceChildren(...noteOf(id));
      paint();
    },
  };
}
