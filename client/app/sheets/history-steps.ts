// What a step back or forward in the browser's history does, and the phone's back button.
import { commitUrl, stateUrl } from '../../core/address/urlstate.ts';
import { t } from '../../core/language/i18n.ts';
import type { ShellContext } from '../shell-context.ts';
import { addOverlayEntry, isFinderEntry, overlayEntries, reportSteps } from './overlay-entry.ts';

const UNDONE_MS = 1200;

export function createHistorySteps(ctx: ShellContext) {
  const { overlays } = ctx;

  /** While somebody paints a tour by finger, the back button takes back a stroke. */
  function tourBackUndo(): boolean {
    const { tourEd, phone } = ctx.neighbours;
    const isByFinger =
      phone.nativeOn() ||
      ctx.mqPhone.matches ||
      tourEd.touchUsed ||
      matchMedia('(pointer: coarse)').matches;
    const isAlone = overlays.open.size === 1 && overlays.open.has('sheetTour');
    const isPainting = tourEd.active && tourEd.tool === 'paint' && tourEd.canUndo;
    if (!isPainting || !isAlone || !isByFinger || !tourEd.undo()) return false;
    ctx.env.toast(t('undone'), UNDONE_MS);
    return true;
  }

  function closeAll(): void {
    const { spot, mapOv, search } = ctx.neighbours;
    overlays.entry = false;
    for (const close of [...overlays.dialogs.values()]) close();
    ctx.closeSheets();
    spot.closeReadout();
    mapOv.closeCard({ fromHistory: true });
    search.close({ fromHistory: true });
    overlays.finder?.close({ fromHistory: true });
  }

  /** Where a tour was shown from its list. */
  function reopenFinder(): void {
    if (!overlays.finder || !isFinderEntry(history.state)) return;
    overlays.entry = true;
    overlays.finder.open({ isStepBack: true });
  }

  /** Whatever is open stays open. */
  function stepInside(): boolean {
    const { finder } = overlays;
    return finder?.isOpen ? finder.stepBack() : tourBackUndo();
  }

  /** `hash` is the entry's own, from before anything rewrote it. */
  function step(hash: string): void {
    const { placeNav, tourPlaces, reportsCtl } = ctx.neighbours;
    const left = overlays.reportSteps;
    overlays.reportSteps = reportSteps(history.state);
    const isInReport = reportsCtl.isOpen() && left !== overlays.reportSteps;
    if (overlays.backPending) {
      overlays.backPending = false;
      if (overlays.open.size > 0 && !overlays.entry) addOverlayEntry(overlays, history);
      placeNav.flushDeferred();
      tourPlaces.nameInAddress();
    } else if (isInReport) {
      if (overlays.reportSteps < left && !reportsCtl.stepBack()) ctx.closeSheets();
    } else if (overlays.entry && stepInside()) {
      addOverlayEntry(overlays, history);
    } else {
      const wasOpen = overlays.entry;
      if (!wasOpen) void placeNav.onPop(hash);
      if (tourPlaces.onPop()) return;
      if (wasOpen) closeAll();
      reopenFinder();
    }
  }

  /** The entry that a step lands on may name an older day and layer. */
  function syncUrl(): void {
    const address = stateUrl();
    const row = ctx.env.row();
    if (row) address.searchParams.set('date', row.date);
    ctx.setLayerParams(address);
    commitUrl(address);
    ctx.neighbours.mapOv.syncUrl();
    ctx.env.season.syncUrl();
  }

  /** A reload closes what was open, but its entries stay on top, the last with the newest address. */
  function leaveOldEntry(): void {
    const entries = overlayEntries(history.state);
    if (!entries) return;
    const address = location.href;
    overlays.backPending = true;
    window.addEventListener('popstate', () => history.replaceState(history.state, '', address), {
      once: true,
    });
    history.go(-entries);
  }

  leaveOldEntry();
  window.addEventListener('popstate', () => {
    step(location.hash);
    syncUrl();
  });
  ctx.neighbours.phone.setBackHandler(tourBackUndo);

  return { tourBackUndo };
}
