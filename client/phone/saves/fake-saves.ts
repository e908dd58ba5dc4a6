// The offline saves over a made-up site and a phone in memory.
import { type FakeRuntime, fakeRuntime } from '../../core/fake-runtime.ts';
import { createFakeFiles, type FakeFiles } from '../index/fake-files.ts';
import { keyOf } from '../index/keys.ts';
import { OfflineIndex } from '../index/offline-index.ts';
import { SafeFiles } from '../index/safe-files.ts';
import type { OfflineManifest, PlanRoots } from '../records.ts';
import type { Connection } from './queue/connection.ts';
import { createSaves, type Saves } from './saves.ts';
import type { SavesEnv } from './saves-env.ts';

export const SITE = 'https://brelkan.example';
const CELL = 'E0110_N0470';

/** Bodies by address; a number is a status without a body. */
export type FakeSite = Map<string, string | number>;

export const fakeSite = (): FakeSite =>
  new Map<string, string | number>([
    [`${SITE}/terrain/index.json`, JSON.stringify({ fine: { [CELL]: {} } })],
    [`${SITE}/terrain/fine/${CELL}.nq.gz`, 'heights'],
    [
      `${SITE}/data/current.json`,
      JSON.stringify({
        today: '2027-01-20',
        dates: { '2027-01-20': { dezorozer_30m: { path: 'fine' } } },
      }),
    ],
    [`${SITE}/data/fine/index.json`, JSON.stringify({ cells: [CELL] })],
    [`${SITE}/data/fine/cells/${CELL}.nq.gz`, 'snow'],
    ...['tree/index', 'tree/index_d10', 'landcover/index'].map(
      (name) => [`${SITE}/terrain/${name}.json`, 404] as const,
    ),
  ]);

export const tour = (id: string, title: string, lon = 11.05) => ({
  velmora: { id, title },
  features: [{ geometry: { type: 'Point', coordinates: [lon, 47.05] } }],
});

export interface FakeSaves {
  readonly saves: Saves;
  readonly env: SavesEnv;
  readonly files: FakeFiles;
  readonly runtime: FakeRuntime;
  /** Addresses that the network was asked for. */
  readonly asked: string[];
  readonly toasts: string[];
  readonly questions: string[];
  /** What a test changes as it goes. */
  readonly phone: {
    isOnline: boolean;
    linkPoor: boolean;
    connection: Connection;
    roots: PlanRoots;
    limit: number;
    unreadable: Set<string>;
  };
  /** Lets everything that is under way end. */
  settle(ms?: number): Promise<void>;
  manifest(id: string): OfflineManifest | undefined;
}

export async function fakeSaves(
  site: FakeSite = fakeSite(),
  files: FakeFiles = createFakeFiles(),
  startMs?: number,
): Promise<FakeSaves> {
  const runtime = fakeRuntime(startMs);
  const safe = new SafeFiles(files);
  const index = await load(files, safe);
  const asked: string[] = [];
  const toasts: string[] = [];
  const questions: string[] = [];
  const phone: FakeSaves['phone'] = {
    isOnline: true,
    linkPoor: false,
    connection: { type: 'wifi', metered: false },
    roots: { terrain: `${SITE}/terrain`, data: `${SITE}/data` },
    limit: 2 ** 31,
    unreadable: new Set(),
  };

  async function netFetch(url: string): Promise<Response> {
    asked.push(url.slice(SITE.length));
    const body = site.get(url) ?? 404;
    if (!phone.isOnline) throw new TypeError('Failed to fetch');
    return typeof body === 'number' ? new Response(null, { status: body }) : new Response(body);
  }

  const env: SavesEnv = {
    store: {
      index,
      get linkPoor() {
        return phone.linkPoor;
      },
      forced: false,
      link: { record: () => {} },
      limit: () => phone.limit,
      keyOf: (url) => keyOf(url),
      get: (url) => index.get(url),
      isUnreadable: (key) => phone.unreadable.has(key),
      markWritten: (key) => void phone.unreadable.delete(key),
      async fetch(url) {
        const saved = index.get(url);
        return saved ? new Response(await files.read(saved.blob, { text: true })) : netFetch(url);
      },
      netFetch,
      evictAuto: async () => {},
      compactAuto: async () => {},
      async clear() {
        await files.remove('');
        for (const id of [...index.tours.keys()]) index.drop(id);
      },
    },
    files: safe,
    clock: runtime,
    roots: () => phone.roots,
    isOnline: () => phone.isOnline,
    connection: () => phone.connection,
    refreshConnection: async () => {},
    wifiOnly: () => true,
    askWifi: ({ name }) => void questions.push(name),
    closeWifi: () => {},
    toast: (text) => void toasts.push(text),
    note: () => {},
    changed: () => {},
  };

  return {
    saves: createSaves(env),
    env,
    files,
    runtime,
    asked,
    toasts,
    questions,
    phone,
    async settle(ms = 1000) {
      for (let turn = 0; turn < 10; turn++) {
        await new Promise((done) => setTimeout(done));
        await runtime.advance(ms / 10);
      }
    },
    manifest: (id) => index.tours.get(id),
  };
}

/** As the phone's folder has it. */
async function load(files: FakeFiles, safe: SafeFiles): Promise<OfflineIndex> {
  const index = new OfflineIndex();
  await safe.recover('tours');
  for (const entry of await files.list('tours')) {
    index.put(JSON.parse(await files.read(`tours/${entry}`, { text: true })));
  }
  return index;
}
