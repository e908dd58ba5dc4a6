// Drawing tours. The editor's code comes when somebody first draws or opens one.
import { t } from '../../core/language/i18n.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import type { OpenTourEditor } from '../../editor/editor.ts';
import type { RouteSun } from '../../editor/host.ts';
import type { Overlays } from '../../extras/overlays.ts';
import type { AppState } from '../../map/app-state.ts';
import { NO_TOUR_EDITOR, type TourEditor } from '../../map/ports/tour-editor.ts';
import type { LateParts } from '../late-parts.ts';
import type { ShellContext } from '../shell-context.ts';

export interface TourDoorParts {
  readonly extras: Pick<Overlays, 'pistes' | 'tourGraph'>;
  readonly sun: RouteSun;
  /** There after the first picture. */
  lines(): Promise<LateParts['lines']>;
}

export interface TourDoor extends TourEditor {
  /** Opens on the tour that it holds: the last draft at first. */
  open(): Promise<void>;
}

export function createTourDoor(ctx: ShellContext, parts: TourDoorParts): TourDoor {
  const { S, env, neighbours } = ctx;
  let editor: OpenTourEditor | null = null;
  /** What the map showed before the editor put the slopes on it. */
  let before: Pick<AppState, 'primary' | 'layer' | 'terrain'> | null = null;

  const load = loadOnce(async () => {
    const lines = await parts.lines();
    const { createEditorHost } = await loadModule(() => import('./editor-host.ts'));
    editor = createEditorHost(ctx, {
      ...{ lines, extras: parts.extras, sun: parts.sun },
      onClose: () => ctx.closeSheet('sheetTour'),
      onSummary: () => neighbours.tourView.renderTourView(),
    });
    return editor;
  });

  /** Null when there is no ground yet, or the code does not come. */
  async function get(): Promise<OpenTourEditor | null> {
    if (!S.ts || !S.frame) return null;
    try {
      return await load();
    } catch (error) {
      console.warn('the tour editor', error);
      env.toast(t('A part of this page could not be loaded'));
      return null;
    }
  }

  function showSlopes(): void {
    const { primary, layer, terrain } = S;
    if (terrain === 'slope') return;
    before = { primary, layer, terrain };
    ctx.setDataLayer('terrain', 'off', 'slope', false);
  }

  /** A layer that was chosen meanwhile stays. */
  function showLayerAgain(): void {
    const last = before;
    before = null;
    if (last && S.terrain === 'slope') {
      ctx.setDataLayer(last.primary, last.layer, last.terrain, false);
    }
  }

  /** The sheet opens first: whoever waits sees that something comes. */
  async function begin(run: (open: OpenTourEditor) => Promise<void>): Promise<void> {
    const loaded = await get();
    if (!loaded) return;
    neighbours.spot.closeReadout();
    neighbours.mapOv.closeCard();
    ctx.openSheet('sheetTour');
    const running = run(loaded);
    showSlopes();
    ctx.syncMenuBtn();
    await running;
  }

  const now = (): Omit<TourEditor, 'startTourAt'> => editor ?? NO_TOUR_EDITOR;

  return {
    open: () => begin((loaded) => loaded.open()),
    startTourAt: (lon, lat, to) => begin((loaded) => loaded.startAt(lon, lat, to)),

    get active() {
      return editor?.active ?? false;
    },
    get viewing() {
      return editor?.viewing ?? false;
    },
    get tool() {
      return editor?.tool ?? '';
    },
    get canUndo() {
      return editor?.canUndo ?? false;
    },
    get touchUsed() {
      return editor?.touchUsed ?? false;
    },

    close() {
      if (!editor?.active) return;
      editor.close();
      showLayerAgain();
    },
    undo: () => now().undo(),
    consume: (event, mouse) => now().consume(event, mouse),
    viewTap: (event) => now().viewTap(event),
    hoverInfo: (x, y) => now().hoverInfo(x, y),
    hoverClear: () => now().hoverClear(),
    refreshSnow: () => now().refreshSnow(),
    relocate: () => now().relocate(),
    redrape: (groundChanged) => now().redrape(groundChanged),
    frame: (...view) => now().frame(...view),
  };
}
