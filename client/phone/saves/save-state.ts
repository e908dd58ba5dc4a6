// How far a save has come, and what keeps it from going on. Whatever tells of a save asks here.
import type { DownloadJob, JobProgress, OfflineManifest } from '../records.ts';
import type { Connection } from './queue/connection.ts';

/** What the phone is busy with, and what its link lets it do. */
export interface Downloads {
  readonly job: DownloadJob | null;
  readonly queue: readonly DownloadJob[];
  /** The Wi-Fi rule lets none of the waiting downloads run. */
  readonly isBlocked: boolean;
  /** Ids of saves whose last download ended because the phone took no more. */
  readonly refused: ReadonlySet<string>;
  readonly connection: Connection;
  readonly isOnline: boolean;
  readonly linkPoor: boolean;
}

/** Why no download goes on: there is no network, it is not the one to use, or it hardly works. */
export type Hindrance = 'offline' | 'wifi' | 'link';

export type SaveState =
  /** All that the map reads there is on the phone. */
  | 'whole'
  | 'coming'
  /** Behind another one. */
  | 'queued'
  | Hindrance
  /** It may not take as much as its map needs. */
  | 'room'
  /** The phone has no place left. */
  | 'full'
  /** Some files could not be read: they are asked for again by and by. */
  | 'later';

export function hindrance({
  isOnline,
  connection,
  isBlocked,
  linkPoor,
}: Omit<Downloads, 'refused'>): Hindrance | null {
  if (!isOnline || connection.type === 'none') return 'offline';
  if (isBlocked) return 'wifi';
  return linkPoor ? 'link' : null;
}

export function stateOf(
  { id, complete, needs }: Pick<OfflineManifest, 'id' | 'complete' | 'needs'>,
  downloads: Downloads,
): SaveState {
  const { job, queue, refused } = downloads;
  if (complete) return 'whole';
  const held = hindrance(downloads);
  if (job?.id === id) return held ?? 'coming';
  if (queue.some((waiting) => waiting.id === id)) return held ?? 'queued';
  if (needs) return 'room';
  if (refused.has(id)) return 'full';
  // At rest, nobody knows how good the link is.
  return held === 'offline' ? held : 'later';
}

/** Files that a download has yet to bring. */
export const filesLeft = ({ total, done, failed }: JobProgress): number => total - done + failed;

/** How much of a save is there, in whole percent; null before anybody knows what it needs. */
export function shareThere(
  { id, counts, left }: Pick<OfflineManifest, 'id' | 'counts' | 'left'>,
  job: DownloadJob | null,
): number | null {
  const progress = job?.id === id && job.progress?.phase === 'downloading' ? job.progress : null;
  const missing = progress ? filesLeft(progress) : left;
  const all = progress?.planned ?? Object.values(counts).reduce((sum, count) => sum + count, 0);
  if (missing === undefined || !all) return null;
  return Math.max(0, Math.min(99, Math.floor(100 * (1 - missing / all))));
}
