// What the phone is connected by, as it said last.
import { type ConnectionType, normalizeConnectionType } from './wifi-rule.ts';

export interface NetworkStatus {
  readonly type?: unknown;
  readonly connectionType?: unknown;
  readonly metered?: unknown;
}

export interface Connection {
  readonly type: ConnectionType;
  readonly metered: boolean;
}

type NetworkInformation = { readonly connection?: { readonly type?: unknown } };
type StatusPlugin = Partial<
  Record<'networkStatus' | 'getStatus', () => Promise<NetworkStatus | null | undefined>>
>;

export interface ConnectionSources {
  /** Finds one of the phone app's plugins. */
  readonly plugin?: (name: string) => unknown;
  readonly nav?: NetworkInformation;
}

/**
 * Shared by both cached readers, the refresh and applyNetworkStatus. Each write replaces the whole
 * object, so type and metered come from the same answer.
 */
let known: Connection | null = null;

const fromWebView = (nav: NetworkInformation): Connection => ({
  type: normalizeConnectionType(nav.connection?.type),
  metered: false,
});

function current(): Connection {
  // Fills an empty cache from the web view once. After that, cached reads return the stored answer
  // until a refresh or an applied status replaces it, even if the navigator's value changes.
  known ??= fromWebView(globalThis.navigator as NetworkInformation);
  return known;
}

export const connectionTypeCached = (): ConnectionType => current().type;
export const connectionMeteredCached = (): boolean => current().metered;

/**
 * Only a literal true counts as metered; a missing flag or the string 'true' gives false.
 */
const fromStatus = ({ type, connectionType, metered }: NetworkStatus): Connection => ({
  type: normalizeConnectionType(type ?? connectionType),
  metered: metered === true,
});

export function applyNetworkStatus(status: NetworkStatus): Connection {
  known = fromStatus(status);
  return known;
}

/** Asks the phone app's own plugin, then its network plugin, then the web view. */
export async function refreshConnectionType({
  plugin = () => null,
  nav = globalThis.navigator as NetworkInformation,
}: ConnectionSources): Promise<ConnectionType> {
  const own = plugin('VelmoraNative') as StatusPlugin | null;
  const network = plugin('Network') as StatusPlugin | null;
  // One after the other: the network plugin is asked only when the own one gave null, so two
  // answers are never mixed.
  const status =
    (await answerOf(() => own?.networkStatus?.())) ??
    (await answerOf(() => network?.getStatus?.()));
  known = status ? fromStatus(status) : fromWebView(nav);
  return known.type;
}

/** Null for an answer that names no connection. */
async function answerOf(
  ask: () => Promise<NetworkStatus | null | undefined> | undefined,
): Promise<NetworkStatus | null> {
  try {
    // A missing plugin or method makes ask return undefined, which ends as null. Calling ask
    // inside the try makes a throw count like a rejection, and the next source gets its turn.
    const status = await ask();
    return status?.type || status?.connectionType ? status : null;
  } catch {
    return null;
  }
}
