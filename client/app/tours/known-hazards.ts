// The hazards that sources know of on the way of the tour on the map, whoever draws it or looks at it: a list for its
// panels, and outlines on the map. They are read from the published network alone, and again for as long as some could
// not be.
import type { KnownHazards } from '../../editor/hazards/hazard-source.ts';
import {
  boxOfLine,
  type HazardFeature,
  hazardsCrossed,
  loadHazardTiles,
  tilesForBox,
} from '../../extras/graph/crossed-hazards.ts';
import { TG_ROOT, tourgraphRegion } from '../../extras/graph/graph-files.ts';
import type { Overlays } from '../../extras/overlays.ts';
import { regionOfLon } from '../../geo/regions.ts';
import type { DataRoots, ShellContext } from '../shell-context.ts';
import { type ReadFile, untilWhole } from './whole-read.ts';

export function createKnownHazards(
  { runtime, roots }: Pick<ShellContext, 'runtime'> & { roots: Pick<DataRoots, 'SITE'> },
  onMap: Overlays['hazards'],
  changed: () => void,
  readFile?: ReadFile,
): KnownHazards {
  let followed = '';
  /** Read around the line before: whoever leads it around one of them is not to lose sight of the others. */
  let near: readonly HazardFeature[] = [];
  /** Those that all of `near` was read from: nobody who draws on there waits for them again, or needs a signal. */
  let tilesRead: readonly string[] = [];
  let outlined = '';
  let told: KnownHazards['told'] = {};

  return {
    get told() {
      return told;
    },

    follow(lines) {
      const way = JSON.stringify(lines);
      if (way === followed) return;
      followed = way;
      const legs = structuredClone(lines); // the editor may bend its own in the meantime
      const box = boxOfLine(legs.flat());
      const tiles = box ? tilesForBox(box) : [];

      /** True when that is news. */
      function learn(areHazardsUnread = false): boolean {
        const hazards = hazardsCrossed(near, legs).map((hazard) => ({ kind: '', ...hazard }));
        const ids = hazards.map(({ id }) => id);
        const isOther = ids.join() !== outlined;
        const isNews = isOther || areHazardsUnread !== told.areHazardsUnread;
        told = { hazards, areHazardsUnread };
        outlined = ids.join();
        if (isOther && box && ids.length) onMap.showHazardsFor(box, ids);
        else if (isOther) onMap.hideHazards();
        return isNews;
      }

      if (!box || tiles.every((tile) => tilesRead.includes(tile))) {
        learn(box !== null && !tiles.length); // it reaches too far for any to be asked for
        return;
      }
      learn(told.areHazardsUnread);
      const base = `${roots.SITE}/${TG_ROOT}/${tourgraphRegion(regionOfLon(box[0])) ?? ''}/`;
      const isWanted = () => followed === way;
      const tell = (areHazardsUnread = told.areHazardsUnread) => {
        if (isWanted() && learn(areHazardsUnread)) changed();
      };

      const read = async (fetchJSON: ReadFile) => {
        const found = await loadHazardTiles(box, fetchJSON, base);
        if (!isWanted()) return;
        [near, tilesRead] = [found, []];
        tell();
      };

      untilWhole(read, { clock: runtime, isWanted, failed: () => tell(true) }, readFile)
        .then(() => {
          if (isWanted()) tilesRead = tiles;
          tell(false);
        })
        .catch(() => {}); // nobody waits for them any more
    },
  };
}
