// Brings one file onto the phone.
import { savedMark } from '../../core/net/copy-marks.ts';
import { blobPath } from '../index/keys.ts';
import { withRoom } from '../index/with-room.ts';
import type { DownloadJob, ManifestRow, PlanEntry } from '../records.ts';
import { FinalError, HttpError } from './patient-link.ts';
import { readPast } from './read-whole.ts';
import type { SavesEnv } from './saves-env.ts';

export const isUnpublished = (status: number): boolean => [403, 404, 410].includes(status);

/** The phone takes no more: there is no sense in fetching more files. */
export class StorageError extends FinalError {}

/** A word where no file comes: a server that refuses one does not tell whether it is published. */
type NoFile = 'absent' | 'refused';

/** Rejects when the file cannot be read or written. */
export async function download(
  env: Pick<SavesEnv, 'store' | 'files' | 'clock'>,
  { url, mut }: PlanEntry,
  job: Pick<DownloadJob, 'id' | 'cancelled'>,
): Promise<ManifestRow | NoFile> {
  const { store } = env;
  const init: RequestInit = { cache: mut ? 'no-cache' : 'default', credentials: 'omit' };
  const { answer, body } = await readPast(env, url, init);
  const hasNoPicture = /no-tile/i.test(answer.headers.get('x-ve-tile-info') ?? '');
  if (answer.status === 403) return 'refused';
  if (isUnpublished(answer.status) || (answer.ok && hasNoPicture)) return 'absent';
  if (!answer.ok) throw new HttpError(answer.status);

  if (job.cancelled) return 'refused';
  const key = store.keyOf(url);
  const blob = blobPath(key);
  const put = () => env.files.replace(blob, body, () => store.index.refs.has(blob));
  await withRoom(put, () => store.evictAuto({ keepIds: [job.id] })).catch((error: unknown) => {
    throw new StorageError(`the phone takes no more files: ${error}`);
  });
  store.markWritten(key);
  const type = answer.headers.get('content-type');
  if (!mut) return [key, blob, body.length, type, 0, null];
  return [key, blob, body.length, type, 1, savedMark(env.clock.nowMs())];
}
