// Reads from the phone's files what an earlier start has kept.
import { isRecord } from '../../../core/foreign-json.ts';
import { replayJournal } from '../../index/journal-replay.ts';
import { OfflineIndex } from '../../index/offline-index.ts';
import type { SafeFiles } from '../../index/safe-files.ts';
import type { OfflineManifest } from '../../records.ts';
import type { StoreEnv } from '../store-env.ts';
import { JOURNAL, LOOSE_LIST } from './journal.ts';

export const SAVES = 'tours';
export const savePath = (id: string): string => `${SAVES}/${id}.json`;

export interface LoadedIndex {
  readonly index: OfflineIndex;
  /** Of the journal. */
  readonly lines: number;
  readonly characters: number;
}

export async function loadIndex(
  { files, note }: Pick<StoreEnv, 'files' | 'note'>,
  safe: SafeFiles,
): Promise<LoadedIndex> {
  const index = new OfflineIndex();
  const read = (path: string) => files.read(path, { text: true });

  /** A save lists thousands of files, and the page's first request waits for it. */
  const readSave = (path: string) =>
    files.readFast(path).then(
      (bytes) => new TextDecoder().decode(bytes),
      () => read(path),
    );

  await Promise.all([safe.recover(SAVES), safe.recover('auto')]);
  const listed = await files.list(SAVES).catch((error: unknown) => {
    note(`no offline directory yet (${error})`);
    return [];
  });
  const names = listed.map(({ name }) => name).filter((name) => name.endsWith('.json'));
  const texts = await Promise.allSettled(names.map((name) => readSave(`${SAVES}/${name}`)));
  for (const [i, text] of texts.entries()) {
    try {
      if (text.status === 'rejected') throw text.reason;
      index.put(manifestOf(JSON.parse(text.value)));
    } catch (error) {
      note(`manifest ${names[i]} unreadable: ${error}`);
    }
  }

  const loose = await read(LOOSE_LIST).catch(() => 'null');
  index.loadAuto(parse(loose));
  const journal = await read(JOURNAL).catch(() => '');
  return { index, lines: replayJournal(index, journal), characters: journal.length };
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
