// The offline saves on a phone in memory, over a made-up site.
import type { FakeRuntime } from '../../core/fake-runtime.ts';
import { addNode } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { createPlugins } from '../bridge/plugins.ts';
import type { FakeFiles } from '../index/fake-files.ts';
import type { OfflineManifest, PlanRoots } from '../records.ts';
import { CHANNEL, fakeStoreEnv, settle, turns } from '../store/fake-store-env.ts';
import { createOfflineStore, type OfflineStore } from '../store/store.ts';
import { savesStore } from './phone-env.ts';
import type { Connection } from './queue/connection.ts';
import { createSaves, type Saves } from './saves.ts';
import type { SavesEnv } from './saves-env.ts';

/** The phone app's own page: its data come from elsewhere. */
const PAGE = 'https://localhost';
const CELL = 'E0110_N0470';
const STEPS = 10;
/** Reads and writes of a few files in a row. */
const TURNS = 100;

/** Bodies by path; a number is a status without a body, and so is a path that isn't there. */
export type FakeSite = Map<string, string | number>;

export const fakeSite = (): FakeSite =>
  new Map([
    ['/terrain/index.json', JSON.stringify({ fine: { [CELL]: {} } })],
    [`/terrain/fine/${CELL}.nq.gz`, 'heights'],
    ...fakeForecast('2027-01-20', '2027012000', 'snow'),
  ]);

/** One day with one cell, in the folder of its run. */
export const fakeForecast = (today: string, run: string, snow: string) =>
  [
    [
      '/data/current.json',
      JSON.stringify({ today, dates: { [today]: { dezorozer_30m: { path: run } } } }),
    ],
    [`/data/${run}/index.json`, JSON.stringify({ cells: [CELL] })],
    [`/data/${run}/cells/${CELL}.nq.gz`, snow],
  ] as const;

/** `rev` counts how often it was saved. */
export function tour(id: string, title: string, lon = 11.05, rev = 1): TourDocument {
  const document = newRoute({ title });
  Object.assign(document.velmora, { id, rev });
  addNode(document, { lon, lat: 47.05 });
  return document;
}

/** What a test changes as it goes. */
export interface FakeSurroundings {
  isOnline: boolean;
  /** Requests get neither an answer nor an error. */
  isSilent: boolean;
  /** "2g" is a poor link. */
  effectiveType: string | null;
  connection: Connection;
  /** Nobody looks at it at first. */
  readonly page: EventTarget & { hidden: boolean };
  roots: PlanRoots;
  /** Hears each notice at the moment when the person reads it. */
  heard(text: string): void;
  /** Something that people see of the saves is another now. */
  changed(): void;
}

export interface FakeSaves {
  readonly saves: Saves;
  readonly store: OfflineStore;
  readonly disk: FakeFiles;
  readonly runtime: FakeRuntime;
  readonly around: FakeSurroundings;
  /** Paths that the network was asked for. */
  readonly asked: string[];
  readonly toasts: string[];
  /** What the person was asked about. */
  readonly questions: string[];
  /** Until a download runs. */
  started(): Promise<void>;
  /** Lets time pass, and everything that it brings end. */
  pass(ms?: number): Promise<void>;
  manifest(id: string): OfflineManifest | undefined;
  /** Sets how much may be kept, in bytes. */
  limit(bytes: number): void;
}

/** `content` is what an earlier start has left on the phone. */
export async function fakeSaves(
  site: FakeSite = fakeSite(),
  content?: FakeFiles['content'],
): Promise<FakeSaves> {
  const storeEnv = fakeStoreEnv(content);
  const { runtime, disk } = storeEnv;
  const asked: string[] = [];
  const toasts: string[] = [];
  const questions: string[] = [];
  const around: FakeSurroundings = {
    isOnline: true,
    isSilent: false,
    effectiveType: null,
    connection: { type: 'wifi', metered: false },
    roots: { terrain: `${PAGE}/terrain`, data: `${PAGE}/data` },
    page: Object.assign(new EventTarget(), { hidden: true }),
    heard() {},
    changed() {},
  };

  async function fetch(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
    const path = String(input).replace(CHANNEL, '');
    asked.push(path);
    await turns(1);
    if (!around.isOnline) throw new TypeError('Failed to fetch');
    if (around.isSilent) {
      return new Promise((_, fail) => {
        init?.signal?.addEventListener('abort', () => fail(init.signal?.reason));
      });
    }
    const body = site.get(path) ?? 404;
    return typeof body === 'number' ? new Response(null, { status: body }) : new Response(body);
  }

  const store = createOfflineStore({
    ...storeEnv,
    plugin: createPlugins(),
    fetch,
    isOnline: () => around.isOnline,
    effectiveType: () => around.effectiveType,
    isForced: false,
    tell: () => {},
  });
  await settle();
  const env: SavesEnv = {
    store: savesStore(store),
    files: store.copies.safe,
    clock: runtime,
    page: around.page,
    roots: () => around.roots,
    isOnline: () => around.isOnline,
    connection: () => around.connection,
    refreshConnection: async () => {},
    wifiOnly: () => true,
    askWifi({ name }) {
      questions.push(name);
      return true;
    },
    closeWifi: () => {},
    toast(text) {
      toasts.push(text);
      around.heard(text);
    },
    note: () => {},
    changed: () => around.changed(),
  };

  const saves = createSaves(env);
  return {
    saves,
    store,
    disk,
    runtime,
    around,
    asked,
    toasts,
    questions,
    async started() {
      while (!saves.job) await turns(1);
    },
    async pass(ms = 1000) {
      for (let step = 0; step < STEPS; step++) {
        await turns(TURNS);
        await runtime.advance(ms / STEPS);
      }
    },
    manifest: (id) => store.copies.index.tours.get(id),
    limit: (bytes) => void runtime.local.write('velmora.offline.limit', String(bytes)),
  };
}
