/*
 * Checks when `fetchJSON` gives up on a silent server, with fake timers and a stubbed `fetch`.
 * `serve` decides when bytes arrive, and the tests move the clock past those moments. The second
 * test also reports progress on the shared `net` for another download, so its steps build on each
 * other in order.
 */
import { expect, test, vi } from 'vitest';
import { fetchJSON } from './fetches.ts';
import { net } from './net.ts';

/** Sends a piece of the file after each of the pauses, and then nothing more. */
function serve(pieces: readonly string[], pausesS: readonly number[]) {
  vi.stubGlobal('fetch', async (_: string, { signal }: RequestInit) => {
    const body = new ReadableStream({
      start(stream) {
        // A stubbed body does not react to the signal by itself; without this a read of a silent
        // stream would stay pending after the abort.
        signal?.addEventListener('abort', () => stream.error(signal.reason));
        let atS = 0;
        // Runs over the pauses, so fewer pauses than pieces leave the stream open: 25, 25 sends at
        // 25 s and 50 s and never closes.
        for (const [i, pauseS] of pausesS.entries()) {
          atS += pauseS;
          setTimeout(() => {
            stream.enqueue(new TextEncoder().encode(pieces[i]));
            if (i === pieces.length - 1) stream.close();
          }, 1000 * atS);
        }
      },
    });
    return new Response(body);
  });
}

test('a slow file may take minutes, but a server that falls silent has failed', async () => {
  vi.useFakeTimers();
  const pieces = ['[1', ',2', ',3]'];
  serve(pieces, [25, 25, 25]);
  const slow = fetchJSON('slow.json');
  await vi.advanceTimersByTimeAsync(80_000);
  expect(await slow).toEqual([1, 2, 3]);

  serve(pieces, [25, 25]);
  // Caught at once, because the rejection comes while the clock is being advanced, before the
  // `await` below.
  const silent = fetchJSON('silent.json').catch((error: Error) => error.name);
  // The last piece comes at 50 s, which leaves 35 s of silence; the gaps of 25 s above had to
  // pass.
  await vi.advanceTimersByTimeAsync(85_000);
  expect(await silent).toBe('TimeoutError');
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('on a slow link a file may wait for its turn behind others, but not for ever', async () => {
  vi.useFakeTimers();
  net.begin('other', 0, '');
  let got = 0;
  const other = setInterval(() => net.progress('other', ++got, 0), 10_000);
  serve(['[]'], [100]);
  const late = fetchJSON('late.json');
  await vi.advanceTimersByTimeAsync(100_000);
  expect(await late).toEqual([]);

  serve([], []);
  // What the device itself gives is no sign of life.
  clearInterval(other);
  const copies = setInterval(() => net.progress('other', ++got, 0, true), 10_000);
  const silent = fetchJSON('silent.json').catch((error: Error) => error.name);
  await vi.advanceTimersByTimeAsync(40_000);
  // The plain string wins if the read is still pending, so the test fails at once instead of
  // hanging.
  expect(await Promise.race([silent, 'still waiting'])).toBe('TimeoutError');
  clearInterval(copies);

  const others = setInterval(() => net.progress('other', ++got, 0), 10_000);
  const passedOver = fetchJSON('never.json').catch((error: Error) => error.name);
  // Progress elsewhere excused a wait of 100 s above, but must not excuse one of 300 s.
  await vi.advanceTimersByTimeAsync(300_000);
  expect(await passedOver).toBe('TimeoutError');
  clearInterval(others);
  net.end('other');
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
