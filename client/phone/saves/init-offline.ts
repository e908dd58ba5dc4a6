// Starts the offline saves in the phone app, and ties them to the page's menu, map and events.
import { publishedFolder } from '../../core/published.ts';
import { isPhoneCopy } from '../../core/site.ts';
import { nativeOn } from '../bridge/phone-shell.ts';
import type { OfflineStore } from '../store/store.ts';
import { areaName, nearestPlace } from './area/area-name.ts';
import { tellNetwork } from './network-news.ts';
import type { OfflineHostApi } from './offline-host.ts';
import { phoneEnv, type SavesPhone } from './phone-env.ts';
import { applyNetworkStatus, connectionTypeCached } from './queue/connection.ts';
import { readWifiOnly } from './queue/wifi-rule.ts';
import { createSaves, type Saves } from './saves.ts';
import type { SavesEnv } from './saves-env.ts';
import type { AreaDrawing } from './screens/area-drawing.ts';
import { createAreaScreens } from './screens/area-screens.ts';
import { createOfflineScreen } from './screens/offline-screen.ts';
import { createWifiDialog, type WifiDialog } from './screens/wifi-dialog.ts';

export interface OfflineToursApi extends Saves {
  readonly store: OfflineStore;
  readonly record: OfflineStore['record'];
  readonly areaName: typeof areaName;
  readonly nearestPlace: typeof nearestPlace;
  readonly wifiOnly: boolean;
  readonly connectionType: ReturnType<typeof connectionTypeCached>;
  /** An area is being drawn. */
  readonly areaMode: boolean;
  startAreaDownload(): void;
  cancelAreaDownload(): void;
}

/**
 * Set only after the check for the phone app, and not reset, so listeners and screens are made
 * once for the life of the page.
 */
let isStarted = false;

/** Null in a browser, and when called again. */
export function initOffline(host: OfflineHostApi, phone: SavesPhone): OfflineToursApi | null {
  if (!nativeOn() || isStarted) return null;
  isStarted = true;

  // Does nothing until the screen exists. The environment calls it through a closure, so the later
  // assignment takes effect there too.
  let render = () => {};
  // The environment needs the dialog, the dialog needs the saves, and the saves need the
  // environment. The closure breaks this circle, but `dialog` must not be called before its own
  // line below has run.
  const env = phoneEnv(phone, host, { changed: () => render(), dialog: () => dialog });
  const saves = createSaves(env);
  const dialog: WifiDialog = createWifiDialog({
    downloadNow: (id) => saves.downloadNow(id),
    wait() {
      render();
      saves.pump();
    },
  });
  const area = createAreaScreens(env, saves, host);
  const loaded = untilLoaded(phone.store);
  // Listening starts before the store has loaded, so that a tour opened meanwhile is not lost; its
  // handler waits for the same promise.
  listen(env, saves, phone, loaded);

  void loaded.then(async () => {
    // A failure here is swallowed, or the screen would not be made and catching up would not
    // start.
    await env.refreshConnection().catch(() => {});
    render = createOfflineScreen(phone.store, env, saves, host, { area, dialog });
    void host.whenSharp().then(saves.catchUp);
    if (isPhoneCopy(location)) env.note('opened from the phone bundle');
  });
  return apiOf(saves, phone.store, area);
}

/** The phone has told what it holds. */
function untilLoaded({ copies }: OfflineStore): Promise<void> {
  if (copies.isLoaded) return Promise.resolve();
  return new Promise((loaded) => {
    // Notices may come before loading is complete. The listener stays until one finds the copies
    // loaded, then takes itself off.
    const end = copies.on(() => {
      if (!copies.isLoaded) return;
      end();
      loaded();
    });
  });
}

/**
 * Copies property descriptors instead of values: a plain spread would read each getter of the
 * saves once and keep that answer. Only own properties come along, and one of the saves replaces
 * one of the same name here.
 */
function apiOf(saves: Saves, store: OfflineStore, area: AreaDrawing): OfflineToursApi {
  const own = {
    store,
    record: store.record,
    areaName,
    nearestPlace,
    startAreaDownload: area.start,
    cancelAreaDownload: area.cancel,
    get wifiOnly() {
      return readWifiOnly();
    },
    get connectionType() {
      return connectionTypeCached();
    },
    get areaMode() {
      return area.isOn;
    },
  };
  // What they tell of their state is asked for each time.
  return Object.defineProperties(own, Object.getOwnPropertyDescriptors(saves)) as OfflineToursApi;
}

function listen(
  env: SavesEnv,
  saves: Saves,
  { plugin, onTour }: SavesPhone,
  loaded: Promise<void>,
): void {
  onTour(async ({ reason, doc, text, name, file }) => {
    if (!doc) return;
    // A tour that a link opens may be a kept one.
    await loaded;
    if (reason === 'save') saves.keepTour(doc, text, name, { pin: true, manual: true });
    else {
      // Only a tour opened by a link, with a file, gets an address to keep; for other reasons
      // `link` is null.
      const isLinked = reason === 'link' && file;
      const link = isLinked
        ? new URL(`${publishedFolder('sharedTour')}/${file}`, document.baseURI).href
        : null;
      saves.keepTour(doc, text, name, { link });
    }
  });
  // Passed without their objects and called with the event, so neither handler may rely on `this`.
  addEventListener('online', saves.online);
  addEventListener('offline', env.changed);
  addEventListener('velmora:offline-reval', (event) => {
    const { ok } = (event as CustomEvent<{ ok: boolean }>).detail;
    // A good answer alone does not start the queue while the store still holds the link for poor.
    if (ok && !env.store.linkPoor) saves.pump();
  });
  // Where the plugin or its `on` is absent, the whole chain is skipped, `catch` included.
  void plugin('VelmoraNative')
    ?.on?.('networkStatus', (status) => {
      // The new status is taken in first, before the notice, the redraw and the queue that may
      // depend on it.
      applyNetworkStatus(status);
      tellNetwork();
      env.changed();
      saves.pump();
    })
    .catch(() => {});
}
