// In the phone app every worker starts here: its requests go by way of the page before its own code runs.
import { createWorkerFetch } from './worker-fetch.ts';
import type { WorkerStart } from './worker-messages.ts';

/** They may come before the code that they are for. */
const held: MessageEvent[] = [];

function hold(event: MessageEvent): void {
  event.stopImmediatePropagation();
  held.push(event);
}

async function start({ main, port }: WorkerStart): Promise<void> {
  self.fetch = createWorkerFetch(port, self.fetch.bind(self), main);
  await import(/* @vite-ignore */ main);
  self.removeEventListener('message', hold);
  for (const { data, ports } of held) {
    self.dispatchEvent(new MessageEvent('message', { data, ports: [...ports] }));
  }
}

self.addEventListener(
  'message',
  (event: MessageEvent<WorkerStart>) => {
    event.stopImmediatePropagation();
    self.addEventListener('message', hold);
    start(event.data).catch((error) => {
      // The page hears only of errors that nobody awaits.
      setTimeout(() => {
        throw error;
      });
    });
  },
  { once: true },
);
