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

/** Never rejects. */
export async function readFile<File extends object>(
  read: ReadJson,
  url: string,
  timeout: number,
): Promise<FileRead<File>> {
  try {
    const { json, cached, savedAt } = await read(url, { timeout });
    const file = typeof json === 'object' ? (json as File | null) : null;
    return { file, status: 'ok', err: null, cached, savedAt };
  } catch (error) {
    const err = error as ReadFailure;
    const status = err.status === 404 ? 'no-file' : 'offline';
    return { file: null, status, err, cached: false, savedAt: 0 };
  }
}
