// Reading the files of the bulletins, so that a missing file and a failed read stay two things.
import type { JsonAnswer, JsonRequest, ReadFailure } from '../../core/net/netcache.ts';

export type ReadJson = (url: string, request: JsonRequest) => Promise<JsonAnswer>;

export interface FileRead<File> {
  readonly file: File | null;
  /** "ok", "no-file" where nothing is published, "offline" without an answer. */
  readonly status: 'ok' | 'no-file' | 'offline';
  readonly err: ReadFailure | null;
  readonly cached: boolean;
  readonly savedAt: number;
}

const anyObject = <File>(json: unknown) =>
  typeof json === 'object' ? (json as File | null) : null;

/** Never rejects. `check` lets a whole file pass, and null stands for one that is not. */
export async function readFile<File extends object>(
  read: ReadJson,
  url: string,
  timeout: number,
  check: (json: unknown) => File | null = anyObject,
): Promise<FileRead<File>> {
  try {
    const { json, cached, savedAt } = await read(url, { timeout });
    return { file: check(json), status: 'ok', err: null, cached, savedAt };
  } catch (error) {
    const err = error as ReadFailure;
    const status = err.status === 404 ? 'no-file' : 'offline';
    return { file: null, status, err, cached: false, savedAt: 0 };
  }
}
