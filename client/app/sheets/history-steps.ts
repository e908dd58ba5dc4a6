// What a step back or forward in the browser's history does, and the phone's back button.
import { isSameName } from '../../core/address/open-name.ts';
import { commitUrl, openName, stateUrl } from '../../core/address/urlstate.ts';
import { t } from '../../core/language/i18n.ts';
import type { ShellContext } from '../shell-context.ts';
import { closeBesideTour } from './beside-tour.ts';
import { addOverlayEntry, isFinderEntry, overlayEntries, placeOf } from './overlay-entry.ts';

const UNDONE_MS = 1200;

/** While somebody paints a tour by finger, the back button takes back the strokes: so many. */
export function strokesToUndo({ neighbours }: ShellContext): number {
  const { tourEd, phone } = neighbours;
  const isByFinger =
    phone.nativeOn() || tourEd.touchUsed || matchMedia('(pointer: coarse)').matches;
  return isByFinger && tourEd.active && tourEd.tool === 'paint' ? tourEd.undoSteps : 0;
}

export function createHistorySteps(ctx: ShellContext): void {
  const { overlays } = ctx;

  function tourBackUndo(): boolean {
    const isAlone = overlays.open.size === 1 && overlays.open.has('sheetTour');
    if (!isAlone || !strokesToUndo(ctx) || !ctx.neighbours.tourEd.undo()) return false;
    ctx.env.toast(t('undone'), UNDONE_MS);
    return true;
  }

  /** One that lies over an open panel. */
  function closeDialog(): boolean {
    const close = [...overlays.dialogs.values()].at(-1);
    if (!close || overlays.open.size < 2) return false;
    close();
    return true;
  }

  function closeAll(): void {
    const { spot, mapOv, search } = ctx.neighbours;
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

  /** What lies on top goes first, and of a report only its last page. */
  function closeTop(): boolean {
    const { reportsCtl } = ctx.neighbours;
    return closeDialog() || (reportsCtl.isOpen() && reportsCtl.stepBack()) || closeBesideTour(ctx);
  }

  /** Whatever else is open stays open. False where the panel is at its first step. */
  function stepInside(): boolean {
    const { finder } = overlays;
    return closeTop() || (finder?.isOpen ? finder.stepBack() : tourBackUndo());
  }

  /** A step forward leads to panels that have closed: without this, the next press of back would do nothing. */
  function takeBack(entries: number): void {
    overlays.backPending = true;
    history.go(-entries);
  }

  function leaveEmptyEntry(): void {
    const entries = overlayEntries(history.state);
    if (entries && !overlays.entry && !overlays.backPending) takeBack(entries);
  }

  /** `hash` is the entry's own, from before anything rewrote it. */
  function step(hash: string): void {
    const { placeNav, openNames, tourView } = ctx.neighbours;
    const left = overlays.place;
    const { at, panel } = placeOf(history.state);
    const named = openName();
    const isOpen = [overlays.name, tourView.name].some((name) => name && isSameName(name, named));
    overlays.place = { at, panel };
    if (overlays.backPending) {
      overlays.backPending = false;
      if (overlays.open.size > 0 && !overlays.entry) addOverlayEntry(overlays, history);
      openNames.entryChanged();
      placeNav.flushDeferred();
    } else if (overlays.entry && at > 0 && (panel === left.panel || isOpen)) {
      if (at > left.at) takeBack(at - left.at);
      else if (!stepInside())
        history.back(); // what the step was for has been closed by hand
      else openNames.rename(overlays.name); // the entry may name a page that gave way
    } else {
      const wasOpen = overlays.entry;
      overlays.entry = false;
      if (!openName()) openNames.entryChanged();
      if (wasOpen && openName()?.kind !== 'page') closeAll(); // its panel may show another page
      void placeNav.onPop(hash);
      if (!openNames.onPop()) reopenFinder();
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
    ctx.runtime.after(0, leaveEmptyEntry); // others hear of the step too, and may open something
  });
  const endMeasuring = () => ctx.neighbours.tourView.isOnShow && ctx.neighbours.measure.end();
  ctx.neighbours.phone.setBackHandler(() => closeTop() || endMeasuring() || tourBackUndo());
}
