// The outbox of this browser.
import { keepStored } from '../../core/lasting-storage.ts';
import type { TextStore } from '../../core/runtime.ts';
import { chooseBackend } from './backends.ts';
import { createOutbox, type ReportOutbox } from './outbox.ts';

/** Two tabs that both come back online would send each report twice. */
const alone = <Answer>(run: () => Promise<Answer>): Promise<Answer> =>
  navigator.locks ? (navigator.locks.request('brelkan-reports', run) as Promise<Answer>) : run();

export function openOutbox(local: TextStore, endpoint: string | null): ReportOutbox {
  const outbox = createOutbox({
    chooseBackend: () => chooseBackend(globalThis.indexedDB, local),
    local,
    endpoint,
    post: (...request) => fetch(...request),
    alone,
  });
  return {
    ...outbox,
    enqueue(report) {
      keepStored();
      return outbox.enqueue(report);
    },
  };
}
