/*
 * Calls `shareGpx` with fake file and share plugins, once for each way it can end, and compares
 * the returned word, the toasts, the written GPX and the shared addresses. The file must be in the
 * cache in each case, also when sharing fails.
 */
import { expect, test } from 'vitest';
import type { FindPlugin } from '../bridge/plugin-types.ts';
import { shareGpx } from './share-gpx.ts';

/**
 * Made from local time parts, so the name with 0905 fits in any time zone. Month 1 is February.
 */
const begun = new Date(2026, 1, 3, 9, 5).getTime();
const point = { t: begun, lon: 11, lat: 47, alt: 1200, acc: 5, dem: null };
const track = { id: 'trk1', name: 'Track', startedAt: begun, endedAt: null, points: [point] };
const NAME = 'velmora-track-2026-02-03-0905.gpx';

// A null `share` means that the plugin is absent. A cancelled share rejects like a failed one, but
// must stay without a toast.
test.each<[end: string, share: (() => Promise<void>) | null, toasts: string[]]>([
  ['shared', async () => {}, []],
  ['cancelled', () => Promise.reject(new Error('Share canceled')), []],
  [
    'failed',
    () => Promise.reject(new Error('no app')),
    ['Could not share the GPX: the phone refused it'],
  ],
  [
    'written',
    null,
    [`No share sheet in this build: the GPX was written to the app's cache (${NAME})`],
  ],
])('%s', async (end, share, expected) => {
  const written = new Map<string, string>();
  const shared: unknown[] = [];
  const FileSystem = {
    write: async ({ path, data }: { path: string; data: string }) => void written.set(path, data),
    address: async ({ path }: { path: string }) => ({ address: `file:///${path}` }),
  };
  const Share = share && {
    share: ({ files }: { files: readonly string[] }) => {
      // Noted before `share` settles, so the address is there even when it rejects.
      shared.push(...files);
      return share();
    },
  };
  const plugin = ((name: string) => ({ FileSystem, Share })[name]) as unknown as FindPlugin;
  const toasts: string[] = [];
  const toast = (text: string) => void toasts.push(text);
  expect(await shareGpx(track, { plugin, toast })).toBe(end);
  expect(toasts).toEqual(expected);
  expect(written.get(`cache/${NAME}`)).toContain('<trkpt lat="47.0000000" lon="11.0000000">');
  expect(shared).toEqual(share ? [`file:///cache/${NAME}`] : []);
});
