// The service worker of the site: a script of its own, which pages register once they stand.
import { type Link, LONGEST_SILENCE_MS, watchSilence } from './core/net/silence.ts';
import type { ToSiteKeeper } from './sw/messages.ts';
import { createSiteKeeper } from './sw/site-keeper.ts';

declare const self: ServiceWorkerGlobalScope;

/** Ends with all that goes on after its answer, such as saving what a slow link brings too late. */
let works: Promise<unknown> = Promise.resolve();

/** The browser may end the worker with its last event: each lasts until all that it leaves behind is done. */
function lastUntil(event: ExtendableEvent, ended: Promise<unknown>): void {
  const rest = () => works;
  event.waitUntil(ended.then(rest, rest));
}

const link: Link = { heardMs: Number.NEGATIVE_INFINITY };

/** Gives up where no answer begins, and when the page does. */
async function read(request: Request | string, init?: RequestInit): Promise<Response> {
  const asked = typeof request === 'string' ? null : request;
  // Browsers let nobody change how a page is asked for.
  if (asked?.mode === 'navigate') return fetch(asked);
  const limit = new AbortController();
  const giveUp = () => limit.abort();
  const silence = watchSilence(LONGEST_SILENCE_MS, null, undefined, link);
  silence.signal.addEventListener('abort', giveUp);
  asked?.signal.addEventListener('abort', giveUp);
  // While it waited for its turn.
  if (asked?.signal.aborted) giveUp();
  try {
    const answer = await fetch(request, { ...init, signal: limit.signal });
    silence.heard();
    return answer;
  } finally {
    silence.end();
  }
}

const site = createSiteKeeper({
  scope: self.registration.scope,
  caches: self.caches,
  read: (request, init) => read(request as Request | string, init),
  nowMs: () => Date.now(),
  pause: (waitMs) => new Promise((end) => setTimeout(end, waitMs)),
  hold(work) {
    works = Promise.allSettled([works, work]).then(() => {});
  },
});

self.addEventListener('install', (event) => event.waitUntil(self.skipWaiting()));

self.addEventListener('activate', (event) => {
  async function begin(): Promise<void> {
    if (site.role === 'live') {
      await self.clients.claim();
      await self.registration.navigationPreload?.enable();
    }
    await site.clear();
    if (site.role !== 'retired') return;
    await self.registration.unregister();
    const pages = await self.clients.matchAll({ type: 'window' });
    await Promise.allSettled(pages.map((page) => page.navigate(page.url)));
  }
  lastUntil(event, begin());
});

self.addEventListener('fetch', (event) => {
  const answer = site.answer(event.request, event, event.preloadResponse);
  if (!answer) return;
  event.respondWith(answer);
  lastUntil(event, answer);
});

self.addEventListener('message', (event) => {
  const source = event.source as Client | null;
  const answering = site.receive(event.data as ToSiteKeeper | null, source?.id).then((answer) => {
    if (answer) source?.postMessage(answer);
  });
  lastUntil(event, answering);
});
