// What one looks up beside a tour on show, or a measured line, closes before it does.
import type { ShellContext } from '../shell-context.ts';

type BesideTour = Pick<ShellContext, 'closeSheets' | 'neighbours' | 'overlays'>;

/** False when there is nothing beside one. */
export function closeBesideTour({ closeSheets, neighbours, overlays }: BesideTour): boolean {
  if (!overlays.open.has('sheetMeasure') || overlays.open.size < 2) return false;
  neighbours.spot.closeReadout();
  neighbours.mapOv.closeCard();
  neighbours.search.close();
  closeSheets('sheetMeasure');
  return true;
}
