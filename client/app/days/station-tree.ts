// The menu's switch for the forecast that snow stations have corrected.
import { language } from '../../core/language/i18n.ts';
import type { CorrectedTree } from '../../forecast/corrected-tree.ts';
import type { ShellContext } from '../shell-context.ts';
import { chosenDay } from './new-forecast.ts';
import { treeDescription, treeStatus } from './tree-words.ts';

/** How often a tree that comes late looks whether the first day is drawn. */
const FIRST_DAY_MS = 500;

export interface StationTree {
  /** It does nothing until the tree has answered, or failed to. */
  toggleIngest(): void;
  paintIngest(): void;
}

export function createStationTree(
  ctx: ShellContext,
  tree: CorrectedTree,
  invalidateDateList: () => void,
): StationTree {
  const { $, S, runtime } = ctx;
  const ownDescription = $('ingestDesc').textContent;

  /** Makes the rows anew and shows the chosen day as they have it. */
  function reIngest(): void {
    if (!S.current || !S.rows.length) return;
    // The loading screen would lift before any snow is there.
    if (S.firstPass) {
      runtime.after(FIRST_DAY_MS, reIngest);
      return;
    }
    const date = S.rows[chosenDay(ctx)]?.date;
    tree.layRows(S.current);
    invalidateDateList();
    ctx.neighbours.spot.forgetAnswers();
    const index = S.rows.findIndex((row) => row.date === date);
    void ctx.setDate(index, { fromUser: false });
    ctx.map.poke();
  }

  function paintIngest(): void {
    if (S.isCovered) return; // nobody reads it behind the loading screen
    const { ingest, ingestMissing, ingestOn } = tree;
    const isActive = tree.ingestActive();
    $('ingestRow').hidden = !ingest && !ingestMissing;
    $('ingestShow').ariaChecked = String(ingest ? isActive : ingestOn);
    const info = ingest?.info ?? null;
    $('ingestDesc').textContent = treeDescription(info, language) ?? ownDescription;
    const row = isActive ? ctx.env.row() : null;
    $('ingestThrough').textContent = treeStatus({
      info,
      ageH: ingest?.ageH ?? 0,
      isWanted: ingestOn,
      isDayCorrected: row && row.fineSt !== undefined && row.fine === row.fineSt,
    });
  }

  tree.onNews(() => {
    paintIngest();
    if (tree.ingest && tree.ingestOn) reIngest();
  });

  return {
    paintIngest,

    toggleIngest() {
      if (!tree.ingest && !tree.ingestMissing) return;
      tree.setIngest(!tree.ingestOn);
      paintIngest();
      reIngest();
    },
  };
}
