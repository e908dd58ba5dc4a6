// Follows the window: its size, and the border between the layouts of phones and desktops.
import type { LayersSheet } from '../sheets/layers-sheet.ts';
import type { ShellContext } from '../shell-context.ts';

export interface LayoutParts {
  readonly layersSheet: Pick<LayersSheet, 'refresh'>;
  /** The rows of the map's extras go where the layout has them. */
  placeLayerNodes(): void;
  closeLayerPops(): void;
}

export function createLayout(ctx: ShellContext, parts: LayoutParts): void {
  const { $, mqPhone } = ctx;
  const root = document.documentElement;
  let wasPhone = mqPhone.matches;

  function syncPanelVars(): void {
    const bottoms = (['top', 'topleft'] as const).map((id) => $(id).getBoundingClientRect().bottom);
    // Both are read before either is written, which has the whole page styled anew.
    for (const [at, name] of ['--topB', '--toldB'].entries()) {
      // What is away comes back to where it was.
      if (bottoms[at] > 0) root.style.setProperty(name, `${Math.round(bottoms[at])}px`);
    }
    ctx.syncLabelRoom();
  }

  function crossOver(isPhone: boolean): void {
    const { spot, layerSelector } = ctx.neighbours;
    const isCard = ctx.overlays.open.has('readout');
    if (spot.pinned && (spot.spotOpen() || (isPhone && isCard))) {
      spot.presentSpot(isPhone ? 'peek' : 'panel');
    }
    layerSelector.close();
    parts.closeLayerPops();
    parts.placeLayerNodes();
    ctx.env.updateLegend();
    ctx.syncScrim();
  }

  function onLayout(): void {
    const { spot } = ctx.neighbours;
    const isPhone = mqPhone.matches;
    parts.layersSheet.refresh();
    if (isPhone !== wasPhone) {
      wasPhone = isPhone;
      crossOver(isPhone);
    } else if (spot.pinned && !isPhone && ctx.overlays.open.has('readout')) {
      spot.floatReadout();
    }
    syncPanelVars();
  }

  const panels = new ResizeObserver(syncPanelVars);
  panels.observe($('top'));
  panels.observe($('topleft'));
  panels.observe($('layerMenu'));
  // The whole page is styled anew with each new height, and nobody asks for that of a closed sheet.
  let peekPx = 0;
  new ResizeObserver(() => {
    const { offsetHeight } = $('sheetSpot');
    if (!offsetHeight || offsetHeight === peekPx) return;
    peekPx = offsetHeight;
    document.body.style.setProperty('--peekH', `${peekPx}px`);
  }).observe($('sheetSpot'));
  window.addEventListener('resize', onLayout);
  mqPhone.addEventListener('change', onLayout);
}
