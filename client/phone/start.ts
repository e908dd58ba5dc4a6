// Makes the page a phone app's: its sensors, its files, and copies of all that it reads.
import { scheduleIdle } from '../core/idle.ts';
import { browserRuntime as runtime } from '../core/runtime.ts';
import { isPhoneCopy } from '../core/site.ts';
import { watchHeading } from '../map/follow/heading.ts';
import { createThermalGovernor } from '../map/governors/thermal.ts';
import type { PhoneBridge } from '../map/ports/phone.ts';
import { channelUrl } from './bridge/channel.ts';
import { createLog, type Note } from './bridge/log.ts';
import { createPhoneFiles, type PhoneFiles } from './bridge/offline-files.ts';
import { nativeOn, platform } from './bridge/phone-shell.ts';
import type { FindPlugin } from './bridge/plugin-types.ts';
import { createPlugins, ifAvailable } from './bridge/plugins.ts';
import { hearTours, type TourNews } from './saves/tour-news.ts';
import { createBackButton } from './sensors/back-button.ts';
import { cachedDeviceProfile, gpuInfo, readDeviceProfile } from './sensors/device-profile.ts';
import { createPhonePosition } from './sensors/geolocation.ts';
import { phoneHeadings } from './sensors/heading.ts';
import { createPhoneHeat } from './sensors/heat.ts';
import { createLastView } from './sensors/last-view.ts';
import { watchTouch } from './sensors/untouched.ts';
import { installVolumeBrush } from './sensors/volume-brush.ts';
import { shareFile } from './share-file.ts';
import { type EarlyAnswer, installOfflineStore } from './store/install.ts';
import { createOfflineStore, type OfflineStore, type OfflineStoreEnv } from './store/store.ts';
import { hasRunning } from './track/track-file.ts';

const { local } = runtime;
/** A queued write waits no longer for the page to be idle. */
const IDLE_MS = 250;

/**
 * Builds what the bridge, the developers' handle and the sensors have in common, so that they work
 * on the same plugins, files and log. It runs in a browser too, before it is settled whether there
 * will be a store.
 */
function parts() {
  const log = createLog();
  const { note } = log;
  const plugin = createPlugins();
  // Bound, because fetch fails when it is called without its window. Taken here, before
  // `installOfflineStore` runs, it stays the fetch of this moment whatever is set on the window
  // later.
  const webFetch = window.fetch.bind(window);
  const files = createPhoneFiles(plugin, webFetch);
  const query = new URLSearchParams(location.search);
  const storeEnv: OfflineStoreEnv = {
    files,
    runtime,
    plugin,
    page: {
      base: document.baseURI,
      origin: location.origin,
      isOwnCopy: isPhoneCopy(location),
      channel: channelUrl(local),
    },
    fetch: webFetch,
    // Only a plain false counts as offline; a browser that doesn't tell is taken to be online.
    isOnline: () => navigator.onLine !== false,
    // Not every browser has `connection`, and TypeScript's own types lack it, hence the cast and
    // the null.
    effectiveType: () =>
      (navigator as { connection?: { effectiveType?: string } }).connection?.effectiveType ?? null,
    isForced: query.get('offline') === '1',
    note: (text) => note('offline', text),
    whenIdle: (run) => void scheduleIdle(run, IDLE_MS),
    tell: (name, detail) => void window.dispatchEvent(new CustomEvent(name, { detail })),
  };
  return {
    log,
    plugin,
    files,
    storeEnv,
    position: createPhonePosition(plugin, { local, note, isAndroid: platform() === 'android' }),
    heat: createPhoneHeat(plugin, note),
    back: createBackButton(plugin),
    headings: phoneHeadings(plugin),
    isTouched: watchTouch(),
  };
}

type PhoneParts = ReturnType<typeof parts>;

declare global {
  /** For developers; nothing in the page reads them, save the debug panel. */
  var velmoraNative: ReturnType<typeof handleOf> | undefined;
  var __thermalGov: ReturnType<typeof createThermalGovernor> | undefined;
}

export interface StartedPhone {
  /** For the map and the page around it. */
  readonly bridge: PhoneBridge;
  /** For what the phone app adds to them later. */
  readonly parts: {
    readonly store: OfflineStore;
    readonly files: PhoneFiles;
    readonly plugin: FindPlugin;
    readonly note: Note;
    /** Somebody has pressed or scrolled since the start. */
    isTouched(): boolean;
    readonly onTour: TourNews;
    /** The app was closed or killed while it recorded a track. */
    isRecording(): Promise<boolean>;
    /** From the folder that the page is served from, past all copies. */
    readonly webFetch: typeof globalThis.fetch;
  };
}

export interface PhoneStart {
  readonly early: readonly EarlyAnswer[];
  /** The debug panel is wanted, which a browser may have too. */
  readonly isDebugged: boolean;
}

/** Before the page's first request. Answers nothing in a browser. */
export function startPhone({ early, isDebugged }: PhoneStart): StartedPhone | undefined {
  // The parts, the bridge and the developers' handle are made in a browser as well; only what
  // follows the check of `store` is the phone app's alone.
  const made = parts();
  const { storeEnv } = made;
  const store = nativeOn() ? createOfflineStore(storeEnv) : undefined;
  const bridge = bridgeOf(made, store);
  globalThis.velmoraNative = handleOf(made, bridge, store);
  if (isDebugged) {
    // Loaded only when wanted and not waited for, so that `startPhone` stays synchronous and can
    // finish before the page's first request.
    void import('./debug/debug-panel.ts').then(({ installDebugPanel }) =>
      installDebugPanel({ ...made, store }),
    );
  }
  // There is no store exactly when `nativeOn()` was false. From here on the page itself is
  // changed, which must not happen in a browser.
  if (!store) return undefined;
  installOfflineStore(store, storeEnv, early);
  document.documentElement.classList.add('native', `native-${platform()}`);
  installSensors(made);
  const { files, plugin, log, isTouched } = made;
  const { fetch: webFetch } = storeEnv;
  const isRecording = () => hasRunning(files);
  const own = { store, files, plugin, note: log.note, isTouched, webFetch, isRecording };
  return { bridge, parts: { ...own, onTour: hearTours() } };
}

function handleOf(
  { log, plugin, files, position, heat }: PhoneParts,
  bridge: PhoneBridge,
  offline: OfflineStore | undefined,
) {
  // Taken out by name, so that the handle shows these two of the heat's functions and not the
  // rest.
  const { thermalState, onThermal } = heat;
  const selfTest = async (mb?: number) =>
    (await import('./debug/storage-self-test.ts')).selfTest(files, log.note, mb);
  // The bridge is spread first, so a name given below would win over the bridge's. `selfTest` is
  // added to the very `files` object that the store uses, not to a copy of it.
  return {
    ...bridge,
    platform,
    plugin,
    gpuInfo,
    thermalState,
    onThermal,
    offline,
    files: Object.assign(files, { selfTest }),
    // A getter, as the fix changes while the app runs; a plain property would keep the one from
    // the start. The same goes for `log`.
    get lastFix() {
      return position.savedFix();
    },
    get log() {
      return log.entries();
    },
  };
}

function installSensors({ log, plugin, position, heat, back }: PhoneParts): void {
  heat.installThermal();
  // Building these words is what installs most of the sensors: dropping a line from the list would
  // also drop its sensor, not just its note. The heat is installed before, and reads 'pending'
  // until the phone has told a state. The volume brush is tried on Android only.
  const installed = [
    `native ${platform()}`,
    `geolocation ${position.installGeolocation() ? 'native' : 'browser'}`,
    `volume brush ${platform() === 'android' && installVolumeBrush(plugin, log.note) ? 'armed' : 'n/a'}`,
    `back ${back.installBackButton() ? 'app' : 'history'}`,
    `thermal ${heat.thermalState() ?? 'pending'}`,
    `plugins ${globalThis.phoneShell?.headers?.map(({ name }) => name).join(', ') || 'none listed'}`,
  ];
  log.note('boot', installed.join(' · '));
}

function bridgeOf(
  { log, plugin, storeEnv, position, heat, back, headings }: PhoneParts,
  store: OfflineStore | undefined,
): PhoneBridge {
  // Has to work without a store too, since a browser's handle is made from it. `createLastView`
  // adds `keepView` and `startView`, and gets `savedFix` as a function, so it sees the fix of the
  // time it is called.
  return {
    nativeOn,
    bundledPage: () => storeEnv.page.isOwnCopy,
    site: storeEnv.page.isOwnCopy ? storeEnv.page.channel : location.origin,
    bootOk: () => void ifAvailable(() => plugin('VelmoraNative')?.bootOk?.()),
    // Null says that there is no store, which is not the same as a store without copies. Otherwise
    // the keys come as an iterator, good for one pass.
    copies: () => store?.copies.index.map.keys() ?? null,
    // Without a store there is nothing to make room for, so the answer is yes.
    hasMapRoom: () => store?.copies.hasMapRoom() ?? true,
    savedFix: position.savedFix,
    ...createLastView(local, position.savedFix),
    cachedDeviceProfile: () => cachedDeviceProfile(local),
    deviceProfile: () => readDeviceProfile(plugin, local),
    shareFile(name, data, toast) {
      // True only means that the sharing has begun. How it ends is not passed on; `shareFile`
      // catches a failure and tells the person with a toast.
      void shareFile({ name, kind: 'file', data, text: name }, { plugin, toast });
      return true;
    },
    setBackHandler: back.setBackHandler,
    // The last argument makes the phone's compass the first source; the web's orientation events
    // remain for a phone that has none.
    watchHeading: (heard, { fromTap }) =>
      watchHeading(heard, { fromTap, note: (text) => log.note('heading', text) }, headings),
    // Heat goes from the phone through `onThermal` into the governor, which answers with calls of
    // `setTier`. Coming after `installThermal` loses nothing, because a late listener is told the
    // present state at once.
    governHeat(setTier) {
      const governor = createThermalGovernor(runtime, { onTier: setTier });
      heat.onThermal(governor.feed);
      globalThis.__thermalGov = governor;
    },
  };
}
