// What a running download has brought so far, written down now and then: an app that is killed goes on from
// there, and never has less than before.
import type { DownloadJob, ManifestRow, OfflineManifest } from '../records.ts';
import { pendingStub, usedAt, writeManifest } from './manifests.ts';
import type { SavePlan } from './plan/save-plan.ts';
import { filesLeft } from './save-state.ts';
import type { SavesEnv } from './saves-env.ts';

const WRITE_EVERY = 120;
const WRITE_MS = 15_000;

export interface SaveRecord {
  add(row: ManifestRow): void;
  addMissing(url: string): void;
  rows(): readonly ManifestRow[];
  /** After each file. */
  step(): void;
  /** No file comes for a while. */
  pause(): void;
  /** The save as far as it has come. */
  write(): Promise<void>;
  /** The save at the download's end. Until one has ended without a failure, all older files stay. */
  whole(hasFailed: boolean): OfflineManifest;
}

export interface RecordStart {
  readonly plan: SavePlan;
  readonly counts: OfflineManifest['counts'];
  readonly earlier: OfflineManifest | undefined;
  readonly ready: readonly ManifestRow[];
  readonly missing: readonly string[];
  /** What the keys of files begin with that are switched off. */
  readonly resting: readonly string[];
}

export function createSaveRecord(
  env: Pick<SavesEnv, 'store' | 'files' | 'clock'>,
  job: DownloadJob,
  { plan, counts, earlier, ready, missing, resting }: RecordStart,
): SaveRecord {
  const { clock } = env;
  const rows = new Map(ready.map((row) => [row[0], row]));
  const unpublished = [...missing];
  const savedAt = earlier?.savedAt ?? clock.nowMs();
  let handled = 0;
  let writtenAt = clock.nowMs();

  const older = () => earlier?.entries.filter(([key]) => !rows.has(key)) ?? [];
  const isResting = ([key]: ManifestRow) => resting.some((start) => key.startsWith(start));

  function manifest(entries: readonly ManifestRow[], complete: boolean): OfflineManifest {
    // Whoever asked for the tour has noted the use. A refresh is none: it would make all saves equally new.
    const use = env.store.index.tours.get(job.id) ?? usedAt(undefined, clock.nowMs());
    return {
      ...pendingStub(job, savedAt),
      bbox: plan.area.bbox,
      // Until all of the newer forecast has come, the older one is what the map can show.
      today: (complete && plan.today) || (earlier?.today ?? null),
      usedAt: use.usedAt,
      d: use.d,
      n: use.n,
      refreshedAt: complete ? clock.nowMs() : (earlier?.refreshedAt ?? 0),
      complete,
      ...(!complete && job.progress?.planned && { left: filesLeft(job.progress) }),
      counts,
      entries,
      missing: [...unpublished],
      bytes: entries.reduce((sum, row) => sum + row[2], 0),
    };
  }

  function write(): Promise<void> {
    handled = 0;
    writtenAt = clock.nowMs();
    return writeManifest(env, manifest([...rows.values(), ...older()], false)).catch(() => {});
  }

  return {
    add: (row) => void rows.set(row[0], row),
    addMissing: (url) => void unpublished.push(url),
    rows: () => [...rows.values()],
    write,
    step() {
      handled++;
      const isDue = handled >= WRITE_EVERY || clock.nowMs() - writtenAt > WRITE_MS;
      if (isDue && !job.cancelled) void write();
    },
    pause() {
      if (handled && !job.cancelled) void write();
    },
    whole(hasFailed) {
      const staying = hasFailed ? older() : older().filter(isResting);
      return manifest([...rows.values(), ...staying], !hasFailed && !job.again);
    },
  };
}
