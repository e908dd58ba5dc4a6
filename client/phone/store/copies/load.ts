// Reads from the phone's files what an earlier start has kept.
import { isRecord } from '../../../core/foreign-json.ts';
import { replayJournal } from '../../index/journal-replay.ts';
import { SAVES } from '../../index/named-files.ts';
import type { OfflineIndex } from '../../index/offline-index.ts';
import type { SafeFiles } from '../../index/safe-files.ts';
import type { OfflineManifest } from '../../records.ts';
import type { StoreEnv } from '../store-env.ts';
import type { ReadFile } from './fast-read.ts';
import { JOURNAL, LOOSE_LIST } from './journal.ts';

export interface LoadedIndex {
  /** Of the journal. */
  readonly lines: number;
  readonly characters: number;
  /** No save was unreadable: what nothing names is needed by nobody. */
  readonly isWhole: boolean;
}

/** Fills an empty index. */
export async function loadIndex(
  { files, note }: Pick<StoreEnv, 'files' | 'note'>,
  { safe, readFile }: { readonly safe: SafeFiles; readonly readFile: ReadFile },
  index: OfflineIndex,
): Promise<LoadedIndex> {
  const read = (path: string) => files.read(path, { text: true });

  await Promise.all([safe.recover(SAVES), safe.recover('auto')]);
  const listed = await files.list(SAVES).catch((error: unknown) => {
    note(`no offline directory yet (${error})`);
    return [];
  });
  const names = listed.map(({ name }) => name).filter((name) => name.endsWith('.json'));
  let isWhole = true;
  // A save lists thousands of files, and the page's first request waits for it.
  const saves = await Promise.allSettled(names.map((name) => readFile(`${SAVES}/${name}`)));
  for (const [i, save] of saves.entries()) {
    try {
      if (save.status === 'rejected') throw save.reason;
      index.put(manifestOf(JSON.parse(new TextDecoder().decode(save.value))));
    } catch (error) {
      isWhole = false;
      note(`manifest ${names[i]} unreadable: ${error}`);
    }
  }

  const loose = await read(LOOSE_LIST).catch(() => 'null');
  index.loadAuto(parse(loose));
  const journal = await read(JOURNAL).catch(() => '');
  return { lines: replayJournal(index, journal), characters: journal.length, isWhole };
}

function manifestOf(document: unknown): OfflineManifest {
  if (!isRecord(document) || typeof document.id !== 'string' || !Array.isArray(document.entries)) {
    throw new Error('not a save');
  }
  return { pin: true, ...document } as unknown as OfflineManifest;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
