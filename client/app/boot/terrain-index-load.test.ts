/*
 * Runs the terrain index loader on fake time against an early request that never settles and a
 * fetch whose body trickles in. The fake body fails when its signal is aborted, so giving up on a
 * slow but living answer would show here as a missing index.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { browserRuntime } from '../../core/runtime.ts';
import { loadTerrainIndex } from './terrain-index-load.ts';

test('on a slow link the terrain index comes in its time, also after an early request that died', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  onTestFinished(() => void vi.unstubAllGlobals());
  const url = 'https://map.example/terrain/index.json';
  vi.stubGlobal('document', { baseURI: url });
  vi.stubGlobal('__early', { terrain: { url, askedMs: 0, p: new Promise(() => {}) } });
  vi.stubGlobal('fetch', async (_: string, { signal }: RequestInit) => {
    const body = new ReadableStream({
      async start(stream) {
        signal?.addEventListener('abort', () => stream.error(signal.reason));
        // The pieces join to {"coarse":{}} and are complete 30 s after the request, so 65 s leave
        // 35 s for what goes before it.
        for (const piece of ['{"coarse"', ':', '{}}']) {
          await new Promise((done) => setTimeout(done, 10_000));
          stream.enqueue(new TextEncoder().encode(piece));
        }
        stream.close();
      },
    });
    return new Response(body);
  });
  const setTerrainIndex = vi.fn();
  const roots = { TERRAIN: 'https://map.example/terrain' };
  void loadTerrainIndex({
    S: {},
    roots,
    map: { setTerrainIndex },
    runtime: browserRuntime,
  } as never);
  await vi.advanceTimersByTimeAsync(65_000);
  expect(setTerrainIndex).toHaveBeenCalledWith({ coarse: {} });
});
