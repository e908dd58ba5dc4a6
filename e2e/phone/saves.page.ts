// Runs in the page: the offline saves in a phone app, with their screens and no map.
import { createPlugins } from '../../client/phone/bridge/plugins.ts';
import { fakeSite, tour } from '../../client/phone/saves/fake-saves.ts';
import { initOffline } from '../../client/phone/saves/init-offline.ts';
import type { OfflineHostApi } from '../../client/phone/saves/offline-host.ts';
import { hearTours } from '../../client/phone/saves/tour-news.ts';
import { CHANNEL, fakeStoreEnv } from '../../client/phone/store/fake-store-env.ts';
import { createOfflineStore } from '../../client/phone/store/store.ts';

const SITE = 'https://localhost';
/** Degrees a pixel of the window. */
const SCALE = 0.0001;

const env = fakeStoreEnv();
const site = fakeSite();
const toasts: string[] = [];
const line = { setData: () => {}, place: () => {}, frame: () => {}, clear: () => {} };

export function start(): void {
  const canvas = document.createElement('canvas');
  canvas.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%';
  document.getElementById('view')?.append(canvas);
  const plugin = createPlugins();
  const store = createOfflineStore({
    ...env,
    plugin,
    async fetch(input) {
      const body = site.get(String(input).replace(CHANNEL, '')) ?? 404;
      return typeof body === 'number' ? new Response(null, { status: body }) : new Response(body);
    },
    isOnline: () => true,
    effectiveType: () => null,
    isForced: false,
    tell: () => {},
  });
  const sheet = (id: string, isOpen: boolean) => {
    const panel = document.getElementById(id);
    panel?.classList.toggle('open', isOpen);
    panel?.classList.toggle('shut', !isOpen);
  };
  const host: Partial<OfflineHostApi> = {
    ctx: () => ({ terrain: `${SITE}/terrain`, data: `${SITE}/data` }),
    toast: (text) => void toasts.push(text),
    openSheet(id) {
      sheet('sheetMenu', false);
      sheet(id, true);
    },
    closeSheet(id) {
      sheet(id, false);
      document.getElementById('scrim')?.classList.remove('on');
    },
    registerMenuPanel: () => {},
    pick: (x, y) => ({ x, z: y }),
    toGeo: (x, z) => [11.05 + x * SCALE, 47.05 - z * SCALE],
    places: () => [{ name: 'Hochjoch 2350 m', lon: 11.06, lat: 47.04 }],
    frame: () => null,
    poke: () => {},
    whenSharp: () => new Promise(() => {}),
    makeDraped: () => line as never,
    canvas,
  };
  initOffline(host as OfflineHostApi, { store, plugin, note: () => {}, onTour: hearTours() });
}

export function save(title: string): void {
  const detail = { reason: 'save', doc: tour(title, title), text: '', name: title, file: null };
  dispatchEvent(new CustomEvent('velmora:tour', { detail }));
}

export function connect(type: string): void {
  env.shell.phone.network = { type, metered: false, connected: true };
  env.shell.emit('VelmoraNative', 'networkStatus', env.shell.phone.network);
}

export const lastSaid = (): string | undefined => toasts.at(-1);
