// What one looks up beside a tour on show or in the editor, or a measured line, closes before it does.
import type { ShellContext } from '../shell-context.ts';
import { BELOW } from './overlay-entry.ts';

type BesideTour = Pick<ShellContext, 'closeSheets' | 'neighbours' | 'overlays'>;

/** False when there is nothing beside one. */
export function closeBesideTour({ closeSheets, neighbours, overlays }: BesideTour): boolean {
  const { open } = overlays;
  if (!BELOW.some((id) => open.has(id))) return false;
  const before = open.size;
  neighbours.spot.closeReadout();
  neighbours.mapOv.closeCard();
  neighbours.search.close();
  closeSheets(BELOW);
  return open.size < before;
}
