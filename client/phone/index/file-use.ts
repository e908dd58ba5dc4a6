// Counts who needs each file, and keeps the sums that every write asks for.

export class FileUse {
  readonly refs: Map<string, number>;
  readonly bytes: Map<string, number>;
  total: number;
  /** Of files that a kept save needs. */
  kept: number;
  readonly #keptRefs: Map<string, number>;

  constructor() {
    this.refs = new Map();
    this.bytes = new Map();
    this.total = 0;
    this.kept = 0;
    this.#keptRefs = new Map();
  }

  add(blob: string, bytes: number, isKept = false): void {
    this.refs.set(blob, (this.refs.get(blob) ?? 0) + 1);
    if (isKept) {
      const before = this.keptRefs(blob);
      this.#keptRefs.set(blob, before + 1);
      if (!before) this.kept += this.bytes.get(blob) ?? 0;
    }
    // A row without a size doesn't wipe out a known one.
    if (bytes > 0 || !this.bytes.has(blob)) this.#resize(blob, bytes || 0);
  }

  /** True when nothing needs the file any more. */
  remove(blob: string, isKept = false): boolean {
    const left = (this.refs.get(blob) ?? 0) - 1;
    if (isKept) {
      const keptLeft = this.keptRefs(blob) - 1;
      if (keptLeft > 0) this.#keptRefs.set(blob, keptLeft);
      else if (this.#keptRefs.delete(blob)) this.kept -= this.bytes.get(blob) ?? 0;
    }
    if (left > 0) {
      this.refs.set(blob, left);
      return false;
    }
    this.total -= this.bytes.get(blob) ?? 0;
    this.refs.delete(blob);
    this.bytes.delete(blob);
    return true;
  }

  /** How many kept saves need the file. */
  keptRefs(blob: string): number {
    return this.#keptRefs.get(blob) ?? 0;
  }

  /** One of its users names another file, or the same one in a new size. */
  move(from: string, to: string, bytes: number, isKept = false): void {
    if (from !== to) {
      this.remove(from, isKept);
      this.add(to, bytes, isKept);
    }
    this.#resize(to, bytes);
  }

  /** What a file was found to hold. Rows that were written before it changed may tell another size. */
  measure(blob: string, bytes: number): void {
    if (this.bytes.has(blob) && this.bytes.get(blob) !== bytes) this.#resize(blob, bytes);
  }

  #resize(blob: string, bytes: number): void {
    const more = bytes - (this.bytes.get(blob) ?? 0);
    this.bytes.set(blob, bytes);
    this.total += more;
    if (this.#keptRefs.has(blob)) this.kept += more;
  }
}
