// The outbox of this browser.
import { keepStored } from '../../core/lasting-storage.ts';
import type { TextStore } from '../../core/runtime.ts';
import { chooseBackend } from './backends.ts';
import { createOutbox, type ReportOutbox } from './outbox.ts';

/** Of this tab alone, where the browser has no locks or refuses them, as to a site that may store nothing. */
let last: Promise<unknown> = Promise.resolve();
function afterLast<Answer>(run: () => Promise<Answer>): Promise<Answer> {
  const next = last.then(run, run);
  last = next;
  return next;
}

/** Two tabs that both come back online would send each report twice. */
async function alone<Answer>(run: () => Promise<Answer>): Promise<Answer> {
  let answer: Promise<Answer> | undefined;
  try {
    await navigator.locks?.request('brelkan-reports', () => {
      answer = run();
      return answer;
    });
  } catch {
    // The answer tells what failed, if it has begun.
  }
  return answer ?? afterLast(run);
}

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
