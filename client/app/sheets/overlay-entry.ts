// Keeps the history entries of what is open over the map. All overlays share one, which comes with the first and goes
// with the last; a panel that leads from page to page may put more on top of it.
import type { OpenOverlays } from '../open-overlays.ts';

export interface EntryHistory {
  readonly state: unknown;
  pushState(state: unknown, unused: string): void;
  go(steps: number): void;
}

/** How many entries of overlays end with the one that has this state; 0 for any other entry. */
export function overlayEntries(state: unknown): number {
  if (typeof state !== 'object' || state === null || !('brelkanOverlay' in state)) return 0;
  return Number(state.brelkanOverlay) || 1;
}

/** Adds an entry at the present address. */
export function addOverlayEntry(
  overlays: Pick<OpenOverlays, 'entry'>,
  history: Pick<EntryHistory, 'pushState' | 'state'>,
  marks: object = {},
): void {
  history.pushState({ ...marks, brelkanOverlay: overlayEntries(history.state) + 1 }, '');
  overlays.entry = true;
}

/** How many of them are steps of a report. */
export const reportSteps = (state: unknown): number =>
  overlayEntries(state) && Number((state as { reportSteps?: number }).reportSteps ?? 0);

/**
 * Sees to it that a report has an entry for each step back. They come with the steps forward: browsers pass over
 * entries that a page adds while nobody touches it, as between two presses of the back button.
 */
export function keepReportSteps(
  overlays: Pick<OpenOverlays, 'entry' | 'reportSteps'>,
  history: Pick<EntryHistory, 'pushState' | 'state'>,
  count: number,
): void {
  while (overlays.reportSteps < count) {
    overlays.reportSteps++;
    addOverlayEntry(overlays, history, { reportSteps: overlays.reportSteps });
  }
}

/** The finder gives way to a tour: its entry stays under the tour's, so that a step back leads to the list again. */
export function leaveFinderEntry(
  overlays: Pick<OpenOverlays, 'entry'>,
  history: Pick<History, 'pushState' | 'replaceState' | 'state'>,
): void {
  history.replaceState({ brelkanOverlay: overlayEntries(history.state), finder: true }, '');
  addOverlayEntry(overlays, history);
}

export const isFinderEntry = (state: unknown): boolean =>
  overlayEntries(state) > 0 && 'finder' in (state as object);

/** A step that leads to the present entry again shows the same tour again. */
export const markTourEntry = (history: Pick<History, 'replaceState' | 'state'>): void =>
  history.replaceState({ ...history.state, tour: true }, '');

export const isTourEntry = (state: unknown): boolean =>
  overlayEntries(state) > 0 && 'tour' in (state as object);

export function createOpenOverlays(history: EntryHistory): OpenOverlays {
  /** Runs after the handler that closed something, which may have opened something else. */
  function check(): void {
    overlays.checkQueued = false;
    if (overlays.open.size > 0 || !overlays.entry || overlays.backPending) return;
    overlays.entry = false;
    overlays.backPending = true;
    history.go(-Math.max(1, overlayEntries(history.state)));
  }

  const overlays: OpenOverlays = {
    open: new Set(),
    dialogs: new Map(),
    entry: false,
    backPending: false,
    reportSteps: 0,
    checkQueued: false,
    quiet: 0,
    opened(id, closeDialog) {
      overlays.open.add(id);
      if (closeDialog) overlays.dialogs.set(id, closeDialog);
      if (overlays.entry || overlays.backPending || overlays.quiet > 0) return;
      addOverlayEntry(overlays, history);
    },
    closed(id) {
      overlays.open.delete(id);
      overlays.dialogs.delete(id);
      if (overlays.checkQueued) return;
      overlays.checkQueued = true;
      queueMicrotask(check);
    },
  };
  return overlays;
}
