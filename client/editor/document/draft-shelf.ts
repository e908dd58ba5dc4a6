// Where drawn tours are kept: a database, which has room for many winters and loses nothing that it has written.
import { type Databases, openStore } from '../../core/database.ts';

/** A drawing at one of its moments. */
export interface DraftMark {
  /** Whoever goes on with a drawing has a new one: two tabs never write over each other's. */
  readonly key: string;
  /** Milliseconds since 1970. */
  readonly at: number;
}

export interface StoredDraft extends DraftMark {
  /** What it goes on from, and takes the place of, the latest last. Earlier versions of the page noted that one alone. */
  readonly after?: DraftMark | readonly DraftMark[];
  /** Nothing is lost with it: it is blank, or just as a file brought it. */
  readonly isSpare: boolean;
  readonly text: string;
}

export interface DraftShelf {
  list(): Promise<readonly StoredDraft[]>;
  /**
   * Takes drafts out and then puts others in, all or nothing, but touches none that has been drawn on since. Rejects
   * where there is no room, or no database.
   */
  change(put: readonly StoredDraft[], take: readonly DraftMark[]): Promise<void>;
}

export function databaseShelf(databases: Databases): DraftShelf {
  const run = openStore(databases, { database: 'velmora-tours', store: 'drafts', keyPath: 'key' });
  return {
    list: () => run('readonly', (store): IDBRequest<StoredDraft[]> => store.getAll()),
    async change(put, take) {
      await run('readwrite', (store) => {
        function unlessNewer({ key, at }: DraftMark, act: () => void): void {
          const asking: IDBRequest<StoredDraft | undefined> = store.get(key);
          asking.onsuccess = () => {
            if (!asking.result || asking.result.at <= at) act();
          };
        }
        for (const mark of take) unlessNewer(mark, () => store.delete(mark.key));
        for (const draft of put) unlessNewer(draft, () => store.put(draft));
      });
    },
  };
}
