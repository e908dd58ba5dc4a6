// Reads made up of many files, which do without what they can't have: they are made again while something failed.
import { fetchJSON } from '../../core/net/fetches.ts';
import { type Patience, untilAnswered } from '../../core/net/until-answered.ts';

export type ReadFile = (url: string, label?: string) => Promise<unknown>;

/**
 * `run` may take any file for missing, and is run once more when one of them could only not be read. Rejects when
 * nobody wants the answer any more.
 */
export function untilWhole<Answer>(
  run: (read: ReadFile) => Promise<Answer>,
  patience: Patience,
  readFile: ReadFile = fetchJSON,
): Promise<Answer | null> {
  return untilAnswered(async () => {
    const failures: unknown[] = [];
    const answer = await run((url, label) =>
      readFile(url, label).catch((error: { status?: number } | undefined) => {
        if (error?.status !== 404) failures.push(error);
        throw error;
      }),
    );
    if (failures.length) throw failures[0];
    return answer;
  }, patience);
}
