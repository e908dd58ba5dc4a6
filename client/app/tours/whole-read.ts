// Reads made up of many files, which do without what they can't have.
import { fetchJSON } from '../../core/net/fetches.ts';
import { type Patience, untilAnswered } from '../../core/net/until-answered.ts';
import { sharing } from '../../extras/graph/shared-reads.ts';

/** Published tours are read again and again, and share most of their files. */
const readShared = sharing(fetchJSON);

export type ReadFile = (url: string, label?: string) => Promise<unknown>;

/**
 * `run` may take any file for missing. Rejects when one of them could only not be read: a file that is not there is an
 * answer too.
 */
export async function readWhole<Answer>(
  run: (read: ReadFile) => Promise<Answer>,
  readFile: ReadFile = readShared,
): Promise<Answer> {
  const failures: unknown[] = [];
  const answer = await run((url, label) =>
    readFile(url, label).catch((error: { status?: number } | undefined) => {
      if (error?.status !== 404) failures.push(error);
      throw error;
    }),
  );
  if (failures.length) throw failures[0];
  return answer;
}

/** Again and again until all is there. Rejects when nobody wants the answer any more. */
export const untilWhole = <Answer>(
  run: (read: ReadFile) => Promise<Answer>,
  patience: Patience,
  readFile?: ReadFile,
): Promise<Answer | null> => untilAnswered(() => readWhole(run, readFile), patience);

/** For what a reading is better with, and can do without: only the first failure rejects, and so is worth another try. */
export function worthTwoTries<Answer>(
  read: () => Promise<Answer>,
): () => Promise<Answer | undefined> {
  let isLast = false;
  return () =>
    read().catch((error: unknown) => {
      if (isLast) return undefined;
      isLast = true;
      throw error;
    });
}
