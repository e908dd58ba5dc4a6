// Which background the map starts on. Pure.
import type { Background } from '../map/ports/background.ts';

/** Former versions had a summer and a winter background: what an old value means now. */
const OLD_VALUES: Readonly<Record<string, { background: Background; winter?: boolean }>> = {
  summer: { background: 'satellite', winter: false },
  winter: { background: 'satellite', winter: true },
  satellite: { background: 'satellite' },
  topo: { background: 'topo' },
};

const legacyBackground = (value: string | null | undefined) =>
  value && Object.hasOwn(OLD_VALUES, value) ? OLD_VALUES[value] : undefined;

export const isBackground = (value: unknown): value is Background =>
  value === 'topo' || value === 'satellite';

export interface BackgroundFacts {
  /** As the device keeps them, the second under an older key. */
  readonly stored: string | null;
  readonly storedOld: string | null;
  readonly query: Pick<URLSearchParams, 'get'>;
  /** This tab's last pick. */
  readonly pick: string | null;
  readonly isSlow: boolean;
}

export function startBackground({ stored, storedOld, query, pick, isSlow }: BackgroundFacts) {
  const kept = stored ?? (storedOld === 'summer' ? storedOld : null);
  const layer = query.get('layer') === 'topo' ? 'topo' : null;
  const named = legacyBackground(query.get('bg') ?? query.get('imagery') ?? layer)?.background;
  const picked = isBackground(pick) ? pick : undefined;
  // The network chose it, not the reader: it is kept nowhere.
  const isNetworkTopo = isSlow && !named && !picked;
  const mode =
    named ??
    picked ??
    (isNetworkTopo ? 'topo' : (legacyBackground(kept)?.background ?? 'satellite'));
  return { mode, isNetworkTopo, isNamed: named !== undefined };
}

/** What an old address or an old stored choice says about winter imagery; undefined for nothing. */
export const legacyWinterPick = ({
  query,
  stored,
  storedOld,
}: Pick<BackgroundFacts, 'query' | 'stored' | 'storedOld'>): boolean | undefined =>
  legacyBackground(query.get('bg') ?? query.get('imagery'))?.winter ??
  legacyBackground(stored || storedOld)?.winter;
