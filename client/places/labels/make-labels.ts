// The label engine on the page.
import { onFontLoad } from '../../core/font-loads.ts';
import { browserRuntime } from '../../core/runtime.ts';
import type { MakeLabels } from '../../map/ports/labels.ts';
import { Labels } from './engine.ts';
import { pageSheet } from './label-sheet.ts';
import './labels.css';

export const makeLabels: MakeLabels = (container, camera, heightAt, groundRevision) => {
  const coarse = matchMedia('(pointer: coarse)');
  const labels = new Labels({
    camera,
    heightAt,
    groundRevision,
    sheet: pageSheet(container, browserRuntime),
    clock: browserRuntime,
    // Read at each call, so a change of pointer counts without a new engine.
    isCoarse: () => coarse.matches,
  });
  // Widths measured before a font loads are those of its fallback. The map sets poke only once it
  // has the engine, so a font may come before there is one.
  onFontLoad(() => {
    labels.forgetSizes();
    labels.poke?.();
  });
  return labels;
};
