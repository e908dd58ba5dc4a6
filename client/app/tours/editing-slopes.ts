// Whoever draws a tour sees how steep the ground is, and afterwards the layer from before.
import type { AppState } from '../../map/app-state.ts';
import type { ShellContext } from '../shell-context.ts';

export interface EditingSlopes {
  show(): void;
  /** The camera has moved. */
  follow(): void;
  /** A layer that was chosen meanwhile stays. */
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

  function show(): void {
    const { primary, layer, terrain } = S;
    isOwed = map.ovShowing();
    if (terrain === 'slope' || isOwed) return;
    before = { primary, layer, terrain };
    setDataLayer('terrain', 'off', 'slope', false);
  }

  return {
    show,

    follow() {
      const isFar = map.ovShowing();
      if (isOwed && !isFar) show();
      else if (before && S.terrain !== 'slope') {
        const { primary, layer, terrain } = before;
        before = null;
        if (!isFar) return; // another layer was chosen
        isOwed = true;
        // The map has kept "off" for later visits, as it does with slopes that a reader chose.
        setDataLayer(primary, layer, terrain);
      }
    },

    end() {
      const last = before;
      before = null;
      isOwed = false;
      if (last && S.terrain === 'slope') {
        setDataLayer(last.primary, last.layer, last.terrain, false);
      }
    },
  };
}
