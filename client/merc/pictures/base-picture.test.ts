/*
 * Runs `loadBasePicture` on fake time against a primary source that sends its picture in pieces,
 * to show that the limit applies to each pause and not to the whole read.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { FALLBACK, PRIMARY, PROVIDERS } from '../../ground/pictures/imagery.ts';
import { loadBasePicture } from './base-picture.ts';

// With 12 s of allowed silence, pauses of 8, 8 and 8 s pass though they total 24 s; the 20 s pause
// is given up at 8 + 12 = 20 s.
test.each([
  ['while it comes', [8, 8, 8], PRIMARY],
  ['until it falls silent', [8, 20], FALLBACK],
])('on a slow link a source is waited for %s', async (_, pausesS, source) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  onTestFinished(() => void vi.unstubAllGlobals());
  PROVIDERS[PRIMARY] = { ...PROVIDERS[PRIMARY], url: 'https://aerial/{z}/{x}/{y}' };
  PROVIDERS[FALLBACK] = { ...PROVIDERS[FALLBACK], url: 'https://satellite/{z}/{x}/{y}' };
  vi.stubGlobal('createImageBitmap', async () => ({ width: 256, height: 256, close() {} }));
  vi.stubGlobal('fetch', async (url: string, { signal }: RequestInit) => {
    if (!url.includes('aerial')) return new Response('picture');
    const body = new ReadableStream({
      async start(stream) {
        signal?.addEventListener('abort', () => stream.error(signal.reason));
        for (const pauseS of pausesS) {
          await new Promise((done) => setTimeout(done, 1000 * pauseS));
          // Once aborted, the stream has errored, and enqueueing would throw.
          if (!signal?.aborted) stream.enqueue(new Uint8Array(2000));
        }
        if (!signal?.aborted) stream.close();
      },
    });
    return new Response(body);
  });
  const read = loadBasePicture(13, 4348, 2881, {
    signal: undefined,
    alive: () => true,
    silenceMs: 12_000,
  });
  // Not awaited before this, since the read only moves on with the fake clock; 30 s outlasts both
  // rows.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await read).toMatchObject({ _prov: source });
});
