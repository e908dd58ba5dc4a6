// The drafts of this browser.
import type { Runtime } from '../../core/runtime.ts';
import { databaseShelf } from './draft-shelf.ts';
import { createDrafts, type TourDrafts } from './drafts.ts';

/** A database that doesn't answer keeps nobody from drawing. */
const PATIENCE_MS = 2000;

export async function openDrafts(runtime: Runtime): Promise<TourDrafts> {
  const drafts = createDrafts(runtime, databaseShelf(globalThis.indexedDB));
  const recalling = drafts.recall().catch((error) => console.warn('tours in the database', error));
  await Promise.race([
    recalling,
    new Promise<void>((resolve) => void runtime.after(PATIENCE_MS, resolve)),
  ]);
  return drafts;
}
