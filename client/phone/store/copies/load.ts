// Reads from the phone's files what an earlier start has kept.
import { asText, isRecord, parsed } from '../../../core/foreign-json.ts';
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
  /** All was read that was there: what nothing names is needed by nobody. */
  readonly isWhole: boolean;
}

interface LoadEnv extends Pick<StoreEnv, 'files' | 'note'> {
  readonly safe: SafeFiles;
  readonly readFile: ReadFile;
}

/** Fills an empty index. */
export async function loadIndex(env: LoadEnv, index: OfflineIndex): Promise<LoadedIndex> {
  const { files, note, safe } = env;
  let isWhole = true;
  const recover = (folder: string) =>
    safe.recover(folder).catch((error: unknown) => {
      isWhole = false;
      note(`no offline directory yet (${error})`);
      return new Set<string>();
    });
  const [inSaves, inAuto] = await Promise.all([recover(SAVES), recover('auto')]);
  const read = (path: string) =>
    files.read(path, { text: true }).catch(() => {
      if (inAuto.has(path)) isWhole = false;
      return '';
    });

  if (!(await loadSaves(inSaves, env, index))) isWhole = false;
  index.loadAuto(parsed(await read(LOOSE_LIST)));
  const journal = await read(JOURNAL);
  return { lines: replayJournal(index, journal), characters: journal.length, isWhole };
}

/** False when one of them can't be read. */
async function loadSaves(
  there: ReadonlySet<string>,
  { readFile, note }: LoadEnv,
  index: OfflineIndex,
): Promise<boolean> {
  const paths = [...there].filter((path) => path.endsWith('.json'));
  // A save lists thousands of files, and the page's first request waits for it.
  const saves = await Promise.allSettled(paths.map(readFile));
  let isWhole = true;
  for (const [i, save] of saves.entries()) {
    try {
      if (save.status === 'rejected') throw save.reason;
      index.put(manifestOf(JSON.parse(new TextDecoder().decode(save.value))));
    } catch (error) {
      isWhole = false;
      note(`manifest ${paths[i]?.slice(SAVES.length + 1)} unreadable: ${error}`);
    }
  }
  return isWhole;
}

function manifestOf(document: unknown): OfflineManifest {
  if (!isRecord(document) || typeof document.id !== 'string' || !Array.isArray(document.entries)) {
    throw new Error('not a save');
  }
  const isDemoted = document.v !== 3 && document.pin === false && isOwnWork(document);
  const manifest = {
    pin: true,
    ...document,
    ...(isDemoted && { pin: true, refreshedAt: 0 }),
    v: 3,
  };
  return manifest as unknown as OfflineManifest;
}

/**
 * Until the third version, what a person had saved lay among the tours that were only opened if its map had no room.
 * Others have a link, or were never saved. The next refresh finds out whether the map has room now.
 */
function isOwnWork({ kind, link, tour }: Readonly<Record<string, unknown>>): boolean {
  const document = parsed(asText(tour));
  const header = isRecord(document) && document.velmora;
  return kind === 'area' || (!link && isRecord(header) && Number(header.rev) > 1);
}
