// What the extras draw on the ground, and the notes under their rows. All of it comes after the map's first picture,
// as one piece of code.
import type { ExtraRow } from '../map/ports/extras.ts';
import type { OwnSigns } from './extra.ts';
import { createMapLines, type MapLines } from './map-lines.ts';
import { createMapSigns, type MapSigns } from './map-signs.ts';
import type { OverlaysApi } from './overlays.ts';
import type { Pass } from './passes/pass.ts';
import { createSkiPass, type SkiPass } from './passes/ski-pass.ts';
import { noteOf } from './row-notes.ts';
import type { Rows } from './rows.ts';

export interface DrawnParts {
  readonly rows: Pick<Rows, 'explain'>;
  readonly ownSigns: ReadonlyMap<ExtraRow, OwnSigns>;
  arePistesOn(): boolean;
}

export interface Drawn {
  readonly lines: MapLines;
  readonly signs: MapSigns;
  readonly skiPass: SkiPass;
}

/**
 * Makes the lines first, because the signs take their road files and lift news from them. The ski
 * pass comes last and reports each change back through its callback.
 */
export function createDrawn(
  api: Pick<OverlaysApi, 'lines' | 'signs' | 'skiPass' | 'onPass'>,
  { rows, ownSigns, arePistesOn }: DrawnParts,
): Drawn {
  const explain = (pass?: Pass | null) =>
    rows.explain((id) => noteOf(id, ownSigns.get(id)?.note, pass));
  // Gives the rows their notes at once, before any pass has been reported; the callback below
  // writes them again with the pass.
  explain();
  const lines = createMapLines(api.lines);
  return {
    lines,
    signs: createMapSigns({
      ...api.signs,
      ownSigns,
      roadFiles: lines.roadFiles,
      liftNews: lines.liftNews,
    }),
    skiPass: createSkiPass(api.skiPass, arePistesOn, (pass) => {
      // The lines have the new pass before the notes are rewritten and before the page hears of it
      // through `onPass`.
      lines.setPass(pass);
      explain(pass);
      api.onPass();
    }),
  };
}
