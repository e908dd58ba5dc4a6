import { afterEach, expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { ShellContext } from '../shell-context.ts';
import { createManifestRefresh } from './manifest.ts';

afterEach(() => vi.unstubAllGlobals());

test('a page on a saved forecast finds out by itself that a dead link is back', async () => {
  const runtime = fakeRuntime();
  const page = new EventTarget();
  const cameBack = vi.fn();
  page.addEventListener('online', cameBack);
  vi.stubGlobal('window', page);
  vi.stubGlobal('navigator', { onLine: true });
  const current = { generated: '2027-01-20T08:00:00Z', dates: {} };
  let isLinkUp = false;
  vi.stubGlobal('fetch', async () => {
    const headers = isLinkUp ? undefined : { 'X-From-SW-Cache': '1' };
    return new Response(JSON.stringify(current), { headers });
  });
  const S = { current, dataRoot: './data', rows: [], offline: false };
  const ctx = { S, runtime, roots: { DATA_LIVE: './data' } } as unknown as ShellContext;
  const refresh = createManifestRefresh(ctx, {
    rowsOf: () => [],
    invalidateDateList() {},
    updateFreshness() {},
    loadAccuracy: async () => {},
  });
  refresh.noteSource({ fromSWCache: true });
  expect(S.offline).toBe(true);
  await runtime.advance(20_000);
  await vi.waitFor(() => expect(runtime.waiting()).toBe(1));
  expect(S.offline).toBe(true);
  isLinkUp = true;
  await runtime.advance(20_000);
  await vi.waitFor(() => expect(S.offline).toBe(false));
  expect(cameBack).toHaveBeenCalledTimes(1);
  expect(runtime.waiting()).toBe(0);
});
