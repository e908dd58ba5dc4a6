// What can be chosen for the map's look. Every layer control of the page draws from these tables; their
// order is the buttons'. Names are English and shown through `t`.
import { t } from '../core/language/i18n.ts';

export const SNOW = { off: 'Off', snow: 'Depth', powder: 'Zuvere' } as const;

export const TERRAIN = {
  off: 'Off',
  slope: 'Slope',
  aspect: 'Aspect',
  landcover: 'Land cover',
  avalanche: 'Avalanche',
} as const;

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
