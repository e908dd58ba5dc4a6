// What can be chosen for the map's look. Every layer control of the page draws from these tables; their
// order is the buttons'. Names are English and shown through `t`.
import { t } from '../core/language/i18n.ts';
import type { TerrainCover } from '../map/app-state.ts';

export const SNOW = { off: 'Off', snow: 'Depth', powder: 'Zuvere' } as const;

interface Cover {
  readonly name: string;
  /** The relief of a whole range is too coarse for it. */
  readonly isFine: boolean;
  /** It tells something of a route. Beside the editor there is room for these alone. */
  readonly isForTours: boolean;
  /** One key steps through these. */
  readonly hasKey: boolean;
}

/** Of the ground. */
export const COVERS: Readonly<Record<Exclude<TerrainCover, 'off'>, Cover>> = {
  slope: { name: 'Slope', isFine: true, isForTours: true, hasKey: true },
  aspect: { name: 'Aspect', isFine: false, isForTours: true, hasKey: true },
  landcover: { name: 'Land cover', isFine: true, isForTours: false, hasKey: true },
  avalanche: { name: 'Avalanche', isFine: false, isForTours: true, hasKey: false },
};

/** Names by id, of those that are `only` so. */
export const coverNames = (only: (cover: Cover) => boolean = () => true) =>
  Object.fromEntries(
    Object.entries(COVERS).flatMap(([id, cover]) => (only(cover) ? [[id, cover.name]] : [])),
  );

export const TERRAIN = { off: 'Off', ...coverNames() } as Readonly<Record<TerrainCover, string>>;

export const BACKGROUND = { topo: 'Topo', satellite: 'Satellite' } as const;

/** A second press on its button opens the window of days instead of turning it off. */
const CLICK_KEEP = 'powder';

/** What a click on a button chooses: the one that is on turns its layer off. */
export const clickPick = (current: string, id: string, keep: string = CLICK_KEEP): string =>
  id === current && id !== 'off' && id !== keep ? 'off' : id;

/** A row of buttons that carry their ids as `data-<name>`. */
export const layerOptions = (
  table: Readonly<Record<string, string>>,
  name: string,
): HTMLElement[] =>
  Object.entries(table).map(([id, label]) => {
    const button = document.createElement('button');
    button.type = 'button';
    button.setAttribute(`data-${name}`, id);
    button.ariaPressed = 'false';
    button.textContent = t(label);
    return button;
  });
