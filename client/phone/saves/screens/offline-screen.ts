// The Offline panel at work.
import { t } from '../../../core/language/i18n.ts';
import { mayDelete } from '../../may-delete.ts';
import type { OfflineStore } from '../../store/store.ts';
import { usedAt, writeManifest } from '../manifests.ts';
import { tellNetwork } from '../network-news.ts';
import type { OfflineHostApi } from '../offline-host.ts';
import { setWifiOnly } from '../queue/wifi-rule.ts';
import type { Saves } from '../saves.ts';
import type { SavesEnv } from '../saves-env.ts';
import type { AreaDrawing } from './area-drawing.ts';
import { mountPanel, PANEL } from './panel.ts';
import { panelFacts, panelView, usedWords } from './panel-view.ts';
import type { WifiDialog } from './wifi-dialog.ts';

const REFUSAL_MS = 5000;
/** Downloads and copies tell of themselves many times a second. */
const REDRAW_MS = 250;

/** The answer draws it anew. */
export function createOfflineScreen(
  { copies }: OfflineStore,
  env: SavesEnv,
  saves: Saves,
  host: OfflineHostApi,
  { area, dialog }: { readonly area: AreaDrawing; readonly dialog: WifiDialog },
): () => void {
  function openSave(id: string): void {
    const save = copies.index.tours.get(id);
    if (!save) return;
    // Only a note of when the save was last used: if writing it fails, the save opens all the
    // same.
    writeManifest(env, { ...save, ...usedAt(save, env.clock.nowMs()) }).catch(() => {});
    if (save.kind === 'area') {
      host.closeSheet(PANEL);
      host.openArea(save);
    } else void host.openTour(save);
  }

  const panel = mountPanel({
    open() {
      host.openSheet(PANEL);
      draw();
    },
    async setLimit(bytes) {
      const answer = await copies.setLimit(bytes);
      // An accepted limit may give incomplete saves their room, so they are looked at right away.
      // The redraw below reads the limit back from the store, so after a refusal the panel shows
      // the one that still holds.
      if (answer.ok) void saves.catchUp();
      else host.toast(answer.message, REFUSAL_MS);
      draw();
    },
    setWifiOnly(on) {
      // This calls the imported function, not the method around it. The rule has to be set before
      // the redraw and the pump, which go by it.
      setWifiOnly(on);
      dialog.close();
      draw();
      saves.pump();
      tellNetwork();
    },
    downloadNow() {
      saves.downloadNow();
      draw();
    },
    downloadArea() {
      host.closeSheet(PANEL);
      area.start();
    },
    clearAutomatic() {
      if (mayDelete(t('Automatic'))) void saves.clearAutomatic();
    },
    openSave,
    keep(id) {
      saves.setTourPin(id, true);
      draw();
    },
    remove(id) {
      const save = copies.index.tours.get(id);
      // The question needs the save's name, so an id that the index doesn't know is removed
      // without one.
      if (save && !mayDelete(save.name)) return;
      void saves.removeTour(id);
      draw();
    },
  });

  // True while a redraw is waiting. Calls at 0, 100 and 200 ms share the one draw at 250 ms, which
  // reads the facts afresh and so misses none of them.
  let isDue = false;
  function render(): void {
    if (isDue) return;
    isDue = true;
    env.clock.after(REDRAW_MS, () => {
      isDue = false;
      draw();
    });
  }

  /** The sums over all saves are worked out only for somebody who looks. */
  function draw(): void {
    // The menu's row shows its sum even while the panel is closed. There is no panel at all on a
    // page where mountPanel found no place for it.
    panel?.showUsed(usedWords(copies.index.totalBytes(), copies.limit(), env.store.forced));
    if (panel?.isOpen) panel.show(panelView(panelFacts(copies, saves, env.wifiOnly())));
  }

  host.registerMenuPanel(PANEL);
  copies.on(render);
  draw();
  return render;
}
