// Fetches a save's files, a few at once, and holds back while the link is poor.
import type { DownloadJob, JobProgress } from '../records.ts';
import { download, StorageError } from './download.ts';
import { hasMap, roomFor } from './map-room.ts';
import type { PatientLink } from './patient-link.ts';
import type { SaveRecord } from './save-record.ts';
import { mayRun, type SavesEnv } from './saves-env.ts';
import type { WantedFile } from './sort-files.ts';

/** Half of them wait for the phone to write what has come. */
const AT_ONCE = 8;
const TELL_EVERY = 20;

/** `later`: the rest is not to be fetched on this connection. `full`: the phone takes no more, or may not. */
export type FetchEnd = 'whole' | 'later' | 'full';

export async function fetchFiles(
  env: SavesEnv,
  job: DownloadJob,
  progress: JobProgress,
  wanted: readonly WantedFile[],
  record: SaveRecord,
  link: PatientLink,
): Promise<FetchEnd> {
  const line = [...wanted];
  let end: FetchEnd = 'whole';
  let room = hasMap(env, job.id) ? Number.POSITIVE_INFINITY : roomFor(env, job.id);
  let hasFailed = false;
  const hasMore = () => line.length > 0 && !job.cancelled && end === 'whole';

  async function fetchOne(file: WantedFile): Promise<void> {
    try {
      const row = await link.read(() => download(env, file, job), record.pause);
      progress.done++;
      if (typeof row !== 'string') {
        record.add(row);
        progress.bytes += row[2];
        room -= row[2] - (file.held?.[2] ?? 0);
        if (room < 0) end = 'full';
        return;
      }
      progress.skipped++;
      // What changes and has been taken down stays as it last was, and a day's bulletin may yet be published.
      const isOpen = file.mut && (row === 'refused' || file.held || file.kind === 'avalanche');
      if (!isOpen) return record.addMissing(file.url);
    } catch (error) {
      const isFull = error instanceof StorageError;
      if (isFull) end = 'full';
      else if (!mayRun(env, job)) {
        end = 'later';
        return;
      }
      progress.done++;
      progress.failed++;
      if (!hasFailed) env.note(`${job.name}: a download failed (${error}): ${file.url}`);
      hasFailed = true;
    }
    if (file.held) record.add(file.held);
  }

  async function work(): Promise<void> {
    while (hasMore()) {
      if (link.isPoor()) {
        // The app may be closed meanwhile.
        record.pause();
        await link.untilGood();
      }
      if (!hasMore()) return;
      // The phone may have left its Wi-Fi.
      if (!mayRun(env, job)) end = 'later';
      const file = hasMore() && line.shift();
      if (!file) return;
      await fetchOne(file);
      record.step();
      if (progress.done % TELL_EVERY === 0) env.changed();
    }
  }

  await Promise.all(Array.from({ length: AT_ONCE }, work));
  return end;
}
