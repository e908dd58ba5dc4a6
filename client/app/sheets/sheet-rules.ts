// What panels mean for the page around them, and presses for the panels. Pure.
import type { PanelPress } from '../../spot/host.ts';
import type { SheetId } from '../page-elements.ts';
import { SHEETS } from './sheet-table.ts';

export interface OpenSheet {
  readonly id: SheetId;
  /** The spot's low form on phones. */
  readonly peek: boolean;
}

/** By which the page knows a panel's row in the table. */
export function sheetClasses(id: SheetId): Readonly<Record<string, boolean>> {
  const { desktop, isPlain = false } = SHEETS[id];
  return { lpanel: desktop !== 'over', mpanel: desktop === 'left', 'g-plain': isPlain };
}

export const isLeftPanel = (id: SheetId, isPhone: boolean): boolean =>
  !isPhone && SHEETS[id].desktop === 'left';

/** Whether the map behind it is out of reach. */
export function isModalSheet({ id, peek }: OpenSheet, isPhone: boolean): boolean {
  const { desktop, behind } = SHEETS[id];
  return behind !== 'live' && (isPhone ? !peek : desktop === 'over');
}

/** Of an open panel. */
export function isClosedBy(press: PanelPress, sheet: OpenSheet, isPhone: boolean): boolean {
  // Only a press from before it opened gets past the scrim.
  if (isModalSheet(sheet, isPhone)) return press === 'mapPress';
  const row = SHEETS[sheet.id];
  return row.desktop !== 'over' && row.closedBy.includes(press);
}

/**
 * Whether an open panel stays while another one opens or, without a `next`, while somebody searches or looks elsewhere on
 * the map. A tour on show outlasts all but the editor: nobody who looks something up on the way, or reports what lies
 * there, is to lose the line. Else, what one works on at the map's edge goes on below whatever lies over the map for a
 * moment, and a place's card tells of the day that is chosen from the list.
 */
export function staysOpen(id: SheetId, next: SheetId | undefined, isTourOnShow: boolean): boolean {
  if (id === 'sheetMeasure' && isTourOnShow) return next !== 'sheetTour';
  if (!next) return false;
  if (id === 'sheetSpot' && next === 'sheetDates') return true;
  const [open, opening] = [SHEETS[id], SHEETS[next]];
  const isAtEdge = open.behind === 'live' && open.desktop !== 'over';
  return isAtEdge && opening.desktop === 'over' && opening.behind !== 'live';
}

export interface PageLook {
  readonly scrim: { readonly on: boolean; readonly clear: boolean };
  /** Classes of the page's body. */
  readonly body: Readonly<Record<string, boolean>>;
}

export function pageLook(open: readonly OpenSheet[], isPhone: boolean): PageLook {
  const modal = open
    .filter((sheet) => isModalSheet(sheet, isPhone))
    .map(({ id }) => (isPhone ? SHEETS[id].behind : 'dimmed'));
  const isOpen = (id: SheetId) => open.some((sheet) => sheet.id === id);
  const hasDrawer = open.some(({ id }) => isLeftPanel(id, isPhone));
  return {
    scrim: { on: modal.length > 0, clear: modal.length > 0 && !modal.includes('dimmed') },
    body: {
      'sheet-open': modal.some((behind) => behind !== 'named'),
      'lpanel-open': hasDrawer,
      'menu-open': hasDrawer,
      'dock-l': !isPhone && isOpen('sheetTour'),
      'dock-b': !isPhone && (isOpen('sheetTour') || isOpen('sheetMeasure')),
      // One is seen at a time there.
      'measure-sheet': isPhone && open.length === 1 && isOpen('sheetMeasure'),
      'spot-peek': isPhone && open.some(({ peek }) => peek),
    },
  };
}
