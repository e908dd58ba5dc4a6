// Every extra of the map that a reader can switch. Rows, notes and shortcuts are drawn from this list.
import type { ExtraRow } from '../map/ports/extras.ts';
import { type Extra, GROUPS } from './extra.ts';
import { HUTS } from './huts/extra.ts';
import { PISTES, TOURS, TRAVERSES } from './lines/extra.ts';
import { PEAKS, SHADOWS, STATIONS, SUGGESTED_TOURS, TOWNS, WINTER } from './of-page.ts';
import { PATHS, ROADS } from './roads/extra.ts';
import { STOPS } from './stops/extra.ts';
import { TOILETS } from './toilets/extra.ts';
import { WEBCAMS } from './webcams/extra.ts';

/**
 * By their words in the address, which `OV_DEFAULT` lists with their usual states. Within its group, a row stands where
 * it stands here.
 */
export const EXTRAS = {
  pistes: PISTES,
  tours: TOURS,
  traverses: TRAVERSES,
  suggest: SUGGESTED_TOURS,
  winter: WINTER,
  shadows: SHADOWS,
  transit: STOPS,
  roads: ROADS,
  paths: PATHS,
  huts: HUTS,
  wc: TOILETS,
  webcams: WEBCAMS,
  stations: STATIONS,
  'lbl-peaks': PEAKS,
  'lbl-towns': TOWNS,
} as const satisfies Readonly<Record<Exclude<ExtraRow, 'lbl-ski'>, Extra>>;

export type RowId = keyof typeof EXTRAS;

export type DrawnBy<Who extends Extra['drawn']> = {
  [Id in RowId]: (typeof EXTRAS)[Id]['drawn'] extends Who ? Id : never;
}[RowId];

export const ROWS: readonly (readonly [RowId, Extra])[] = Object.entries(EXTRAS) as [
  RowId,
  Extra,
][];

export const GOODIE_GROUPS = GROUPS.map((title) => ({
  title,
  ids: ROWS.filter(([, { group }]) => group === title).map(([id]) => id),
}));
