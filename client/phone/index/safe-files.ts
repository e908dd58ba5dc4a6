// Changes files so that an app that is killed at any moment finds the old content or the new, never half of it.
import { parsed } from '../../core/foreign-json.ts';

/** The offline folder; paths are relative to it. */
export interface OfflineFiles {
  write(path: string, data: string | Uint8Array, options?: { append?: boolean }): Promise<unknown>;
  read(path: string, options: { text: true }): Promise<string>;
  /** Over whatever has the new name. */
  rename(from: string, to: string): Promise<unknown>;
  remove(path: string): Promise<unknown>;
  list(folder: string): Promise<readonly { readonly name: string }[]>;
}

type IsNeeded = (path: string) => boolean;

/** Which files were coming or going when the app was killed. */
export interface UnsettledNotes {
  add(path: string): void;
  /** All of them are written down. */
  written(): Promise<void>;
}

const NO_NOTES: UnsettledNotes = { add() {}, async written() {} };
const NEW = '.new';
const ignore = () => {};

export class SafeFiles {
  readonly #files: OfflineFiles;
  readonly #notes: UnsettledNotes;
  /** The last change under way of each file: only one runs at a time. */
  readonly #turns: Map<string, Promise<unknown>>;
  readonly #running: Set<Promise<void>>;
  readonly #holds: Map<string, number>;
  /** Files that were to go while somebody held them, and who may need them after all. */
  readonly #leaving: Map<string, IsNeeded>;
  /** Until it settles, no change begins. */
  #closed: Promise<void> | null;

  constructor(files: OfflineFiles, notes: UnsettledNotes = NO_NOTES) {
    this.#files = files;
    this.#notes = notes;
    this.#turns = new Map();
    this.#running = new Set();
    this.#holds = new Map();
    this.#leaving = new Map();
    this.#closed = null;
  }

  /**
   * A function tells what to write when the file's turn has come; null leaves the file as it is. Half of a file that
   * nobody needs yet does no harm, and writing it at once saves the phone a step.
   */
  async replace(
    path: string,
    data: string | Uint8Array | (() => string | null),
    isNeeded: IsNeeded = () => true,
  ): Promise<void> {
    await this.#notes.written();
    return this.#inTurn(path, async () => {
      const now = typeof data === 'function' ? data() : data;
      if (now === null) return;
      const isNew = !isNeeded(path);
      const draft = isNew ? path : path + NEW;
      try {
        await this.#files.write(draft, now);
      } catch (error) {
        // On a full phone, its half would take the last room.
        await this.#files.remove(draft).catch(ignore);
        throw error;
      }
      if (!isNew) await this.#files.rename(draft, path);
    });
  }

  /** `text` tells what to add when the file's turn has come: with nothing, the file stays as it is. */
  append(path: string, text: () => string): Promise<void> {
    return this.#inTurn(path, async () => {
      const more = text();
      if (more) await this.#files.write(path, more, { append: true });
    });
  }

  /**
   * A missing file is gone already. `isNeeded` is asked when the file's turn has come. One that somebody holds goes
   * when it is let go.
   */
  async remove(path: string, isNeeded: IsNeeded = () => false): Promise<void> {
    await this.#notes.written();
    return this.#inTurn(path, async () => {
      if (isNeeded(path)) return;
      if (this.isHeld(path)) {
        this.#leaving.set(path, isNeeded);
        return;
      }
      // First, or the next start would take it for the file itself.
      await this.#files.remove(path + NEW).catch(ignore);
      await this.#files.remove(path).catch(ignore);
    });
  }

  /** Nothing removes the file until the answer is called: it is being written, or a download counts on it. */
  hold(path: string): () => void {
    this.#notes.add(path);
    this.#holds.set(path, (this.#holds.get(path) ?? 0) + 1);
    let isHeld = true;
    return () => {
      if (!isHeld) return;
      isHeld = false;
      const left = (this.#holds.get(path) ?? 0) - 1;
      if (left > 0) {
        this.#holds.set(path, left);
        return;
      }
      this.#holds.delete(path);
      const isNeeded = this.#leaving.get(path);
      if (this.#leaving.delete(path)) void this.remove(path, isNeeded);
    };
  }

  isHeld(path: string): boolean {
    return this.#holds.has(path);
  }

  /** Runs when all changes under way have ended; those that come meanwhile wait for its end. */
  async alone(change: () => Promise<void>): Promise<void> {
    while (this.#closed) await this.#closed;
    const ended = Promise.allSettled(this.#running).then(change);
    this.#closed = ended.catch(ignore).then(() => {
      this.#closed = null;
    });
    await ended;
  }

  /** Ends what an earlier start had begun in a folder of JSON files, and tells the paths that are there then. */
  async recover(folder: string): Promise<Set<string>> {
    const paths = (await this.#files.list(folder)).map(({ name }) => `${folder}/${name}`);
    const whole = new Set(paths.filter((path) => !path.endsWith(NEW)));
    for (const draft of paths.filter((path) => path.endsWith(NEW))) {
      // One that can't be read now may be whole: it waits for the next start, or the next write.
      const text = await this.#files.read(draft, { text: true }).catch(() => null);
      if (text === null) continue;
      const path = draft.slice(0, -NEW.length);
      const isTorn = parsed(text) === undefined;
      const change = isTorn
        ? this.#files.remove(draft)
        : this.#files.rename(draft, path).then(() => whole.add(path));
      await change.catch(ignore);
    }
    return whole;
  }

  async #inTurn(path: string, change: () => Promise<void>): Promise<void> {
    const turn = (this.#turns.get(path) ?? Promise.resolve())
      .catch(ignore)
      .then(() => this.#run(change));
    this.#turns.set(path, turn);
    try {
      await turn;
    } finally {
      if (this.#turns.get(path) === turn) this.#turns.delete(path);
    }
  }

  async #run(change: () => Promise<void>): Promise<void> {
    while (this.#closed) await this.#closed;
    const running = change();
    this.#running.add(running);
    try {
      await running;
    } finally {
      this.#running.delete(running);
    }
  }
}
