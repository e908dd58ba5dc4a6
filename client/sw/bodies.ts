// Answers on a link that may die in their middle. Browsers open few connections to a site, and one that nobody waits
// for any more must not hold such a connection for minutes.
import { LONGEST_SILENCE_MS, watchSilence } from '../core/net/silence.ts';

/** While somebody waits who could be told, or given a copy. */
const SILENCE_MS = 10_000;

/** Rejects, and ends the download, once nothing more comes. */
async function readPieces(
  { body }: Response,
  mostBytes: number,
  silenceMs: number,
): Promise<BlobPart[]> {
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  const reader = body?.getReader();
  if (!reader) return pieces;
  const { signal, heard, end } = watchSilence(silenceMs);
  signal.addEventListener('abort', () => reader.cancel().catch(() => {}));
  try {
    for (let left = mostBytes; left > 0; ) {
      const { done, value } = await reader.read();
      signal.throwIfAborted(); // what was cancelled ends like any other
      if (done) return pieces;
      heard();
      pieces.push(value);
      left -= value.length;
    }
    reader.cancel().catch(() => {});
    return pieces;
  } finally {
    end();
  }
}

/** The answer itself, once enough of it has come to count on the rest. */
export async function arriving(answer: Response, enoughBytes: number): Promise<Response> {
  try {
    await readPieces(answer.clone(), enoughBytes, SILENCE_MS);
    return answer;
  } catch (error) {
    answer.body?.cancel().catch(() => {});
    throw error;
  }
}

/** Once all of it has come. */
export async function arrived(answer: Response): Promise<Response> {
  const { status, statusText, headers } = answer;
  const pieces = await readPieces(answer, Number.POSITIVE_INFINITY, LONGEST_SILENCE_MS);
  return new Response(new Blob(pieces), { status, statusText, headers });
}
