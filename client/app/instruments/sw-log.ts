// Prints for developers what the service worker counts, whenever it has changed.
import type { Clock } from '../../core/runtime.ts';

const ASK_MS = 3000;

export function installSwLog(
  clock: Pick<Clock, 'after'>,
  workers: ServiceWorkerContainer = navigator.serviceWorker,
): void {
  let printed = '';
  workers.addEventListener('message', ({ data }) => {
    if (data?.cmd !== 'swlog') return;
    // Compared as text, since each message brings a new object.
    const text = JSON.stringify(data.counts);
    if (text !== printed) console.info('sw', text);
    printed = text;
  });
  function ask(): void {
    // Without a controlling worker nobody is asked, yet the timer goes on, so a worker that takes
    // control later is still heard.
    workers.controller?.postMessage({ cmd: 'swlog' });
    clock.after(ASK_MS, ask);
  }
  clock.after(ASK_MS, ask);
}
