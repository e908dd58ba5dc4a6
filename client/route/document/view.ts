// The map's look that a tour was saved with: which parts of it can be taken over.
import { LABEL_IDS, LAYERS, OVERLAY_IDS } from '../../core/address/viewhash.ts';
import { isOneOf, isRecord } from '../../core/foreign-json.ts';
import { COVER_IDS } from '../../core/map-layers.ts';
import type { SavedMapView } from './types.ts';

const VIEW_LAYERS: readonly string[] = [...LAYERS, ...COVER_IDS];

const BACKGROUNDS = ['satellite', 'topo'] as const;
/** The names of ski areas come and go with the pistes. */
const LABELS = LABEL_IDS.filter((id) => id !== 'ski');

/** Null when nothing in it is known. */
export function normView(view: unknown): SavedMapView | null {
  if (!isRecord(view)) return null;
  const { at, bg, imagery, layer, opacity } = view;
  const overlays = switches(view.overlays, OVERLAY_IDS);
  const labels = switches(view.labels, LABELS);
  const known: Partial<SavedMapView> = {
    ...(isOneOf(BACKGROUNDS, bg) && { bg }),
    ...(typeof imagery === 'string' && /^[a-z\d-]{2,24}$/.test(imagery) && { imagery }),
    ...(isOneOf(VIEW_LAYERS, layer) && { layer }),
    ...(isPercent(opacity) && { opacity: Math.round(opacity) }),
    ...(overlays && { overlays }),
    ...(labels && { labels }),
  };
  if (!Object.keys(known).length) return null;
  return { v: 1, ...(typeof at === 'string' && { at }), ...known };
}

const isPercent = (value: unknown): value is number =>
  typeof value === 'number' && value >= 0 && value <= 100;

function switches(given: unknown, ids: readonly string[]): Record<string, boolean> | undefined {
  if (!isRecord(given)) return undefined;
  const known = ids.flatMap((id) => {
    const isOn = given[id];
    return typeof isOn === 'boolean' ? [[id, isOn] as const] : [];
  });
  return known.length ? Object.fromEntries(known) : undefined;
}
