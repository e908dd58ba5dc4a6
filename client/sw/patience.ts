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
  /** Null for what did not come in time; rejects as `asked` does. `weakMs` after another one that came too late. */
  inTime<Answer>(asked: Promise<Answer>, longMs?: number, weakMs?: number): Promise<Answer | null>;
  /** Waits on as long as the link answers others meanwhile. */
  inTurn<Answer>(asked: Promise<Answer>, longMs?: number, weakMs?: number): Promise<Answer | null>;
  /** An answer has begun, or come whole, to whatever request. */
  heard(): void;
}

export function createPatience({ nowMs, pause }: PatienceParts): Patience {
  let weakUntilMs = Number.NEGATIVE_INFINITY;
  let answers = 0;
  /** Of them, those that had come when one was last given up. */
  let answersThen = 0;

  const inTime: Patience['inTime'] = async (asked, longMs = LONG_MS, weakMs = SHORT_MS) => {
    const startMs = nowMs();
    const noteSpeed = () => {
      if (nowMs() - startMs < LONG_MS) weakUntilMs = Number.NEGATIVE_INFINITY;
    };
    asked.then(noteSpeed, () => {});
    const isWeak = Math.abs(weakUntilMs - WEAK_MS - startMs) < WEAK_MS;
    const late = pause(isWeak ? weakMs : longMs).then(() => null);
    const answer = await Promise.race([asked, late]);
    if (answer !== null) return answer;
    weakUntilMs = nowMs() + WEAK_MS;
    answersThen = answers;
    return null;
  };

  return {
    inTime,

    async inTurn(asked, longMs = LONG_MS, weakMs = SHORT_MS) {
      let limitMs = answers > answersThen ? longMs : weakMs;
      for (let turn = 0; turn < MOST_TURNS; turn++) {
        const before = answers;
        const answer = await inTime(asked, longMs, limitMs);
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
