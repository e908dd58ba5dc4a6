// What an extra of the map says of itself, in its own folder. `all.ts` lists them.
import type { MapSheet } from '../places/map-sheets.ts';
import type { LineStyle } from './lines/line-style.ts';
import type { SignFace } from './signs/sign-face.ts';
import type { SignHost, SignKind } from './signs/sign-layer.ts';

/** Columns of the layers box. */
export const GROUPS = [
  'Ski',
  'Light and imagery',
  'Getting there',
  'Places',
  'Weather and names',
] as const;

/** Pressed together with Shift. */
export interface ExtraKey {
  readonly digit: 0 | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9;
  /** Completes "show or hide the" on the English help page. */
  readonly what: string;
  /** Where the row's name would say too little. */
  readonly name?: string;
}

/** Stands under the row while it is on. */
export interface Note {
  readonly samples?: readonly (readonly [name: string, look: LineStyle | SignFace])[];
  /** Read at a glance; the others once somebody asks for more. */
  readonly short: string;
  readonly more?: readonly string[];
}

export interface OwnSigns {
  readonly note: Note;
  createSigns(host: SignHost, sheet: MapSheet): SignKind;
}

export interface Extra {
  readonly name: string;
  /** Said after the name to those who hear the page. */
  readonly hint?: string;
  readonly group: (typeof GROUPS)[number];
  readonly key?: ExtraKey;
  /**
   * Signs that nobody asks for by name come by this function, once the map's first picture is there. The others are
   * made by the page, by `map-lines.ts` or by `map-signs.ts`.
   */
  readonly drawn: 'page' | 'lines' | 'signs' | (() => Promise<OwnSigns>);
}
