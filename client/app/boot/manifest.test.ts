import { afterEach, expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { dayRow } from '../fields/fake-forecast.ts';
import type { ShellContext } from '../shell-context.ts';
import { createManifestRefresh, fetchLiveCurrent } from './manifest.ts';

afterEach(() => vi.unstubAllGlobals());

/** A page that opened on a saved forecast, on 20 January, while the device believes in its link. */
function setUp(cells: readonly string[] = [], copies: readonly string[] | null = null) {
  const runtime = fakeRuntime();
  const page = new EventTarget();
  const cameBack = vi.fn();
  page.addEventListener('online', cameBack);
  vi.stubGlobal('window', page);
  vi.stubGlobal('navigator', { onLine: true });
  vi.stubGlobal('caches', {
    open: async () => ({ keys: async () => cells.map((url) => ({ url })) }),
  });
  const current = { generated: '2027-01-19T08:00:00Z', dates: {} };
  const link = { isUp: false };
  vi.stubGlobal('fetch', async () => {
    const headers = link.isUp ? undefined : { 'X-From-SW-Cache': '1' };
    return new Response(JSON.stringify(current), { headers });
  });
  const rows = ['2027-01-18', '2027-01-19', '2027-01-20'].map((date) => dayRow(date));
  const S = { current, dataRoot: './data', rows, dateIdx: 0, offline: false };
  const ctx = {
    ...{ S, runtime, roots: { DATA_LIVE: './data' } },
    neighbours: { wxPreview: { active: false, rebase() {} }, phone: { copies: () => copies } },
    setDate: async (index: number) => {
      S.dateIdx = index;
    },
  } as unknown as ShellContext;
  const refresh = createManifestRefresh(ctx, {
    rowsOf: () => rows,
    invalidateDateList() {},
    updateFreshness() {},
    loadAccuracy: async () => {},
  });
  refresh.noteSource({ fromSWCache: true });
  return { S, link, rows, runtime, refresh, cameBack };
}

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
  setUp().link.isUp = true;
  const { root } = await fetchLiveCurrent(
    { DATA_LIVE: './data', DATA_BETA: undefined },
    { early: ask },
  );
  expect(root).toBe('./data');
});

test('a slow link passes for none only until the page has started', async () => {
  const { S, link, refresh } = setUp();
  link.isUp = true;
  await refresh.afterStart();
  expect(S.offline).toBe(false);
});

test('a page on a saved forecast finds out by itself that a dead link is back', async () => {
  const { S, link, runtime, cameBack } = setUp();
  await runtime.advance(20_000);
  await vi.waitFor(() => expect(runtime.waiting()).toBe(1));
  expect(S.offline).toBe(true);
  link.isUp = true;
  await runtime.advance(20_000);
  await vi.waitFor(() => expect(S.offline).toBe(false));
  expect(cameBack).toHaveBeenCalledTimes(1);
  expect(runtime.waiting()).toBe(0);
});

test('a phone whose copy could not be compared looks again by itself', async () => {
  const { S, link, runtime, refresh, cameBack } = setUp();
  refresh.noteSource({});
  refresh.noteRevalidation(false);
  expect(S.offline).toBe(true);
  link.isUp = true;
  await runtime.advance(20_000);
  await vi.waitFor(() => expect(S.offline).toBe(false));
  expect(cameBack).toHaveBeenCalledTimes(1);
});

test('without a network the last day opens whose snow is there, and today follows', async () => {
  const { S, link, refresh } = setUp(['data/x/2027-01-19/2027011900/cells/a.nq.gz']);
  expect(await refresh.firstDay('2027-01-18')).toBe(0);
  S.dateIdx = await refresh.firstDay(null);
  expect(S.dateIdx).toBe(1);
  await refresh.refreshCurrent();
  expect(S.dateIdx).toBe(1);
  link.isUp = true;
  await refresh.refreshCurrent();
  expect(S.dateIdx).toBe(2);
});

test('a phone that opens on an old copy goes to today once the map stands, whenever the news came', async () => {
  const { S, link, rows, refresh } = setUp();
  const today = rows.pop()!;
  refresh.noteSource({ fromOffline: true });
  expect(S.offline).toBe(false);
  S.dateIdx = await refresh.firstDay(null);
  expect(S.dateIdx).toBe(1);
  rows.push(today);
  link.isUp = true;
  await refresh.afterStart();
  expect(S.dateIdx).toBe(2);
});

test('without a network, a phone opens on the last day of which it has copies', async () => {
  const { refresh } = setUp([], ['~/data/x/2027-01-18/2027011800/cells/a.nq.gz']);
  refresh.noteSource({ fromOffline: true, fromSWCache: true });
  expect(await refresh.firstDay(null)).toBe(0);
});
