// Counts who needs each file, and keeps the sums that every write asks for.

export interface FileUsers {
  /** How many saves and loose copies name the file. */
  readonly refs: number;
  /** How many of them are kept saves. */
  readonly kept: number;
  readonly bytes: number;
}

type Counts = { -readonly [Key in keyof FileUsers]: FileUsers[Key] };

export class FileUse {
  readonly files: Map<string, Counts>;
  total: number;
  /** Of files that a kept save needs. */
  kept: number;

  constructor() {
    this.files = new Map();
    this.total = 0;
    this.kept = 0;
  }

  add(blob: string, bytes: number, isKept = false): void {
    let file = this.files.get(blob);
    if (!file) {
      file = { refs: 0, kept: 0, bytes: 0 };
      this.files.set(blob, file);
    }
    file.refs++;
    if (isKept && !file.kept++) this.kept += file.bytes;
    // A row without a size doesn't wipe out a known one.
    if (bytes > 0) this.#resize(file, bytes);
  }

  /** True when nothing needs the file any more. */
  remove(blob: string, isKept = false): boolean {
    const file = this.files.get(blob);
    if (!file) return true;
    if (isKept && !--file.kept) this.kept -= file.bytes;
    if (--file.refs > 0) return false;
    this.total -= file.bytes;
    this.files.delete(blob);
    return true;
  }

  /** One of its users names another file, or the same one in a new size. */
  move(from: string, to: string, bytes: number, isKept = false): void {
    if (from !== to) {
      this.remove(from, isKept);
      this.add(to, bytes, isKept);
    }
    this.measure(to, bytes);
  }

  /** What a file was found to hold. Rows that were written before it changed may tell another size. */
  measure(blob: string, bytes: number): void {
    const file = this.files.get(blob);
    if (file) this.#resize(file, bytes);
  }

  #resize(file: Counts, bytes: number): void {
    const more = bytes - file.bytes;
    file.bytes = bytes;
    this.total += more;
    if (file.kept) this.kept += more;
  }
}
