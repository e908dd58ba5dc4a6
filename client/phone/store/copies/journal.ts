// Notes each change to the loose copies, so that their long list is seldom written.
import type { OfflineIndex } from '../../index/offline-index.ts';
import type { SafeFiles } from '../../index/safe-files.ts';
import type { OfflineJournalRecord } from '../../records.ts';
import type { StoreEnv } from '../store-env.ts';

export const LOOSE_LIST = 'auto/index.json';
export const JOURNAL = 'auto/journal.ndjson';
const FLUSH_MS = 10_000;
const MOST_LINES = 200;
const MOST_CHARACTERS = 64 * 1024;

export class Journal {
  readonly #env: StoreEnv;
  readonly #safe: SafeFiles;
  readonly #index: () => OfflineIndex;
  #waiting: string[];
  /** In the file and waiting. */
  #lines: number;
  #stopTimer: (() => void) | null;
  /** The last change: they come one after the other. */
  #last: Promise<void>;

  constructor(env: StoreEnv, safe: SafeFiles, index: () => OfflineIndex) {
    this.#env = env;
    this.#safe = safe;
    this.#index = index;
    this.#waiting = [];
    this.#lines = 0;
    this.#stopTimer = null;
    this.#last = Promise.resolve();
  }

  add(record: OfflineJournalRecord): void {
    this.#waiting.push(JSON.stringify(record));
    this.#lines++;
    this.#stopTimer ??= this.#env.runtime.after(FLUSH_MS, () => void this.flush());
  }

  /** Writes what waits. */
  async flush(): Promise<void> {
    await this.#inTurn(() => this.#append()).catch((error) => {
      this.#env.note(`journal write failed: ${error}`);
      // What is lost here stands in the whole list.
      this.#lines = MOST_LINES;
    });
    if (this.#lines >= MOST_LINES) await this.compact().catch(() => {});
  }

  /** Writes the whole list, and begins anew. */
  compact(): Promise<void> {
    return this.#inTurn(async () => {
      // Each flush tries again until the list is written.
      this.#lines = MOST_LINES;
      // The old journal must end as the list does, for an app that is killed between the two.
      await this.#append().catch(() => {});
      await this.#safe.replace(LOOSE_LIST, () => JSON.stringify(this.#index().serializeAuto()));
      await this.#safe.remove(JOURNAL);
      this.#lines = this.#waiting.length;
    });
  }

  /** What an earlier start has left. Whatever waits tells of the index before. */
  async startWith(lines: number, characters: number): Promise<void> {
    this.#waiting = [];
    this.#lines = lines;
    if (lines >= MOST_LINES || characters >= MOST_CHARACTERS) await this.compact().catch(() => {});
  }

  /** Forgets what waits. */
  clear(): void {
    this.#waiting = [];
    this.#lines = 0;
  }

  #append(): Promise<void> {
    this.#stopTimer?.();
    this.#stopTimer = null;
    return this.#safe.append(JOURNAL, () => {
      const lines = this.#waiting;
      this.#waiting = [];
      // Each line begins with its break, which also ends one that was torn.
      return lines.map((line) => `\n${line}`).join('');
    });
  }

  #inTurn(change: () => Promise<void>): Promise<void> {
    const turn = this.#last.then(change);
    this.#last = turn.catch(() => {});
    return turn;
  }
}
