// How much the phone may hold, and what goes when that is too much.
import { t } from '../../../core/language/i18n.ts';
import { DEFAULT_LIMIT, defaultLimit, MAP_BYTES, MB, openingBytes } from '../../index/budget.ts';
import type { EvictionPlan } from '../../index/eviction-plan.ts';
import { removeSave, removeUnnamed } from '../../index/named-files.ts';
import type { OfflineIndex } from '../../index/offline-index.ts';
import type { SafeFiles } from '../../index/safe-files.ts';
import type { StoreEnv } from '../store-env.ts';
import type { Journal } from './journal.ts';

const LIMIT_KEY = 'velmora.offline.limit';

export type LimitAnswer =
  { readonly ok: true; readonly limit: number } | { readonly ok: false; readonly message: string };

export interface Staying {
  readonly keepIds?: readonly string[];
  readonly keepKeys?: readonly string[];
}

export interface Room {
  /** Of the phone; infinite until it has told. */
  readonly freeBytes: number;
  askFree(): Promise<void>;
  limit(): number;
  /** What more may be kept, in bytes, where automatic copies make way; below 0 when it is too much already. */
  room(): number;
  /** The map can stay for a time without a network. */
  hasMapRoom(): boolean;
  setLimit(bytes: number): Promise<LimitAnswer>;
  evictAuto(staying?: Staying): Promise<EvictionPlan>;
  /** Leaves automatic copies where they are until the answer is called: what comes may not fit after all. */
  pause(): () => void;
  /** Starts to make room where there is too little. */
  keepWithin(): void;
}

const isAmount = (bytes: number): boolean => Number.isFinite(bytes) && bytes > 0;

export function createRoom(
  { files, runtime, note }: StoreEnv,
  safe: SafeFiles,
  journal: Journal,
  { index, changed }: { index: () => OfflineIndex; changed: () => void },
): Room {
  let freeBytes = Number.POSITIVE_INFINITY;
  /** What the copies took when the phone told. */
  let heldBytes = 0;
  let running: Promise<EvictionPlan> | null = null;
  let pauses = 0;

  async function askFree(): Promise<void> {
    const { free } = await files.freeSpace().catch(() => ({ free: Number.NaN }));
    if (!Number.isFinite(free)) return;
    freeBytes = free;
    heldBytes = index().totalBytes();
  }

  const chosenLimit = () => Number(runtime.local.read(LIMIT_KEY));

  function limit(): number {
    const chosen = chosenLimit();
    if (isAmount(chosen)) return chosen;
    // Otherwise each save would lower the limit that it counts against.
    return Number.isFinite(freeBytes) ? defaultLimit(freeBytes + heldBytes) : DEFAULT_LIMIT;
  }

  /** Whoever chooses a limit has room for one map at least. */
  const hasMapRoom = () => isAmount(chosenLimit()) || limit() >= MAP_BYTES;

  function room(): number {
    const most = hasMapRoom() ? limit() : 0;
    return Math.min(most - index().keptBytes(), freeBytes + index().autoBytes());
  }

  /** What automatic copies may take. However much is kept, the page has to open without a network. */
  function autoRoom(): number {
    const least = isAmount(chosenLimit()) ? 0 : openingBytes(freeBytes);
    return Math.max(least, limit() - index().keptBytes());
  }

  async function evict({ keepIds, keepKeys }: Staying): Promise<EvictionPlan> {
    await askFree();
    const copies = index();
    const plan = copies.planAutoEviction({
      room: autoRoom(),
      freeSpace: freeBytes,
      keepIds,
      keepKeys,
      isInUse: (blob) => safe.isHeld(blob),
    });
    const { dropManifests, dropLoose, freedBytes } = plan;
    if (!dropManifests.length && !dropLoose.length) return plan;

    // With those that somebody holds still: they go once they are let go.
    const orphans: string[] = [];
    for (const id of dropManifests) {
      note(`evicted unpinned tour "${copies.tours.get(id)?.name || id}"`);
      orphans.push(...copies.drop(id));
    }
    for (const key of dropLoose) {
      orphans.push(...copies.dropLoose(key));
      journal.add({ op: 'del', k: key });
    }
    // The lists first: killed in between, the app must not count on files that are gone.
    await Promise.all([journal.flush(), ...dropManifests.map((id) => removeSave(safe, index, id))]);
    await removeUnnamed(safe, index, orphans);
    // A full phone had no room for the lists until now.
    await journal.flush();
    const counts = `${dropManifests.length} tour(s), ${dropLoose.length} loose`;
    note(`automatic eviction freed ${(freedBytes / MB).toFixed(1)} MB (${counts})`);
    changed();
    return plan;
  }

  const evictAuto = (staying: Staying = {}): Promise<EvictionPlan> => {
    running ??= evict(staying).finally(() => {
      running = null;
    });
    return running;
  };

  return {
    get freeBytes() {
      return freeBytes;
    },
    askFree,
    limit,
    room,
    hasMapRoom,
    pause() {
      pauses++;
      return () => void pauses--;
    },
    async setLimit(bytes) {
      if (!isAmount(bytes)) return { ok: false, message: 'Invalid limit' };
      const kept = index().keptBytes();
      if (bytes < kept) {
        const least = `${Math.ceil(kept / MB)} MB`;
        return {
          ok: false,
          message: t('Limit cannot be below kept data ({size})', { size: least }),
        };
      }
      const chosen = Math.round(bytes);
      runtime.local.write(LIMIT_KEY, String(chosen));
      await evictAuto();
      changed();
      return { ok: true, limit: chosen };
    },
    evictAuto,
    keepWithin() {
      if (pauses) return;
      if (index().autoBytes() <= autoRoom()) return;
      void evictAuto().catch((error) => note(`eviction failed: ${error}`));
    },
  };
}
