// Fetches a save's files, a few at once, and holds back while the link is poor.
import type { DownloadJob, JobProgress } from '../records.ts';
import { download, StorageError } from './download.ts';
import type { SaveRecord } from './save-record.ts';
import { mayRun, pause, type SavesEnv } from './saves-env.ts';
import type { WantedFile } from './sort-files.ts';

const AT_ONCE = 4;
const POOR_LINK_MS = 2000;
const TELL_EVERY = 20;

/** False when the files are not to be fetched on this connection: some are left. */
export async function fetchFiles(
  env: SavesEnv,
  job: DownloadJob,
  progress: JobProgress,
  wanted: readonly WantedFile[],
  record: SaveRecord,
  probeLink: () => Promise<void>,
): Promise<boolean> {
  const { store } = env;
  let next = 0;
  let isStopped = false;
  let fullStorage: StorageError | undefined;
  let hasFailed = false;
  const hasMore = () => next < wanted.length && !job.cancelled && !isStopped && !fullStorage;

  async function fetchOne(file: WantedFile): Promise<void> {
    try {
      const row = await download(env, file, job);
      if (row) {
        record.add(row);
        progress.bytes += row[2];
        return;
      }
      progress.skipped++;
      if (!file.mut) return record.addMissing(file.url);
    } catch (error) {
      if (error instanceof StorageError) fullStorage = error;
      progress.failed++;
      if (!hasFailed) env.note(`${job.name}: a download failed (${error}): ${file.url}`);
      hasFailed = true;
    }
    if (file.held) record.add(file.held);
  }

  async function goodLink(): Promise<void> {
    let isWaiting = false;
    while (hasMore() && store.linkPoor && mayRun(env, job)) {
      if (!isWaiting) env.changed();
      isWaiting = true;
      await Promise.all([probeLink(), pause(env, POOR_LINK_MS)]);
    }
    if (isWaiting) env.changed();
  }

  async function work(): Promise<void> {
    while (hasMore()) {
      await goodLink();
      if (!hasMore()) return;
      // The phone may have left its Wi-Fi.
      isStopped = !mayRun(env, job);
      if (isStopped) return;
      await fetchOne(wanted[next++]);
      progress.done++;
      record.step();
      if (progress.done % TELL_EVERY === 0) env.changed();
    }
  }

  await Promise.all(Array.from({ length: AT_ONCE }, work));
  if (fullStorage) throw fullStorage;
  return !isStopped;
}
