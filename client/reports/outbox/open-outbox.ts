// The outbox of this browser.
import { keepStored } from '../../core/lasting-storage.ts';
import type { TextStore } from '../../core/runtime.ts';
import { chooseBackend } from './backends.ts';
import { createOutbox, type ReportOutbox } from './outbox.ts';

/** Of this tab alone, where the browser has no locks. */
let last: Promise<unknown> = Promise.resolve();
function afterLast<Answer>(run: () => Promise<Answer>): Promise<Answer> {
  const next = last.then(run, run);
  last = next;
  return next;
}

/** Two tabs that both come back online would send each report twice. */
const alone = <Answer>(run: () => Promise<Answer>): Promise<Answer> =>
  navigator.locks
    ? (navigator.locks.request('brelkan-reports', run) as Promise<Answer>)
    : afterLast(run);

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
