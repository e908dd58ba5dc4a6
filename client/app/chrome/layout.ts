// Follows the window: its size, and the border between the layouts of phones and desktops.
import { onceAFrame } from '../../core/once-a-frame.ts';
import type { LayersSheet } from '../sheets/layers-sheet.ts';
import type { ShellContext } from '../shell-context.ts';

/** They stand on the spot's low card. */
const ON_PEEK = ['mapctl', 'ctlNorth', 'ctlLayers', 'toast', 'copyModal'] as const;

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

  /** For the styles, which are worked out anew for the whole page with each new length. */
  function tell(name: string, px: number): void {
    const length = `${px}px`;
    // What is away comes back to where it was.
    if (px <= 0 || root.style.getPropertyValue(name) === length) return;
    root.style.setProperty(name, length);
  }

  function syncPanelVars(): void {
    // Both are read before anything is written.
    const [top, toldBottom] = (['top', 'topleft'] as const).map((id) =>
      Math.round($(id).getBoundingClientRect().bottom),
    );
    tell('--topB', top);
    tell('--toldB', toldBottom);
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

  // A frame later: the one in which panels open has enough to do on a phone.
  const syncSoon = onceAFrame(ctx.runtime, syncPanelVars);
  const panels = new ResizeObserver(syncSoon);
  panels.observe($('top'));
  panels.observe($('topleft'));
  panels.observe($('layerMenu'));
  new ResizeObserver(([{ borderBoxSize }]) => {
    const px = Math.round(borderBoxSize[0].blockSize);
    if (!px) return;
    for (const id of ON_PEEK) $(id).style.setProperty('--peekH', `${px}px`);
  }).observe($('sheetSpot'), { box: 'border-box' });
  window.addEventListener('resize', onLayout);
  mqPhone.addEventListener('change', onLayout);
}
