// Takes saves off the phone. A file goes only when no other save and no loose copy needs it.
import { removeSave, removeUnnamed } from '../index/named-files.ts';
import { dequeue } from './queue/download-queue.ts';
import type { SavesEnv, SavesState } from './saves-env.ts';

export interface Removals {
  removeTour(id: string, options?: { quiet?: boolean }): Promise<void>;
  /** Everything that nobody asked to keep. */
  clearAutomatic(): Promise<void>;
  removeAll(): Promise<void>;
}

export function createRemovals(env: SavesEnv, state: SavesState): Removals {
  const { store, files } = env;
  const { queue } = state;
  const index = () => store.index;

  function cancelRunning(): void {
    if (state.running) state.running.cancelled = true;
  }

  async function removeTour(id: string, { quiet = false } = {}): Promise<void> {
    if (state.running?.id === id) cancelRunning();
    dequeue(queue, id);
    const orphans = store.index.drop(id);
    env.closeWifi();
    env.changed();
    // First the record: it must not name files that are gone.
    await removeSave(files, index, id);
    await removeUnnamed(files, index, orphans);
    if (!quiet) env.note(`removed a tour: ${orphans.length} files deleted`);
  }

  async function clearAutomatic(): Promise<void> {
    const { tours, loose } = store.index;
    const ids = [...tours.values()].filter(({ pin }) => !pin).map(({ id }) => id);
    const before = store.index.refs.size;
    await Promise.all(ids.map((id) => removeTour(id, { quiet: true })));
    const orphans = [...loose.keys()].flatMap((key) => store.index.dropLoose(key));
    const isListed = await store.compactAuto().then(
      () => true,
      () => false,
    );
    await removeUnnamed(files, index, orphans);
    // A full phone had no room for the list until now.
    if (!isListed) await store.compactAuto().catch(() => {});
    env.changed();
    env.note(`cleared automatic cache: ${before - store.index.refs.size} files deleted`);
  }

  async function removeAll(): Promise<void> {
    cancelRunning();
    queue.jobs.length = 0;
    queue.prompted.clear();
    env.closeWifi();
    await store.clear().catch(() => {});
    env.changed();
  }

  return { removeTour, clearAutomatic, removeAll };
}
