// An app that is killed leaves files that nothing names yet, or no more. Each is noted before it comes or goes, so that
// the next start finds those alone, without a look at all that the phone holds.
import type { SafeFiles, UnsettledNotes } from '../../index/safe-files.ts';
import type { StoreEnv } from '../store-env.ts';

const NOTES = 'auto/unsettled.txt';
const folderOf = (path: string): string => path.slice(0, path.lastIndexOf('/'));
/** Each line begins with its break, which also ends one that was torn. */
const linesOf = (paths: readonly string[]): string => paths.map((path) => `\n${path}`).join('');

export class Unsettled implements UnsettledNotes {
  readonly #files: StoreEnv['files'];
  readonly #safe: () => SafeFiles;
  readonly #isNamed: (path: string) => boolean;
  #waiting: string[];
  /** Noted since this start; null once those of the last one are gone. */
  #own: string[] | null;
  #written: Promise<void>;

  constructor(files: StoreEnv['files'], safe: () => SafeFiles, isNamed: (path: string) => boolean) {
    this.#files = files;
    this.#safe = safe;
    this.#isNamed = isNamed;
    this.#waiting = [];
    this.#own = [];
    this.#written = Promise.resolve();
  }

  /** A download or a removal tells of thousands at once: they are noted together. */
  add(path: string): void {
    if (!path.startsWith('b/') || this.#isNamed(path)) return;
    if (!this.#waiting.length) this.#written = Promise.resolve().then(() => this.#write());
    this.#waiting.push(path);
  }

  written(): Promise<void> {
    return this.#written;
  }

  /** Removes what the last start has left. All that the phone holds must have been read. */
  async clearAway(): Promise<void> {
    const notes = await this.#files.read(NOTES, { text: true }).catch(() => '');
    const unnamed = [...new Set(notes.split('\n'))].filter((path) => path && !this.#isNamed(path));
    for (const folder of new Set(unnamed.map(folderOf))) {
      const there = await this.#files.list(folder).catch(() => []);
      const paths = new Set(there.map(({ name }) => `${folder}/${name.replace(/\.new$/, '')}`));
      const left = unnamed.filter((path) => paths.has(path));
      await Promise.all(left.map((path) => this.#safe().remove(path, this.#isNamed)));
    }
    await this.#safe().replace(NOTES, () => {
      const own = this.#own;
      this.#own = null;
      return notes && own ? linesOf(own) : null;
    });
  }

  #write(): Promise<void> {
    const text = () => {
      const paths = this.#waiting;
      this.#waiting = [];
      this.#own?.push(...paths);
      return linesOf(paths);
    };
    // A full phone has no room for the files either.
    return this.#safe()
      .append(NOTES, text)
      .catch(() => {});
  }
}
