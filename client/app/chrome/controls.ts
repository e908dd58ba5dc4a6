// Connects the page's controls with what they do, once the shell is whole.
import { wire as wireUnitCard } from '../../core/language/unit-card.ts';
import { createMenu, type MenuParts } from '../menu/menu.ts';
import { createSettings, type SettingsParts } from '../menu/settings.ts';
import { createSlowNet, type SlowNetParts } from '../menu/slow-net.ts';
import { createHistorySteps } from '../sheets/history-steps.ts';
import { createLayersSheet } from '../sheets/layers-sheet.ts';
import { installSheetEndings } from '../sheets/sheet-endings.ts';
import { createSheetGestures } from '../sheets/sheet-gestures.ts';
import { createTourSheet } from '../sheets/tour-sheet.ts';
import type { ShellContext } from '../shell-context.ts';
import { createDatePillFit } from './date-pill-fit.ts';
import { createDayControls } from './day-controls.ts';
import { installFullscreen } from './fullscreen.ts';
import { createLayerPops } from './layer-pops.ts';
import { createLayout } from './layout.ts';

export interface ControlsParts extends MenuParts, SettingsParts, SlowNetParts {}

/**
 * Wires the controls in two steps: most listeners at once, the measuring parts when the caller
 * runs finishControls. That must run once, since a second call would add a second click listener
 * to the fullscreen button, and one click would then toggle twice.
 */
export function installControls(ctx: ShellContext, parts: ControlsParts) {
  const { $ } = ctx;
  wireUnitCard(ctx.panelFocus, ctx.overlays);
  // Made first because the sheet endings, the layer pops and later the layout all take this same
  // object.
  const layersSheet = createLayersSheet(ctx);
  createHistorySteps(ctx);
  installSheetEndings(ctx, layersSheet);
  createSheetGestures(ctx);
  createTourSheet(ctx);
  const pops = createLayerPops(ctx, layersSheet);
  const { toggleHelp } = createMenu(ctx, parts);
  const { toggleSnow } = createSettings(ctx, parts);
  const { autoSlowNet } = createSlowNet(ctx, parts);
  createDayControls(ctx);
  // The map is looked up in ctx at each click, not when the listener is added.
  $('ctlNorth').addEventListener('click', () => ctx.map.faceNorth());
  $('ctlOverview').addEventListener('click', () => ctx.map.flyToOverview());
  // The key toggles are handed out so that the keyboard's shortcuts run the same functions as the
  // menu, the settings and the layer pops.
  return {
    autoSlowNet,
    keyToggles: { toggleSnow, toggleHelp, toggleLayers: pops.toggleLayers },
    /**
     * What measures the controls. Behind the loading screen nobody sees them, so the first picture does not
     * wait for it.
     */
    finishControls(): void {
      pops.placeLayerNodes();
      createLayout(ctx, { ...pops, layersSheet });
      createDatePillFit(ctx);
      // It paints as it starts, and so sets the button's label and whether it is hidden.
      installFullscreen($('ctlFull'));
    },
  };
}
