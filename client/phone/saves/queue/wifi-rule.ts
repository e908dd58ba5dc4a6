// "Download only on Wi-Fi": what that means for each download.
import { browserRuntime } from '../../../core/runtime.ts';
import type { DownloadJob } from '../../records.ts';

const WIFI_ONLY_KEY = 'velmora.offline.wifiOnly';
/** No download surprises a phone on mobile data. */
const WIFI_ONLY_DEFAULT = true;

/** "none" is no network, "unknown" a phone that can't tell. */
export type ConnectionType = 'wifi' | 'ethernet' | 'cellular' | 'none' | 'unknown';

/** "ask" asks the person; "wait" waits for another connection. */
export type Verdict = 'download' | 'ask' | 'wait';

const CONNECTIONS: Readonly<Record<string, ConnectionType>> = {
  wifi: 'wifi',
  ethernet: 'ethernet',
  cellular: 'cellular',
  '4g': 'cellular',
  '3g': 'cellular',
  '2g': 'cellular',
  lte: 'cellular',
  none: 'none',
  offline: 'none',
};

export function normalizeConnectionType(raw: unknown): ConnectionType {
  const label = String(raw ?? '').toLowerCase();
  return Object.hasOwn(CONNECTIONS, label) ? CONNECTIONS[label] : 'unknown';
}

export function readWifiOnly(
  getItem: (key: string) => string | null = browserRuntime.local.read,
): boolean {
  const stored = getItem(WIFI_ONLY_KEY);
  if (stored === '0' || stored === 'false') return false;
  return stored === '1' || stored === 'true' || WIFI_ONLY_DEFAULT;
}

export function setWifiOnly(on: boolean): void {
  browserRuntime.local.write(WIFI_ONLY_KEY, on ? '1' : '0');
}

/** `metered`: the network itself says that it is dear, such as another phone's. */
export function wifiDecision(
  wifiOnlyOn: boolean,
  type: ConnectionType,
  userInitiated: boolean,
  metered = false,
): Verdict {
  const isFree = (type === 'wifi' || type === 'ethernet') && !metered;
  if (!wifiOnlyOn || isFree) return 'download';
  if (type === 'none') return 'wait';
  if (userInitiated) return 'ask';
  // Or a phone that can't tell would never keep anything.
  return type === 'unknown' ? 'download' : 'wait';
}

export const wifiGateDecision = (
  wifiOnlyOn: boolean,
  type: ConnectionType,
  { manual = false, wifiOverride }: Pick<DownloadJob, 'manual' | 'wifiOverride'>,
  metered = false,
): Verdict => (wifiOverride ? 'download' : wifiDecision(wifiOnlyOn, type, manual, metered));
