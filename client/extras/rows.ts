// The rows that switch the map's extras, each with a note that shows while it is on.
import { h } from '../core/dom.ts';
import { t } from '../core/language/i18n.ts';
import type { ExtraRow } from '../map/ports/extras.ts';

export interface RowTexts {
  readonly name: string;
  /** English in every language. */
  readonly note?: string;
  /** Said after the name to those who hear the page. */
  readonly hint?: string;
}

/** From the top. */
const ROWS = {
  winter: {
    name: 'Winter imagery',
    note: 'The winter orthophotos over the satellite picture where they exist (the summer picture elsewhere), and the winter colours of the Topo map where they exist.',
  },
  suggest: {
    name: 'Suggested tours',
    note: 'The best-scoring ski tours within 30 km of the view for the chosen day, from the forecast snow, melt and weather and filtered by the avalanche bulletin, each with a one-line reason. Not a recommendation and not a hazard rating. Beta.',
  },
  shadows: {
    name: 'Cast shadows',
    note: "The mountains' shadows for the selected day. Drag the sun round the date to change the time of day (that also turns this on); turn this off to go back to now.",
  },
  stations: {
    name: 'Stations',
    note: "Weather-station masts, coloured by the model's error there. Tap one for its error and season.",
  },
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

/** Fills the host; the answer paints the rows as their switches are. */
export function createRows(host: HTMLElement, { has, isOn, pressed }: RowsOptions): () => void {
  const rows = (Object.keys(ROWS) as RowId[]).filter(has).map((id) => {
    const { name, note, hint }: RowTexts = ROWS[id];
    const row = h('button', 'ov-row', t(name));
    row.type = 'button';
    row.role = 'switch';
    row.dataset.ov = id;
    if (hint) row.ariaLabel = `${t(name)}: ${t(hint)}`;
    row.addEventListener('click', () => pressed(id));
    return { id, row, note: note ? h('p', 'ov-note', t(note)) : null };
  });
  host.replaceChildren(...rows.flatMap(({ row, note }) => (note ? [row, note] : [row])));

  function paint(): void {
    for (const { id, row, note } of rows) {
      const on = isOn(id);
      row.classList.toggle('on', on);
      row.ariaChecked = String(on);
      if (note) note.hidden = !on;
    }
  }
  paint();
  return paint;
}
