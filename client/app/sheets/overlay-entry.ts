// Keeps the one history entry that all open overlays share: it comes with the first and goes with the
// last.
import type { OpenOverlays } from '../open-overlays.ts';

export interface EntryHistory {
  pushState(state: unknown, unused: string): void;
  back(): void;
}

export const isOverlayEntry = (state: unknown): boolean =>
  typeof state === 'object' && state !== null && 'brelkanOverlay' in state;

/** Adds the entry at the present address. */
export function addOverlayEntry(
  overlays: Pick<OpenOverlays, 'entry'>,
  history: Pick<EntryHistory, 'pushState'>,
): void {
  history.pushState({ brelkanOverlay: 1 }, '');
  overlays.entry = true;
}

export function createOpenOverlays(history: EntryHistory): OpenOverlays {
  /** Runs after the handler that closed something, which may have opened something else. */
  function check(): void {
    overlays.checkQueued = false;
    if (overlays.open.size > 0 || !overlays.entry || overlays.backPending) return;
    overlays.entry = false;
    overlays.backPending = true;
    history.back();
  }

  const overlays: OpenOverlays = {
    open: new Set(),
    dialogs: new Map(),
    entry: false,
    backPending: false,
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
