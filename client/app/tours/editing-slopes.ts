// Whoever draws a tour sees how steep the ground is, and afterwards the layer from before.
import type { AppState } from '../../map/app-state.ts';
import type { ShellContext } from '../shell-context.ts';
import type { NewLayer } from '../shell-news.ts';

export interface EditingSlopes {
  show(): void;
  /** The camera has moved. */
  follow(): void;
  /** Another layer is on. One that somebody chose stays, near by and far out, and also once the drawing ends. */
  changed(news: Pick<NewLayer, 'leaving'>): void;
  end(): void;
}

type Shown = Pick<AppState, 'primary' | 'layer' | 'terrain'>;

export function createEditingSlopes({
  S,
  map,
  setDataLayer,
}: {
  readonly S: Shown;
  readonly map: Pick<ShellContext['map'], 'ovShowing'>;
  readonly setDataLayer: ShellContext['setDataLayer'];
}): EditingSlopes {
  let before: Shown | null = null;
  /** They come once the ground is near enough. */
  let isOwed = false;
  let isOwn = false;

  function set({ primary, layer, terrain }: Shown, persist: boolean): void {
    isOwn = true;
    setDataLayer(primary, layer, terrain, persist);
    isOwn = false;
  }

  function show(): void {
    const { primary, layer, terrain } = S;
    isOwed = map.ovShowing();
    if (terrain === 'slope' || isOwed) return;
    before = { primary, layer, terrain };
    set({ primary: 'terrain', layer: 'off', terrain: 'slope' }, false);
  }

  return {
    show,

    follow() {
      const isFar = map.ovShowing();
      if (isOwed && !isFar) show();
      else if (before && isFar) {
        const last = before;
        before = null;
        isOwed = true;
        // The map has kept "off" for later visits, as it does with slopes that a reader chose.
        set(last, true);
      }
    },

    changed({ leaving }) {
      // Far out the map itself takes slopes away.
      const isByMap = leaving.terrain === 'slope' && map.ovShowing();
      if (isOwn || isByMap) return;
      before = null;
      isOwed = false;
    },

    end() {
      const last = before;
      before = null;
      isOwed = false;
      if (last) set(last, false);
    },
  };
}
