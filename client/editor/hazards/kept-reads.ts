// Published files that are read when somebody first asks for them, and then kept. What could not be read is
// asked for again, by whoever asks a while later.

const AGAIN_MS = 120_000;

export interface KeptReads<Value> {
  /** What was read last, if anything. Starts a read where there is none, or no fresh one. */
  get(key: string, read: () => Promise<Value>): Value | undefined;
  /** Nothing is there, and the last read failed. */
  hasFailed(key: string): boolean;
  /** The device is online again: nothing need wait for its turn. */
  endPauses(): void;
}

interface Kept<Value> {
  value?: Value;
  isReading: boolean;
  hasFailed: boolean;
  againMs: number;
}

export function keptReads<Value>(parts: {
  nowMs(): number;
  /** The last of the reads under way has ended, well or not. */
  landed(): void;
  /** How long an answer counts as the newest; for ever unless given. */
  freshMs?(value: Value): number;
}): KeptReads<Value> {
  const { nowMs, landed, freshMs = () => Number.POSITIVE_INFINITY } = parts;
  const all = new Map<string, Kept<Value>>();
  let underWay = 0;

  async function start(kept: Kept<Value>, read: () => Promise<Value>): Promise<void> {
    kept.isReading = true;
    underWay++;
    try {
      kept.value = await read();
      kept.hasFailed = false;
      kept.againMs = nowMs() + freshMs(kept.value);
    } catch (error) {
      console.warn('what endangers a tour could not be read', error);
      kept.hasFailed = kept.value === undefined;
      kept.againMs = nowMs() + AGAIN_MS;
    }
    kept.isReading = false;
    if (--underWay === 0) landed();
  }

  return {
    get(key, read) {
      let kept = all.get(key);
      if (!kept) {
        kept = { isReading: false, hasFailed: false, againMs: 0 };
        all.set(key, kept);
      }
      if (!kept.isReading && nowMs() >= kept.againMs) void start(kept, read);
      return kept.value;
    },
    hasFailed: (key) => all.get(key)?.hasFailed ?? false,
    endPauses() {
      for (const kept of all.values()) {
        if (Number.isFinite(kept.againMs)) kept.againMs = 0;
      }
    },
  };
}
