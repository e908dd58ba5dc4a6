// Starts the code updater in a page that the phone app serves from its own files.
import type { Runtime } from '../../core/runtime.ts';
import type { Note } from '../bridge/log.ts';
import type { FindPlugin } from '../bridge/plugin-types.ts';
import { connectionMeteredCached, connectionTypeCached } from '../saves/queue/connection.ts';
import { readWifiOnly, wifiDecision } from '../saves/queue/wifi-rule.ts';
import { untilSilent } from '../saves/read-whole.ts';
import type { OfflineStore } from '../store/store.ts';
import { createCodeUpdater, type StartFacts } from './code-updater.ts';
import { showReloadNote } from './reload-note.ts';

/** The first picture goes first. */
const FIRST_CHECK_MS = 1200;

export interface AppCodePhone {
  readonly runtime: Runtime;
  readonly plugin: FindPlugin;
  readonly note: Note;
  readonly store: Pick<OfflineStore, 'forced' | 'linkPoor' | 'network'>;
  /** The site that the app takes its updates from, without a slash at its end. */
  readonly channel: string;
  /** The web view's own, past the store. */
  readonly webFetch: typeof globalThis.fetch;
}

const isDear = () =>
  wifiDecision(readWifiOnly(), connectionTypeCached(), false, connectionMeteredCached()) === 'wait';

let isStarted = false;

export function initAppCodeUpdater(start: StartFacts, phone: AppCodePhone): void {
  if (isStarted) return;
  isStarted = true;
  const { store, channel, plugin, runtime } = phone;
  const line = document.getElementById('buildStamp');
  const updater = createCodeUpdater(
    {
      runtime,
      plugin,
      channel,
      runningId: document.querySelector<HTMLMetaElement>('meta[name=build]')?.content || 'dev',
      // A request without an end would be the last one of this page.
      async fetchNew(url) {
        const ask = (signal: AbortSignal) =>
          store.network.fetch(url, { cache: 'no-store', signal });
        const { answer, body } = await untilSilent(runtime, ask);
        return new Response(body, { status: answer.status });
      },
      fetchOwn: (path) => phone.webFetch(new URL(path, document.baseURI), { cache: 'no-store' }),
      mustWait: () => store.forced || store.linkPoor || !navigator.onLine || isDear(),
      note: (text) => phone.note('appcode', text),
      stamp(text) {
        if (!line) return;
        line.textContent = text;
        line.hidden = false;
      },
      offerReload: showReloadNote,
    },
    start,
  );
  updater.checkIn(FIRST_CHECK_MS);
  window.addEventListener('online', () => updater.checkIn(1500));
  window.addEventListener('velmora:network-status', () => updater.checkIn(300));
  window.addEventListener('velmora:offline-reval', (event) => {
    if ((event as CustomEvent<{ ok?: boolean }>).detail.ok === true) updater.checkIn(500);
  });
}
