// The drafts of this browser.
import type { Databases } from '../../core/database.ts';
import type { Runtime } from '../../core/runtime.ts';
import { databaseShelf } from './draft-shelf.ts';
import { createDrafts, type TourDrafts } from './drafts.ts';

/** A database that doesn't answer keeps nobody from drawing, nor from opening another tour. */
const PATIENCE_MS = 2000;
/** A page that stands still for seconds hears of the answer late itself: it counts short turns of its own. */
const TURN_MS = 100;

export async function openDrafts(
  runtime: Runtime,
  databases: Databases = globalThis.indexedDB,
): Promise<TourDrafts> {
  function patiently<Answer>(answer: Promise<Answer>): Promise<Answer> {
    const silence = new Promise<never>((_, reject) => {
      let left = PATIENCE_MS / TURN_MS;
      const turn = () =>
        left-- ? void runtime.after(TURN_MS, turn) : reject(new Error('no answer'));
      turn();
    });
    return Promise.race([answer, silence]);
  }
  const shelf = databaseShelf(databases);
  const drafts = createDrafts(runtime, { ...shelf, list: () => patiently(shelf.list()) });
  await patiently(drafts.recall()).catch((error) => console.warn('tours in the database', error));
  return drafts;
}
