// The rows that switch the map's extras, each with a note that shows while it is on.
import { h } from '../core/dom.ts';
import { t } from '../core/language/i18n.ts';
import type { ExtraRow } from '../map/ports/extras.ts';

interface RowTexts {
  readonly name: string;
  /** Said after the name to those who hear the page. */
  readonly hint?: string;
}

/** From the top. */
const ROWS = {
  pistes: { name: 'Ski areas & pistes' },
  tours: { name: 'Ski tours' },
  traverses: { name: 'Traverses' },
  winter: { name: 'Winter imagery' },
  suggest: { name: 'Suggested tours' },
  shadows: { name: 'Cast shadows' },
  webcams: { name: 'Webcams' },
  huts: { name: 'Huts' },
  roads: { name: 'Roads' },
  paths: { name: 'Hiking paths' },
  transit: { name: 'Bus & train' },
  wc: { name: 'Toilets' },
  stations: { name: 'Stations' },
  'lbl-peaks': { name: 'Peaks', hint: 'summits, passes and notches, valleys, glaciers, lakes' },
  'lbl-towns': { name: 'Towns', hint: 'towns and villages' },
} as const satisfies Partial<Record<ExtraRow, RowTexts>>;

export type RowId = keyof typeof ROWS;

export interface RowsOptions {
  /** Only what can be switched gets a row. */
  has(id: RowId): boolean;
  isOn(id: RowId): boolean;
  pressed(id: RowId): void;
}

export interface Rows {
  /** As their switches are. */
  paint(): void;
  /** The notes' words may come later than the rows. */
  explain(noteOf: (id: RowId) => readonly Node[]): void;
}

export function createRows(host: HTMLElement, { has, isOn, pressed }: RowsOptions): Rows {
  const rows = (Object.keys(ROWS) as RowId[]).filter(has).map((id) => {
    const { name, hint }: RowTexts = ROWS[id];
    const row = h('button', 'ov-row', t(name));
    row.type = 'button';
    row.role = 'switch';
    row.dataset.ov = id;
    if (hint) row.ariaLabel = `${t(name)}: ${t(hint)}`;
    row.addEventListener('click', () => pressed(id));
    return { id, row, note: h('div', 'ov-note') };
  });
  host.replaceChildren(...rows.flatMap(({ row, note }) => [row, note]));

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
