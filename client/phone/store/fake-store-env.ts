// The copies' surroundings for tests: a phone in memory that can be killed and started again.
import { type FakeRuntime, fakeRuntime } from '../../core/fake-runtime.ts';
import { createPhoneFiles } from '../bridge/offline-files.ts';
import { createPlugins } from '../bridge/plugins.ts';
import { createFakeShell, type FakeShell, type FakeShellOptions } from '../fake/fake-shell.ts';
import { createFakeFiles, type FakeFiles } from '../index/fake-files.ts';
import type { StoreEnv } from './store-env.ts';

export const CHANNEL = 'https://beta.brelkan.example';

export interface FakeStoreEnv extends StoreEnv {
  readonly runtime: FakeRuntime;
  readonly disk: FakeFiles;
  readonly shell: FakeShell;
  readonly notes: string[];
  /** To requests that the phone itself makes. */
  answer: () => Promise<Response>;
}

/** `content` is what an earlier start has left. */
export function fakeStoreEnv(
  content?: FakeFiles['content'],
  options: Partial<FakeShellOptions> = {},
): FakeStoreEnv {
  const disk = createFakeFiles(content);
  const shell = createFakeShell({ disk, fetch: () => env.answer(), ...options });
  globalThis.phoneShell = shell;
  const runtime = fakeRuntime();
  const notes: string[] = [];
  const env: FakeStoreEnv = {
    answer: async () => Promise.reject(new TypeError('Failed to fetch')),
    files: createPhoneFiles(createPlugins(), shell.webFetch),
    runtime,
    page: {
      base: 'https://localhost/',
      origin: 'https://localhost',
      isOwnCopy: true,
      channel: CHANNEL,
    },
    note: (text) => void notes.push(text),
    whenIdle: (run) => void setImmediate(run),
    disk,
    shell,
    notes,
  };
  return env;
}

/** Only tests run this, in Node, whose timers take a millisecond each. */
declare const setImmediate: (run: () => void) => void;

/** Lets what is under way go on, as often as it waits for something that needs no clock. */
export async function turns(count: number): Promise<void> {
  for (let turn = 0; turn < count; turn++) await new Promise<void>((done) => setImmediate(done));
}

/** Lets everything end that needs no clock. */
export const settle = () => turns(20);
