// Sun and snow temperature along lines of the map: one figure in a card, and one line whose sun others draw.

import type { PisteGeometry } from '../line/plan.ts';
import { geometryKey } from '../line/samples.ts';
import type { PisteTempApi, PisteTempParts } from './api.ts';
import { type CardView, createCardView } from './card-view.ts';
import { type PisteTempSnapshot, type Tracked, trackLine } from './tracked-line.ts';

export interface PisteTempController {
  /**
   * The same line keeps its figure. `layout` runs after each repaint: the figure may have grown. `gone` runs when the
   * figure is hidden, or another line's has taken its place.
   */
  show(host: HTMLElement, geometry: PisteGeometry, layout?: () => void, gone?: () => void): void;
  hide(): void;
  /** Tells of a route's sun at each step; the last one asked for is the only one. */
  track(
    geometry: Extract<PisteGeometry, { kind: 'route' }>,
    onChange: (snapshot: PisteTempSnapshot) => void,
  ): Tracked;
  untrack(): void;
}

const linesOf = (geometry: PisteGeometry) =>
  geometry.kind === 'piste' ? geometry.pieces : geometry.segments;

export function createPisteTemp(api: PisteTempApi, parts: PisteTempParts): PisteTempController {
  let shown: { readonly key: string; readonly view: CardView; gone?(): void } | null = null;
  let tracked: { readonly key: string; readonly line: Tracked } | null = null;

  function hide(): void {
    const hidden = shown;
    shown = null;
    hidden?.view.dispose();
    hidden?.gone?.();
  }
  function untrack(): void {
    tracked?.line.dispose();
    tracked = null;
  }

  return {
    hide,
    untrack,

    show(host, geometry, layout, gone) {
      const key = [geometry.kind, geometry.name ?? '', geometryKey(linesOf(geometry))].join('|');
      if (shown?.key !== key) {
        hide();
        shown = { key, view: createCardView(geometry, api, parts), gone };
      }
      shown.view.attach(host, layout);
    },

    track(geometry, onChange) {
      const key = geometryKey(linesOf(geometry));
      if (tracked?.key === key) {
        tracked.line.retell(onChange);
        return tracked.line;
      }
      untrack();
      const line = trackLine(geometry, api, parts, onChange);
      tracked = { key, line };
      return line;
    },
  };
}
