// Which brushes have a button. B has one once somebody asked for it, or the tour has some of it.
import { cssColour } from '../../extras/swatch.ts';
import { brushOf, brushVariant, strokes } from '../../route/document/read.ts';
import type { Brush } from '../../route/document/types.ts';
import { BRUSH_HEX } from '../brush/paint-material.ts';
import type { EditorState } from '../state.ts';

export const brushColour = (brush: Brush): string => cssColour(BRUSH_HEX[brush]);

export interface Brushes {
  isShown(brush: Brush): boolean;
  /** The tour has some of it. */
  isUsed(brush: Brush): boolean;
  /** For as long as the page lives: an undone stroke takes no button away. */
  reveal(): void;
}

export function createBrushes(state: EditorState): Brushes {
  let isRevealed = false;
  const isUsed = (brush: Brush) =>
    strokes(state.doc).some((stroke) => brushOf(stroke) === brush) ||
    brushVariant(state.doc, brush) !== undefined;
  return {
    isUsed,
    isShown: (brush) => brush === 'A' || (brush === 'B' && isRevealed) || isUsed(brush),
    reveal() {
      isRevealed = true;
    },
  };
}
