// The hazards that sources know of on the way of the tour on show, whoever drew it: a list for its panel, and outlines
// on the map. They are read from the published network alone, and again for as long as some could not be.
import {
  boxOfLine,
  hazardsCrossed,
  loadHazardTiles,
  tilesForBox,
} from '../../extras/graph/crossed-hazards.ts';
import { TG_ROOT, tourgraphRegion } from '../../extras/graph/graph-files.ts';
import type { Overlays } from '../../extras/overlays.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { regionOfLon } from '../../geo/regions.ts';
import type { TourViewRecord } from '../../tour/view/tour-record.ts';
import type { DataRoots, ShellContext } from '../shell-context.ts';
import { type ReadFile, untilWhole } from './whole-read.ts';

type ToldHazards = Pick<TourViewRecord, 'hazards' | 'areHazardsUnread'>;

export interface KnownHazards {
  readonly told: ToldHazards;
  /** One line for each leg, none for no tour. Whatever was told of other lines is taken back. */
  follow(lines: readonly (readonly LonLat[])[]): void;
}

export function createKnownHazards(
  { runtime, roots }: Pick<ShellContext, 'runtime'> & { roots: Pick<DataRoots, 'SITE'> },
  onMap: Overlays['hazards'],
  changed: () => void,
  readFile?: ReadFile,
): KnownHazards {
  let followed = '';
  let told: ToldHazards = {};

  return {
    get told() {
      return told;
    },

    follow(lines) {
      const way = JSON.stringify(lines);
      if (way === followed) return;
      followed = way;
      told = {};
      onMap.hideHazards();
      const box = boxOfLine(lines.flat());
      if (!box) return;
      if (!tilesForBox(box).length) {
        told = { areHazardsUnread: true }; // it reaches too far for any to be asked for
        return;
      }
      const legs = structuredClone(lines); // the editor may bend its own in the meantime
      const base = `${roots.SITE}/${TG_ROOT}/${tourgraphRegion(regionOfLon(box[0])) ?? ''}/`;
      const isWanted = () => followed === way;

      function tell(more: ToldHazards): void {
        if (!isWanted()) return;
        told = { ...told, ...more };
        changed();
      }

      const read = async (fetchJSON: ReadFile) => {
        const crossed = hazardsCrossed(await loadHazardTiles(box, fetchJSON, base), legs);
        if (!isWanted()) return;
        const ids = crossed.map(({ id }) => id);
        if (ids.length) onMap.showHazardsFor(box, ids);
        tell({ hazards: crossed.map((hazard) => ({ kind: '', ...hazard })) });
      };

      const failed = () => tell({ areHazardsUnread: true });
      untilWhole(read, { clock: runtime, isWanted, failed }, readFile)
        .then(() => tell({ areHazardsUnread: false }))
        .catch(() => {}); // nobody waits for them any more
    },
  };
}
