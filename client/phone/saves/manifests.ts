// The record of a save, from its first wish to its last file.
import { countDay, dayKey } from '../index/budget.ts';
import type { DownloadJob, OfflineManifest } from '../records.ts';
import type { SavesEnv, SavesStore } from './saves-env.ts';

const REFRESH_MS = 3 * 3_600_000;

/** Of a save without its map files. */
export const noFiles = () => ({
  refreshedAt: 0,
  complete: false,
  bytes: 0,
  counts: {},
  entries: [],
  missing: [],
});

/** Stands for a save that has not been downloaded, also after a restart. */
export const pendingStub = (job: DownloadJob, now = Date.now()): OfflineManifest => ({
  v: 3,
  id: job.id,
  kind: job.kind,
  pin: job.pin,
  name: job.name,
  tour: job.text,
  link: job.link,
  linesKey: job.linesKey,
  bbox: null,
  center: job.center,
  radius: job.radius,
  today: null,
  savedAt: now,
  usedAt: now,
  d: dayKey(now),
  n: 1,
  ...noFiles(),
});

/** A refresh that lies far ahead was dated by a wrong clock. */
export const isFresh = ({ complete, refreshedAt }: OfflineManifest, now: number): boolean =>
  complete && Math.abs(now - refreshedAt) < REFRESH_MS;

/** A save that waits for room is not asked for until there is enough. One that has its map goes on with it. */
export const hasRoom = ({ needs }: OfflineManifest, { room }: Pick<SavesStore, 'room'>) =>
  !needs || needs <= room();

/** The same save as it is told of now. Along other lines it isn't complete any more. */
export function retold(
  manifest: OfflineManifest,
  { name, text, link, pin, linesKey }: DownloadJob,
  now: number,
): OfflineManifest {
  const isMoved = manifest.linesKey !== linesKey;
  return {
    ...manifest,
    ...usedAt(manifest, now),
    name,
    tour: text,
    link,
    pin,
    linesKey,
    ...(isMoved && { complete: false, needs: undefined, left: undefined }),
  };
}

export const usedAt = (earlier: OfflineManifest | undefined, now: number) => ({
  usedAt: now,
  ...countDay(earlier, now),
});

export function writeManifest(
  { store }: Pick<SavesEnv, 'store'>,
  manifest: OfflineManifest,
): Promise<void> {
  store.index.put(manifest);
  return store.writeSave(manifest.id);
}
