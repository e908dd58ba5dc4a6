// The service worker of the site: a script of its own, which pages register once they stand.
import { type Link, watchSilence } from './core/net/silence.ts';
import { LONGEST_SILENCE_MS } from './sw/bodies.ts';
import type { ToSiteKeeper } from './sw/messages.ts';
import { createSiteKeeper } from './sw/site-keeper.ts';

declare const self: ServiceWorkerGlobalScope;

/** Whatever runs, runs for an event, and mostly for the latest. */
let latest: ExtendableEvent | undefined;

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
    try {
      latest?.waitUntil(work);
    } catch {
      // That event has ended; the browser lets the worker live for a while.
    }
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
  latest = event;
  event.waitUntil(begin());
});

self.addEventListener('fetch', (event) => {
  latest = event;
  const answer = site.answer(event.request, event, event.preloadResponse);
  if (answer) event.respondWith(answer);
});

self.addEventListener('message', (event) => {
  latest = event;
  const source = event.source as Client | null;
  const answering = site.receive(event.data as ToSiteKeeper | null, source?.id).then((answer) => {
    if (answer) source?.postMessage(answer);
  });
  event.waitUntil(answering);
});
