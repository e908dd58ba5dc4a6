// How long the network is waited for when a saved copy could answer. A link that is dying holds requests for
// minutes, and a start makes several, one after the other: after the first that came too late, the next are
// waited for only briefly.

const LONG_MS = 3000;
const SHORT_MS = 300;
/** For so long after an answer that came too late. */
const WEAK_MS = 20_000;

export interface PatienceParts {
  nowMs(): number;
  pause(waitMs: number): Promise<void>;
}

/** Its function gives null for what did not come in time; it rejects as `asked` does. */
export function createPatience({ nowMs, pause }: PatienceParts) {
  let weakUntilMs = 0;
  return async <Answer>(asked: Promise<Answer>): Promise<Answer | null> => {
    const startMs = nowMs();
    void asked.then(
      () => {
        if (nowMs() - startMs < LONG_MS) weakUntilMs = 0;
      },
      () => {},
    );
    const late = pause(startMs < weakUntilMs ? SHORT_MS : LONG_MS).then(() => null);
    const answer = await Promise.race([asked, late]);
    if (answer === null) weakUntilMs = nowMs() + WEAK_MS;
    return answer;
  };
}
