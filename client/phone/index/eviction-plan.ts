// Which automatic copies go when room is needed. Changes nothing.
import type { LooseEntry, OfflineManifest } from '../records.ts';
import { effectiveTimestamp, MIN_FREE, openingBytes } from './budget.ts';
import type { FileUsers } from './file-use.ts';

export interface EvictionOptions {
  /** What automatic copies may take. */
  readonly room: number;
  /** Of the phone; unknown when missing. */
  readonly freeSpace?: number;
  readonly minFree?: number;
  /** How full the automatic copies' room is left, so that the next write doesn't start all over. */
  readonly targetRatio?: number;
  readonly keepIds?: Iterable<string>;
  readonly keepKeys?: Iterable<string>;
  /** Files that a running download counts on stay, whoever names them. */
  readonly isInUse?: (blob: string) => boolean;
}

export interface EvictionPlan {
  readonly dropManifests: readonly string[];
  readonly dropLoose: readonly string[];
  readonly orphans: readonly string[];
  readonly freedBytes: number;
}

interface Copies {
  readonly loose: ReadonlyMap<string, LooseEntry>;
  readonly refs: ReadonlyMap<string, FileUsers>;
  /** The last used first. */
  list(): readonly OfflineManifest[];
  autoBytes(): number;
}

interface Unit {
  readonly id?: string;
  readonly key?: string;
  readonly blobs: readonly string[];
  /** Lists of what is published go last: the app needs them to start. */
  readonly isLast: boolean;
  readonly score: number;
}

export function planEviction(
  copies: Copies,
  {
    room,
    freeSpace = Number.POSITIVE_INFINITY,
    minFree = MIN_FREE,
    targetRatio = 0.9,
    keepIds = [],
    keepKeys = [],
    isInUse = () => false,
  }: EvictionOptions,
): EvictionPlan {
  const auto = copies.autoBytes();
  const overBudget = auto > room ? auto - Math.floor(room * targetRatio) : 0;
  const lacking = Math.min(minFree - freeSpace, auto - openingBytes(freeSpace));
  const toFree = Math.max(overBudget, lacking, 0);

  const dropManifests: string[] = [];
  const dropLoose: string[] = [];
  const orphans: string[] = [];
  let freedBytes = 0;
  const left = new Map<string, number>();
  for (const { id, key, blobs, score } of toFree ? unitsOf(copies, keepIds, keepKeys) : []) {
    // The newest tour goes only where there is no room for itself, and not to leave some for the next file.
    const isNewest = score === Infinity;
    if (freedBytes >= (isNewest ? Math.max(auto - room, lacking) : toFree)) break;
    if (id !== undefined) dropManifests.push(id);
    if (key !== undefined) dropLoose.push(key);
    for (const blob of blobs) {
      const file = copies.refs.get(blob);
      const users = (left.get(blob) ?? file?.refs ?? 0) - 1;
      left.set(blob, users);
      if (users || isInUse(blob)) continue;
      orphans.push(blob);
      freedBytes += file?.bytes ?? 0;
    }
  }
  return { dropManifests, dropLoose, orphans, freedBytes };
}

/** In the order in which they go. */
function unitsOf(copies: Copies, keepIds: Iterable<string>, keepKeys: Iterable<string>): Unit[] {
  const staying = { ids: new Set(keepIds), keys: new Set(keepKeys) };
  const units: Unit[] = [];
  // One that still waits for its map frees nothing.
  const opened = copies.list().filter(({ pin, entries }) => !pin && entries.length);
  for (const { id, entries, usedAt, savedAt, n } of opened) {
    if (staying.ids.has(id)) continue;
    const blobs = entries.map((row) => row[1]);
    // The ground around home was seen on more days than tomorrow's tour, which is needed more.
    const isNewest = id === opened[0]?.id;
    const score = isNewest ? Infinity : effectiveTimestamp(usedAt || savedAt, n);
    units.push({ id, blobs, isLast: false, score });
  }
  for (const { key, blob, t, n } of copies.loose.values()) {
    if (staying.keys.has(key)) continue;
    const isLast = key.endsWith('.json');
    units.push({ key, blobs: [blob], isLast, score: effectiveTimestamp(t, n) });
  }
  return units.sort((a, b) => Number(a.isLast) - Number(b.isLast) || a.score - b.score);
}
