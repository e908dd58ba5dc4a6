// Heights on the contour lines of the topographic map.
import { browserRuntime, type Clock } from '../../core/runtime.ts';
import { WINDOWS } from '../../core/windows.ts';
import type { TopoLabels, TopoLabelsOptions } from '../../map/ports/name-layers.ts';
import { type Anchors, createAnchors } from './anchors.ts';
import { createNumberPainter, type NumberPainter } from './draw.ts';
import { noNumbers } from './number-state.ts';

export function createTopoLabels(
  options: TopoLabelsOptions,
  clock: Clock = browserRuntime,
): TopoLabels & Anchors & NumberPainter {
  // The anchors and the painter get this same object, so what one writes there the other reads. A
  // state for each would cut them apart.
  const state = noNumbers();
  const phone = matchMedia(WINDOWS.phone);
  const isPhone = () => phone.matches;
  const anchors = createAnchors({ ...options, clock, isPhone }, state);
  const painter = createNumberPainter({ ...options, clock, isPhone }, state);
  return {
    ...anchors,
    draw: painter.draw,
    // Stays a getter so that each read asks the painter afresh; a plain property would keep the
    // value from when the labels were created.
    get shown() {
      return painter.shown;
    },
  };
}
