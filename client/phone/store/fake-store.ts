// The offline store for tests, over a phone in memory and a site that is a list of answers.
import { vi } from 'vitest';
import { createPlugins } from '../bridge/plugins.ts';
import type { FakeFiles } from '../index/fake-files.ts';
import { blobPath } from '../index/keys.ts';
import type { ManifestRow, OfflineManifest } from '../records.ts';
import { CHANNEL, fakeStoreEnv, settle } from './fake-store-env.ts';
import { createOfflineStore, type OfflineStoreEnv } from './store.ts';

export const MANIFEST = '/data/current.json';

/** Two files of a kept tour: one that changes, and one that doesn't. */
export function keptFiles(): FakeFiles['content'] {
  const rows: readonly ManifestRow[] = [
    [`~${MANIFEST}`, blobPath(MANIFEST), 3, 'application/json', 1, null],
    ['~/terrain/a.bin', blobPath('a'), 3, null, 0, null],
  ];
  const missing = ['https://localhost/terrain/none.bin'];
  const save = { v: 3, id: 'kept', entries: rows, missing } as Partial<OfflineManifest>;
  return new Map([
    ['offline/tours/kept.json', JSON.stringify(save)],
    ...rows.map(([, blob]) => [`offline/${blob}`, 'old'] as const),
  ]);
}

type Answer = string | ReadableStream | number | Error | Promise<never>;

/** `site` has a body, a status, a failure or a silence for each address. */
export async function fakeStore(content = keptFiles(), site: Record<string, Answer> = {}) {
  const env = fakeStoreEnv(content);
  const device = { isOnline: true };
  const events: [string, object][] = [];
  const web = vi.fn(async (input: RequestInfo | URL, _?: RequestInit) => {
    const url = input instanceof Request ? input.url : String(input);
    if (!device.isOnline) throw new TypeError('Failed to fetch');
    const answer = await (site[url] ?? 404);
    if (answer instanceof Error) throw answer;
    if (typeof answer === 'number') return new Response(null, { status: answer });
    return new Response(answer, { headers: { 'content-type': 'text/plain' } });
  });
  const storeEnv: OfflineStoreEnv = {
    ...env,
    plugin: createPlugins(),
    fetch: web as typeof fetch,
    isOnline: () => device.isOnline,
    effectiveType: () => null,
    isForced: false,
    tell: (name, detail) => void events.push([name.replace('velmora:offline-', ''), detail]),
  };
  const store = createOfflineStore(storeEnv);
  await settle();
  const asked = () => web.mock.calls.map(([input]) => String(input).replace(CHANNEL, ''));
  const read = async (url: string, init?: RequestInit) => {
    const answer = await store.fetch(url, init);
    const standsIn = answer.headers.get('x-from-sw-cache');
    return [await answer.text(), answer.headers.get('x-velmora-offline'), standsIn];
  };
  return { env: storeEnv, phone: env, store, device, events, web, asked, read, site };
}
