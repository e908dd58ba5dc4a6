import { afterEach, expect, test, vi } from 'vitest';
import {
  createRefreshGuard,
  fetchLiveCurrent,
  isOlder,
  isOlderRun,
  pickBetaData,
} from './manifest.ts';
import type { ForecastManifest } from './records.ts';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['before its answer', () => Promise.reject(new DOMException('signal timed out', 'TimeoutError'))],
  [
    'in the middle of it',
    async () => {
      const start = (body: ReadableStreamDefaultController) =>
        body.error(new DOMException('aborted', 'AbortError'));
      return new Response(new ReadableStream({ start }));
    },
  ],
])('an early request that ran out %s, before the code came, is made anew', async (_, ask) => {
  vi.stubGlobal('fetch', async () => new Response('{"dates":{}}'));
  const { root } = await fetchLiveCurrent(
    { DATA_LIVE: './data', DATA_BETA: undefined, FOREIGN: {} },
    { early: ask },
  );
  expect(root).toBe('./data');
});

test('an overtaken refresh loses its right', () => {
  const guard = createRefreshGuard();
  const first = guard.begin();
  const second = guard.begin();
  expect([guard.owns(first), guard.owns(second)]).toEqual([false, true]);
});

const manifest = (latest_run: string, generated?: string, fixture = false): ForecastManifest => ({
  latest_run,
  generated,
  fixture,
  dates: {
    '2027-01-20': { coarse_120m: { run: latest_run, lead_h: 0, path: 'coarse_120m/x' } },
  },
});

test('a manifest is older by its run, then by its stamp where both come from one place', () => {
  const noon = manifest('2027012012', '2027-01-20T17:00:00Z');
  const midnight = manifest('2027012000', '2027-01-20T18:00:00Z');
  expect(isOlderRun(midnight, noon, true)).toBe(true);
  const again = manifest('2027012012', '2027-01-20T16:00:00Z');
  expect([isOlderRun(again, noon, true), isOlderRun(again, noon, false)]).toEqual([true, false]);
  expect(isOlder(manifest('2027012012'), noon)).toBe(false);
});

test.each([
  [
    'the test site when as fresh',
    manifest('2027012012'),
    manifest('2027012012'),
    'beta',
    undefined,
  ],
  ['production when fresher', manifest('2027012000'), manifest('2027012012'), 'live', false],
  [
    'production beside a fixture',
    manifest('2027012012', '', true),
    manifest('2027012000'),
    'live',
    true,
  ],
  ['nothing when neither is usable', manifest('latest'), undefined, undefined, undefined],
])('picks %s', (_, beta, live, source, betaUnavailable) => {
  const choice = pickBetaData(beta, live, '/beta', '/live');
  expect([choice?.source, choice?.betaUnavailable]).toEqual([source, betaUnavailable]);
});
