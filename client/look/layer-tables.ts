// What can be chosen for the map's look, as its buttons have it. Names are English and shown through `t`.
import { h } from '../core/dom.ts';
import { t } from '../core/language/i18n.ts';
import {
  COVERS,
  isChange,
  SNOW_IDS,
  SNOW_LAYERS,
  type SnowLayer,
  type TerrainCover,
} from '../core/map-layers.ts';

type Cover = (typeof COVERS)[keyof typeof COVERS];

/** Names by id, of those that are `only` so. */
export const coverNames = (only: (cover: Cover) => boolean = () => true) =>
  Object.fromEntries(
    Object.entries(COVERS).flatMap(([id, cover]) => (only(cover) ? [[id, cover.name]] : [])),
  );

const snowNames = Object.fromEntries(SNOW_IDS.map((id) => [id, SNOW_LAYERS[id].name]));

export const SNOW = { off: 'Off', ...snowNames } as Readonly<Record<SnowLayer, string>>;
export const TERRAIN = { off: 'Off', ...coverNames() } as Readonly<Record<TerrainCover, string>>;
export const BACKGROUND = { topo: 'Topo', satellite: 'Satellite' } as const;

/** A second press on their buttons opens the window of days instead of turning them off. */
const CLICK_KEEP: readonly string[] = SNOW_IDS.filter(isChange);

/** What a click on a button chooses: the one that is on turns its layer off. */
export const clickPick = (current: string, id: string, keep = CLICK_KEEP): string =>
  id === current && id !== 'off' && !keep.includes(id) ? 'off' : id;

/** A row of buttons that carry their ids as `data-<name>`. */
export const layerOptions = (
  table: Readonly<Record<string, string>>,
  name: string,
): HTMLElement[] =>
  Object.entries(table).map(([id, label]) => {
    const button = h('button', '', t(label));
    button.setAttribute(`data-${name}`, id);
    button.ariaPressed = 'false';
    return button;
  });
