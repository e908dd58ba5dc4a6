// How long the network is waited for when a saved copy could answer. A link that is dying holds requests for
// minutes, and a start makes several, one after the other: after the first that came too late, the next are
// waited for only briefly.

const LONG_MS = 3000;
const SHORT_MS = 300;
/** For so long after an answer that came too late. Longer than a page on a saved forecast takes to ask again. */
const WEAK_MS = 30_000;

/** A slow link may answer others first, but not for ever. */
const MOST_TURNS = 4;

export interface PatienceParts {
  nowMs(): number;
  pause(waitMs: number): Promise<void>;
}

export interface Patience {
  /** Null for what did not come in time; rejects as `asked` does. */
  inTime<Answer>(asked: Promise<Answer>): Promise<Answer | null>;
  /** Waits on as long as the link answers others meanwhile. `weakMs` after another one that came too late. */
  inTurn<Answer>(asked: Promise<Answer>, longMs?: number, weakMs?: number): Promise<Answer | null>;
  /** An answer has begun, or come whole, to whatever request. */
  heard(): void;
}

export function createPatience({ nowMs, pause }: PatienceParts): Patience {
  /** When an answer was last given up. */
  let lateMs = Number.NEGATIVE_INFINITY;
  let answers = 0;
  /** Of them, those that had come by then. */
  let answersThen = 0;

  // The device's clock may have been set back.
  const isWeak = () => Math.abs(nowMs() - lateMs) < WEAK_MS;

  function noteSpeed(asked: Promise<unknown>): void {
    const startMs = nowMs();
    const come = () => {
      if (nowMs() - startMs < LONG_MS) lateMs = Number.NEGATIVE_INFINITY;
    };
    asked.then(come, () => {});
  }

  async function within<Answer>(asked: Promise<Answer>, limitMs: number): Promise<Answer | null> {
    const answer = await Promise.race([asked, pause(limitMs).then(() => null)]);
    if (answer !== null) return answer;
    lateMs = nowMs();
    answersThen = answers;
    return null;
  }

  return {
    inTime(asked) {
      noteSpeed(asked);
      return within(asked, isWeak() ? SHORT_MS : LONG_MS);
    },

    async inTurn(asked, longMs = LONG_MS, weakMs = SHORT_MS) {
      noteSpeed(asked);
      let limitMs = isWeak() && answers === answersThen ? weakMs : longMs;
      for (let turn = 0; turn < MOST_TURNS; turn++) {
        const before = answers;
        const answer = await within(asked, limitMs);
        if (answer !== null || answers === before) return answer;
        limitMs = longMs;
      }
      return null;
    },

    heard() {
      answers++;
    },
  };
}
