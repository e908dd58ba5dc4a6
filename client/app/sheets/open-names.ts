// Keeps the address true to the tour or the page of tours that is open. Each has a history entry of its own that names
// it, on top of what was open before: steps through the history, reloads and links lead back to it.
import { isSameName, type OpenName } from '../../core/address/open-name.ts';
import { BASE, nameOpen, openName, urlState } from '../../core/address/urlstate.ts';
import { h } from '../../core/dom.ts';
import type { ShellContext } from '../shell-context.ts';
import { addOverlayEntry } from './overlay-entry.ts';

/** What of the view counts more than what was saved with the tour. */
export interface LinkedView {
  /** Whether the address that opened the page places the camera. Not there for a step through the history. */
  readonly hasCamera?: boolean;
  readonly hasLayer: boolean;
}

export type OpenNamed = (id: string, linked: LinkedView) => Promise<unknown>;

export interface OpenNames {
  /** `openPanel` opens what the address names from now on; with null it names nothing. */
  open(name: OpenName | null, openPanel: () => void): void;
  /** What is open goes by another name from now on, or by none. */
  rename(name: OpenName | null): void;
  /** It has closed, or given way to another panel. */
  closed(): void;
  /** The top entry of the history is another one. */
  entryChanged(): void;
  /** A step through the history has landed: true when its entry names something, which opens. */
  onPop(): boolean;
}

/** The path of a shared tour leads one folder deeper, where whatever is read by a relative address would be looked for. */
function keepBase(): void {
  if (document.querySelector('base')) return;
  const base = h('base');
  base.href = BASE;
  document.head.append(base);
}

/** `ready`: the first picture stands. */
export function createOpenNames(
  ctx: Pick<ShellContext, 'overlays' | 'neighbours' | 'nameCamera'>,
  ready: Promise<unknown>,
  openers: Readonly<Record<OpenName['kind'], OpenNamed>>,
): OpenNames {
  const { overlays, neighbours } = ctx;
  /** Named by the address that opened the page, and not open yet. */
  let linked = openName();
  /** Named what closed last, with nothing else open. */
  let gone: OpenName | null = null;

  function entryChanged(): void {
    if (overlays.backPending) return;
    // Something without a name has opened before the step back was done.
    if (overlays.entry && gone && overlays.name === gone) overlays.name = null;
    gone = null;
    if (!overlays.entry) {
      if (!linked) nameOpen(null);
      if (overlays.name) {
        neighbours.placeNav.passed();
        ctx.nameCamera();
      }
      overlays.name = null;
      return;
    }
    const named = openName();
    if (isSameName(named, overlays.name)) return;
    if (named) addOverlayEntry(overlays, history);
    nameOpen(overlays.name);
  }

  async function openLinked({ kind, id }: OpenName): Promise<void> {
    const hasLayer = ['layer', 'terr', 'mode'].some((key) => urlState.get(key) !== null);
    const view = { hasCamera: urlState.hasCamera(), hasLayer };
    await ready;
    if (!linked) return;
    await openers[kind](id, view);
    // It may close, or give way to something without a name, before the map moves again.
    if (overlays.name && !view.hasCamera) ctx.nameCamera();
  }
  if (linked) void openLinked(linked);

  return {
    open(name, openPanel) {
      linked = null;
      gone = null;
      if (name?.kind === 'shared') keepBase();
      // A step back from the panel leads to the map alone.
      if (!overlays.entry && !overlays.backPending) nameOpen(null);
      openPanel();
      overlays.name = name;
      entryChanged();
    },

    rename(name) {
      overlays.name = name;
      if (overlays.entry && !overlays.backPending) nameOpen(name);
    },

    closed() {
      const left = overlays.name;
      queueMicrotask(() => {
        const isLast = overlays.open.size === 0 && overlays.entry;
        if (overlays.name !== left) return;
        if (isLast) {
          gone = left; // a step back follows
          return;
        }
        if (left?.kind === 'page' && overlays.open.has('sheetTgPlace')) return; // a tour below it has closed
        overlays.name = neighbours.tourView.name; // a tour on show stays beside all else
        if (!overlays.entry) return;
        // Back leads to the page that gave way to another panel. From a tour below it, that would lead round in circles.
        if (!neighbours.tourView.isOnShow) entryChanged();
        else if (!overlays.backPending) nameOpen(overlays.name);
        neighbours.placeNav.flushDeferred();
      });
    },

    entryChanged,

    onPop() {
      const named = openName();
      if (!named) return false;
      // What the step has closed asks first whether it leaves an empty entry behind.
      queueMicrotask(() => {
        overlays.entry = true;
        void openers[named.kind](named.id, { hasLayer: true }); // a step leaves the layer alone
      });
      return true;
    },
  };
}
