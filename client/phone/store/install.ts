// Puts the store between the page and the network, before the page's first request.

import type { OfflineStore, OfflineStoreEnv } from './store.ts';
import { logTestMode } from './test-mode-log.ts';
import door from './workers/offline-worker.ts?worker&url';
import { createWorkerAnswers, wrapWorker } from './workers/worker-ports.ts';

/** Requests that left before any module was there; the page takes their answers later. */
export interface EarlyAnswer {
  readonly url: string;
  p: Promise<Response>;
}

export function installOfflineStore(
  store: OfflineStore,
  env: OfflineStoreEnv,
  early: readonly EarlyAnswer[] = [],
): void {
  window.fetch = store.fetch;
  window.Worker = wrapWorker(Worker, door, createWorkerAnswers(store, env));
  for (const request of early) {
    request.p = store.adopt(request.url, request.p);
    // Whoever takes the answer sees the failure.
    request.p.catch(() => {});
  }

  logTestMode(store, env);
  const flush = () => void store.copies.flushJournal();
  window.addEventListener('online', store.forgetFailures);
  window.addEventListener('pagehide', flush);
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') flush();
    // The person may have made room.
    else void store.copies.askFree();
  });
}
