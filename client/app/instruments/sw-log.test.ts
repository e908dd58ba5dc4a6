/*
 * Checks that counts are printed only when they differ from the last ones. The ask at 3000 ms
 * finds no controller. The fake one then answers at 6000, 9000 and 12000 ms with hits 0, 0 and 1,
 * which makes two printed lines.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { installSwLog } from './sw-log.ts';

test('the counts of the service worker are printed when they have changed', async () => {
  const info = vi.spyOn(console, 'info').mockImplementation(() => {});
  const runtime = fakeRuntime();
  const workers = Object.assign(new EventTarget(), { controller: null as unknown });
  installSwLog(runtime, workers as ServiceWorkerContainer);
  await runtime.advance(4000);
  let hits = 0;
  workers.controller = {
    postMessage({ cmd }: { cmd: string }) {
      const data = { cmd, counts: { hits: Math.floor(hits++ / 2) } };
      workers.dispatchEvent(new MessageEvent('message', { data }));
    },
  };
  await runtime.advance(9000);
  expect(info.mock.calls).toEqual([
    ['sw', '{"hits":0}'],
    ['sw', '{"hits":1}'],
  ]);
});
