// Ties the saves to the phone's copies, its connection and the page.
import { browserRuntime } from '../../core/runtime.ts';
import { PRIMARY, PROVIDERS } from '../../ground/pictures/imagery.ts';
import type { Note } from '../bridge/log.ts';
import type { FindPlugin } from '../bridge/plugin-types.ts';
import type { PlanRoots } from '../records.ts';
import type { OfflineStore } from '../store/store.ts';
import type { OfflineHostApi } from './offline-host.ts';
import {
  connectionMeteredCached,
  connectionTypeCached,
  refreshConnectionType,
} from './queue/connection.ts';
import { readWifiOnly } from './queue/wifi-rule.ts';
import type { SavesEnv, SavesStore } from './saves-env.ts';
import type { WifiDialog } from './screens/wifi-dialog.ts';
import type { TourNews } from './tour-news.ts';

/** What the phone app's part has made before the map started. */
export interface SavesPhone {
  readonly store: OfflineStore;
  readonly plugin: FindPlugin;
  readonly note: Note;
  readonly onTour: TourNews;
}

/** The map knows its sources of aerial pictures by itself. */
const planRoots = (host: Pick<OfflineHostApi, 'ctx'>): PlanRoots => ({
  bing: PROVIDERS[PRIMARY].url,
  ...host.ctx(),
});

export const connectionNow = () => ({
  type: connectionTypeCached(),
  metered: connectionMeteredCached(),
});

export function savesStore(store: OfflineStore): SavesStore {
  const { copies, network } = store;
  return {
    get index() {
      return copies.index;
    },
    get linkPoor() {
      return store.linkPoor;
    },
    get forced() {
      return store.forced;
    },
    link: store.link,
    room: copies.room,
    askFree: copies.askFree,
    limit: copies.limit,
    keyOf: copies.keyOf,
    get: (url) => copies.index.map.get(copies.keyOf(url)) ?? null,
    bytesOf: copies.bytesOf,
    isUnreadable: copies.isUnreadable,
    markWritten: copies.markWritten,
    fetch: store.fetch,
    netFetch: network.fetch,
    pauseEviction: copies.pause,
    evictAuto: copies.evictAuto,
    compactAuto: copies.compactAuto,
    writeSave: copies.writeSave,
    clear: copies.clear,
  };
}

export function phoneEnv(
  { store, plugin, note }: Omit<SavesPhone, 'onTour'>,
  host: Pick<OfflineHostApi, 'ctx' | 'toast'>,
  screens: Pick<SavesEnv, 'changed'> & { readonly dialog: () => WifiDialog },
): SavesEnv {
  const noteOffline = (text: string) => note('offline', text);
  return {
    store: savesStore(store),
    files: store.copies.safe,
    clock: browserRuntime,
    page: document,
    roots: () => planRoots(host),
    isOnline: () => navigator.onLine,
    connection: connectionNow,
    refreshConnection: () => refreshConnectionType({ plugin: plugin as (name: string) => unknown }),
    wifiOnly: () => readWifiOnly(),
    askWifi(job, connection) {
      const dialog = screens.dialog();
      if (dialog.isOpen) return false;
      noteOffline(`${job.name}: on ${connection.type}, asked — download now or wait for Wi-Fi`);
      dialog.show(job, connection);
      return true;
    },
    closeWifi: () => screens.dialog().close(),
    toast: host.toast,
    note: noteOffline,
    changed: screens.changed,
  };
}
