// Counts the bytes of every file that the page reads: the loading screen and the download pill show
// them, and the map redraws when a file has ended.

export interface NetFile {
  /** Declared size, 0 when none was. */
  readonly w: number;
  got: number;
  /** Size of the transfer, 0 while unknown. */
  total: number;
  readonly label: string;
  /** Read ahead: no reason to redraw or to wait. */
  readonly silent: boolean;
}

/** The link's speed is taken over this much time with something in flight. */
const HISTORY_MS = 4000;
const SHORTEST_MS = 400;

export class Net {
  readonly files = new Map<string | number, NetFile>();
  /** Bytes of all files that have ended, and of those that are not silent. */
  done = 0;
  doneUser = 0;
  userFiles = 0;
  readonly listeners = new Set<(net: Net) => void>();
  /** Milliseconds in which something was in flight. */
  busy = 0;
  /** When the link last brought anything, in the time of `ticksMs`. */
  heardMs = Number.NEGATIVE_INFINITY;
  hist: [busyMs: number, bytes: number][] = [];

  readonly #ticksMs: () => number;
  #lastT: number;
  #wasBusy = false;

  constructor(ticksMs: () => number) {
    this.#ticksMs = ticksMs;
    this.#lastT = ticksMs();
  }

  begin(key: string | number, declared: number, label: string, { silent = false } = {}): void {
    this.files.set(key, { w: declared, got: 0, total: 0, label, silent });
    if (!silent) this.userFiles++;
    this.#emit();
  }

  progress(key: string | number, got: number, total: number, isCopy = false): void {
    const file = this.files.get(key);
    if (!file) return;
    if (got > file.got && !isCopy) this.heardMs = this.#ticksMs();
    file.got = got;
    if (total) file.total = total;
    this.#emit();
  }

  /** However it ended, a declared size counts as loaded. */
  end(key: string | number): void {
    const file = this.files.get(key);
    if (!file) return;
    this.files.delete(key);
    const bytes = file.w || file.got;
    this.done += bytes;
    if (!file.silent) {
      this.doneUser += bytes;
      this.userFiles--;
    }
    this.#emit();
  }

  /** Bytes loaded on the scale of the declared sizes, which are not those of the transfer. */
  loadedEq(): number {
    let sum = this.done;
    for (const { w, got, total } of this.files.values()) {
      if (!w) sum += got;
      else if (total) sum += w * Math.min(1, got / total);
    }
    return sum;
  }

  expectedEq(): number {
    let sum = this.done;
    for (const { w, got, total } of this.files.values()) sum += w || Math.max(got, total);
    return sum;
  }

  /** Bits a second; undefined until there is enough to tell. */
  bps(): number | undefined {
    const first = this.hist.at(0);
    const last = this.hist.at(-1);
    if (!first || !last || last[0] - first[0] <= SHORTEST_MS) return undefined;
    return ((last[1] - first[1]) * 8) / ((last[0] - first[0]) / 1000);
  }

  /** For as long as the page lives. */
  on(listener: (net: Net) => void): void {
    this.listeners.add(listener);
  }

  #emit(): void {
    const nowMs = this.#ticksMs();
    if (this.#wasBusy) this.busy += nowMs - this.#lastT;
    this.#lastT = nowMs;
    this.#wasBusy = this.files.size > 0;
    this.hist.push([this.busy, this.loadedEq()]);
    while (this.hist.length > 2 && this.busy - this.hist[0][0] > HISTORY_MS) this.hist.shift();
    for (const listener of this.listeners) {
      try {
        listener(this);
      } catch (error) {
        console.error('net: a listener failed', error); // the read that reports must go on
      }
    }
  }
}

export const net = new Net(() => performance.now());
