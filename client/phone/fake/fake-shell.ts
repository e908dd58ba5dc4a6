// A phone app in memory: tests and the local site run the page in it as in the real one.

import { fromBase64, toBase64 } from '../bridge/base64.ts';
import type { Callback, PhoneShell } from '../bridge/phone-shell.ts';
import type {
  AppPlugin,
  DeviceInfo,
  FileSystemPlugin,
  GeolocationPlugin,
  HttpPlugin,
  NetworkPlugin,
  OwnPlugin,
  PhonePlugins,
  PluginPosition,
  SharePlugin,
  StorageInfo,
  WebViewPlugin,
} from '../bridge/plugin-types.ts';
import type { FakeFiles } from '../index/fake-files.ts';

/**
 * What the shell needs of a disk. Files in memory and the browser's own file system can both stand
 * behind it.
 */
export type FakeDisk = Pick<
  FakeFiles,
  'write' | 'read' | 'readBytes' | 'list' | 'remove' | 'rename'
>;

/** What the phone says of itself. Change it, and tell with `emit`. */
export interface FakePhone {
  network: { type: string; metered: boolean; connected: boolean };
  info: DeviceInfo;
  heat: string;
  storage: StorageInfo;
  hasCompass: boolean;
  /** Null while the phone doesn't know where it is. */
  position: PluginPosition | null;
}

export interface FakeShell extends PhoneShell {
  readonly phone: FakePhone;
  readonly disk: FakeDisk;
  /** "Plugin.method" and its options, oldest first. */
  readonly calls: (readonly [name: string, options: object])[];
  /** What the web view's own requests are answered with. */
  readonly webFetch: typeof globalThis.fetch;
  /** Tells all that listen to an event of a plugin. */
  emit(plugin: keyof PhonePlugins, event: string, data: unknown): void;
}

export interface FakeShellOptions {
  readonly platform?: PhoneShell['platform'];
  readonly disk: FakeDisk;
  /** The phone's own requests, past the web view. */
  readonly fetch?: typeof globalThis.fetch;
  /** The phone app lacks these. */
  readonly without?: readonly (keyof PhonePlugins)[];
  /**
   * Laid over the defaults one whole field at a time: a given `network` replaces all of the
   * default one.
   */
  readonly phone?: Partial<FakePhone>;
  /** The page starts anew, from another folder. */
  readonly restart?: () => void;
}

type Methods<Plugin> = Omit<Plugin, 'on'>;
/**
 * `event` is the name that was subscribed to, or the method's own name where the method itself
 * calls back, as 'watchPosition' does.
 */
type Listener = { readonly plugin: string; readonly event: string; readonly heard: Callback };

const SNAPSHOTS = 'snapshots';
/** Under this address the web view serves the phone's files. */
const FILES = 'https://localhost/_shell/file/';
/**
 * The headers announce these methods as 'callback' and the others as 'promise'.
 */
const CALLBACKS = new Set(['watchPosition']);

export function createFakeShell({
  platform = 'android',
  disk,
  fetch = globalThis.fetch,
  without = [],
  phone: told = {},
  restart = () => {},
}: FakeShellOptions): FakeShell {
  const phone: FakePhone = {
    network: { type: 'wifi', metered: false, connected: true },
    info: {
      model: 'Fake phone',
      osVersion: '15',
      totalMem: 8 * 2 ** 30,
      volumeKeys: platform === 'android',
    },
    heat: 'nominal',
    storage: { free: 32 * 2 ** 30, total: 128 * 2 ** 30 },
    hasCompass: true,
    position: null,
    ...told,
  };
  const calls: [string, object][] = [];
  // Keyed by the id that `listen` returns; 'unsubscribe' and `clearWatch` delete by the same id.
  const listeners = new Map<string, Listener>();
  let lastId = 0;

  // The answers read `phone` at the time of the call, so a change to it shows in the next answer.
  // The empty methods just resolve; that they were called can be seen in `calls`.
  const own: Methods<OwnPlugin> = {
    networkStatus: async () => phone.network,
    info: async () => phone.info,
    getThermalStatus: async () => ({ state: phone.heat }),
    startHeading: async () => ({ available: phone.hasCompass }),
    stopHeading: async () => {},
    setDeclinationAt: async () => {},
    setVolumeKeyCapture: async () => {},
    storageInfo: async () => phone.storage,
    snapshotRoot: async () => ({ root: `/${SNAPSHOTS}` }),
    stageSnapshot: async () => {},
    bootOk: async () => {},
  };

  const files: FileSystemPlugin = {
    // Data that isn't marked as text travels as base64, here and in `read`.
    write: ({ path, data, encoding, append }) =>
      disk.write(path, encoding === 'text' ? data : fromBase64(data), { append }),
    async read({ path, encoding }) {
      if (encoding === 'text') return { data: await disk.read(path, { text: true }) };
      return { data: toBase64(await disk.readBytes(path)) };
    },
    async list({ path }) {
      const entries = await disk.list(path);
      // The browser's disk lists a missing folder as empty, so an empty list is turned into an
      // error. A folder that exists but holds nothing fails the same way.
      if (!entries.length) throw new Error(`${path} does not exist`);
      return { entries };
    },
    remove: ({ path }) => disk.remove(path),
    rename: ({ from, to }) => disk.rename(from, to),
    async address({ path }) {
      return { address: `file:///${path}` };
    },
  };

  const http: HttpPlugin = {
    async request({ url, method, headers, readTimeoutMs }) {
      // This is the `fetch` from the options, not the page's, which may have been replaced by
      // `webFetch`. The time limit also covers the reading of the body.
      const answer = await fetch(url, {
        method,
        headers,
        signal: AbortSignal.timeout(readTimeoutMs),
      });
      // JSON arrives parsed, anything else as base64, also plain text and answers without a
      // content type.
      const isJson = /json/.test(answer.headers.get('content-type') ?? '');
      return {
        status: answer.status,
        headers: Object.fromEntries(answer.headers),
        data: isJson ? await answer.json() : toBase64(new Uint8Array(await answer.arrayBuffer())),
      };
    },
  };

  /** Taken anew, also where the phone has not moved. */
  const fix = (): PluginPosition => {
    if (!phone.position) throw new Error('Position unavailable');
    // Picked by name, because the position may be the browser's own object, whose values a spread
    // would not copy.
    const { latitude, longitude, accuracy, altitude } = phone.position.coords;
    return { timestamp: Date.now(), coords: { latitude, longitude, accuracy, altitude } };
  };
  const geolocation: Methods<GeolocationPlugin> = {
    getCurrentPosition: async () => fix(),
    // Only listened to; `emit` tells where the phone is next.
    watchPosition: async () => '',
    clearWatch: async ({ id }) => listeners.delete(id),
  };
  const app: Methods<AppPlugin> = { exit: async () => {} };
  const webView: WebViewPlugin = { serveFrom: async () => restart() };
  const network: NetworkPlugin = { getStatus: async () => phone.network };
  const share: SharePlugin = { share: async () => {} };

  // `satisfies` makes a forgotten plugin a type error. Those in `without` vanish here, and so from
  // the headers and from `call` alike.
  const plugins: Readonly<Record<string, object>> = Object.fromEntries(
    Object.entries({
      VelmoraNative: own,
      FileSystem: files,
      Http: http,
      Geolocation: geolocation,
      App: app,
      WebView: webView,
      Network: network,
      Share: share,
    } satisfies Readonly<Record<keyof PhonePlugins, object>>).filter(
      ([name]) => !without.includes(name as keyof PhonePlugins),
    ),
  );

  return {
    isNative: true,
    platform,
    phone,
    disk,
    calls,
    headers: Object.entries(plugins)
      .filter(([name]) => name !== 'VelmoraNative')
      .map(([name, methods]) => ({
        name,
        methods: Object.keys(methods).map((each) => ({
          name: each,
          returns: CALLBACKS.has(each) ? 'callback' : 'promise',
        })),
      })),
    async call(plugin, method, options) {
      // Noted before anything can fail, so calls to a missing plugin are in the list too. `listen`
      // notes nothing.
      calls.push([`${plugin}.${method}`, options]);
      // Handled ahead of the lookup, since the plugin objects above have no such method.
      if (method === 'unsubscribe') return listeners.delete((options as { id: string }).id);
      // A missing plugin gives undefined, just as a missing method does, and ends in the same
      // error.
      const run = (plugins[plugin] as Record<string, (options: object) => unknown>)?.[method];
      if (!run) throw new Error(`${plugin} has no ${method}`);
      return run(options);
    },
    listen(plugin, method, options, heard) {
      const id = String(++lastId);
      const event = method === 'subscribe' ? (options as { event: string }).event : method;
      listeners.set(id, { plugin, event, heard });
      // A position that is already known is told at once, but in a microtask, so that the caller
      // has the id before its listener runs.
      if (event === 'watchPosition' && phone.position) queueMicrotask(() => heard(fix()));
      return id;
    },
    emit(plugin, event, data) {
      // Goes over a copy, so a listener that subscribes or unsubscribes while being told doesn't
      // alter this round.
      for (const each of [...listeners.values()]) {
        if (each.plugin === plugin && each.event === event) each.heard(data);
      }
    },
    webAddress: (file) => file.replace('file:///', FILES),
    async webFetch(input, init) {
      const url = String(input);
      if (!url.startsWith(FILES)) return fetch(input, init);
      // Any failure to read counts as a missing file and becomes a 404. An empty file is still an
      // object, so it is answered with 200 and no content.
      const bytes = await disk.readBytes(url.slice(FILES.length)).catch(() => null);
      return bytes ? new Response(new Uint8Array(bytes)) : new Response(null, { status: 404 });
    },
  };
}
