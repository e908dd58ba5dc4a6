// Writes the saves' files: at once, or a little later those that can wait and those that a full phone has refused.
import { writeSave } from '../../index/named-files.ts';
import type { OfflineIndex } from '../../index/offline-index.ts';
import type { SafeFiles } from '../../index/safe-files.ts';
import { withRoom } from '../../index/with-room.ts';
import type { StoreEnv } from '../store-env.ts';

const LATER_MS = 60_000;

export interface SaveWriter {
  write(id: string): Promise<void>;
  /** A save lists thousands of files, and a start renews many that several saves share: each is written once. */
  later(ids: readonly string[]): void;
  /** Writes those that wait. */
  flush(): Promise<unknown>;
}

export function createSaveWriter(
  { runtime }: Pick<StoreEnv, 'runtime'>,
  safe: SafeFiles,
  index: () => OfflineIndex,
  makeRoom: () => Promise<unknown>,
): SaveWriter {
  /** By id, until it is written: a write under way may fail yet. A newer wish has a newer number. */
  const waiting = new Map<string, number>();
  let wishes = 0;
  let isDue = false;

  async function write(id: string): Promise<void> {
    const wish = ++wishes;
    waiting.set(id, wish);
    try {
      await withRoom(() => writeSave(safe, index, id), makeRoom);
      if (waiting.get(id) === wish) waiting.delete(id);
    } catch (error) {
      later([id]);
      throw error;
    }
  }

  function later(ids: readonly string[]): void {
    for (const id of ids) waiting.set(id, ++wishes);
    if (isDue || !waiting.size) return;
    isDue = true;
    runtime.after(LATER_MS, () => {
      isDue = false;
      void flush();
    });
  }

  const flush = () => Promise.allSettled([...waiting.keys()].map(write));
  return { write, later, flush };
}
