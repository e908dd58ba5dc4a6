// Keeps the history entries of what is open over the map. All overlays share one, which comes with the first and goes
// with the last; a panel that leads from page to page may put more on top of it.
import type { EntryPlace, OpenOverlays } from '../open-overlays.ts';

/** What one works on goes on while something else is open: a tour, or a measured line. */
export const BELOW = ['sheetMeasure', 'sheetTour'] as const;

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

export function placeOf(state: unknown): EntryPlace {
  const at = overlayEntries(state);
  return { at, panel: at && ((state as Partial<EntryPlace>).panel ?? at) };
}

/** Adds an entry at the present address. */
export function addOverlayEntry(
  overlays: Pick<OpenOverlays, 'entry' | 'place'>,
  history: Pick<EntryHistory, 'pushState' | 'state'>,
  marks: object = {},
): void {
  history.pushState({ ...marks, brelkanOverlay: overlayEntries(history.state) + 1 }, '');
  overlays.entry = true;
  overlays.place = placeOf(history.state);
}

/** Browsers drop the oldest of some 50 entries. */
const MOST_STEPS = 20;

/**
 * Sees to it that the open panel has an entry for each step back inside it. They come with the steps forward:
 * browsers pass over entries from which a page went on while nobody touched it, so that of two presses of the back
 * button in a row the second would leave the site.
 */
export function keepSteps(
  overlays: Pick<OpenOverlays, 'entry' | 'place'>,
  history: Pick<EntryHistory, 'pushState' | 'state'>,
  count: number,
): void {
  if (!overlays.entry) return;
  const { panel } = overlays.place;
  const last = panel + Math.min(count, MOST_STEPS);
  while (overlays.place.at < last) addOverlayEntry(overlays, history, { panel });
}

/**
 * The finder gives way to a tour, whose panel has opened behind it: its entry stays under the tour's, so that a step
 * back leads to the list again.
 */
export function leaveFinderEntry(
  overlays: Pick<OpenOverlays, 'entry' | 'place'>,
  history: Pick<History, 'pushState' | 'replaceState' | 'state'>,
): void {
  history.replaceState({ ...history.state, finder: true }, '');
  addOverlayEntry(overlays, history);
}

export const isFinderEntry = (state: unknown): boolean =>
  overlayEntries(state) > 0 && 'finder' in (state as object);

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
    place: placeOf(history.state),
    name: null,
    checkQueued: false,
    quiet: 0,
    opened(id, closeDialog) {
      const isBesideTour = BELOW.some((below) => overlays.open.has(below) && id !== below);
      overlays.open.add(id);
      if (closeDialog) overlays.dialogs.set(id, closeDialog);
      if (overlays.backPending || overlays.quiet > 0) return;
      if (!overlays.entry) addOverlayEntry(overlays, history);
      else if (isBesideTour) keepSteps(overlays, history, 1); // back leads to the tour again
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
