// One download of a save: plans it, fetches what the phone lacks, and writes down what it has.
import { fmtBytes } from '../index/budget.ts';
import { blobPath } from '../index/keys.ts';
import { removeUnnamed } from '../index/named-files.ts';
import type { DownloadJob, JobProgress, ManifestRow, OfflineManifest } from '../records.ts';
import { StorageError } from './download.ts';
import { fetchFiles } from './fetch-files.ts';
import { writeManifest } from './manifests.ts';
import { fitted, hasMap } from './map-room.ts';
import { createPatientLink } from './patient-link.ts';
import { estimatePlan, planCounts } from './plan/estimate.ts';
import { planTour, RADIUS, type SavePlan } from './plan/save-plan.ts';
import { freshReader } from './plan-reader.ts';
import { createSaveRecord, type SaveRecord } from './save-record.ts';
import { mayRun, type SavesEnv } from './saves-env.ts';
import { sortFiles } from './sort-files.ts';

export const NOT_STARTED = 'the map has not started yet';

/** False for one that has to wait for another connection: it goes on from where it stopped. */
export async function runJob(
  env: SavesEnv,
  job: DownloadJob,
  probeLink: () => Promise<void>,
): Promise<boolean> {
  const { store, clock } = env;
  // It has made way for another one meanwhile.
  if (!store.index.tours.has(job.id)) return true;
  const roots = env.roots();
  if (!roots.terrain) throw new Error(NOT_STARTED);
  const progress: JobProgress = {
    phase: 'planning',
    planned: 0,
    total: 0,
    done: 0,
    bytes: 0,
    failed: 0,
    skipped: 0,
  };
  job.progress = progress;
  env.changed();
  const link = createPatientLink(env, job, probeLink);
  const reader = freshReader(env, link);
  const plan = await planTour(job.lines, roots, reader, job.radius ?? RADIUS);
  if (job.cancelled) return true;
  // The next connection brings the whole plan.
  if (reader.unread && !mayRun(env, job)) return false;

  const linked = job.link ? [{ url: job.link, kind: 'tour', mut: true } as const] : [];
  const planned = [...plan.entries, ...linked];
  const counts = planCounts(planned);
  const earlier = store.index.tours.get(job.id);
  const { ready, missing, wanted } = sortFiles(store, planned, earlier);
  const resting = (roots.resting ?? []).map(store.keyOf);
  const record = createSaveRecord(env, job, { plan, counts, earlier, ready, missing, resting });
  Object.assign(progress, {
    phase: 'downloading',
    // Nobody knows what an index would list that could not be read: it may be most of the map.
    planned: reader.unread ? 0 : ready.length + missing.length + wanted.length,
    total: wanted.length,
    failed: reader.unread,
  });
  env.changed();
  env.note(planLine(job, plan, counts, wanted.length));

  const startedAt = clock.nowMs();
  // Neither an eviction nor the removal of another save takes what this one counts on.
  const release = holdAll(env, [
    ...ready.map(blobOf),
    ...wanted.map(({ url }) => blobPath(store.keyOf(url))),
  ]);
  // It may turn out not to fit, and then the map would have lost its copies for nothing.
  const resume = store.pauseEviction();
  try {
    const end = await fetchFiles(env, job, progress, wanted, record, link);
    if (end === 'later' && !job.cancelled) {
      await record.write();
      return Boolean(job.cancelled);
    }
    // What was kept before stays as it was.
    if (end === 'full' && hasMap(env, job.id)) {
      throw new StorageError('the phone takes no more files');
    }
    const unfetched = end === 'full' ? estimatePlan(wanted.slice(progress.done)).bytes : null;
    if (!job.cancelled) {
      const manifest = await finish(env, job, progress, record, unfetched);
      env.note(endLine(manifest, progress, clock.nowMs() - startedAt));
    }
  } finally {
    release();
    resume();
    const rows = [...record.rows(), ...(earlier?.entries ?? [])];
    await removeUnnamed(env.files, () => store.index, rows.map(blobOf));
  }
  if (job.cancelled) return true;
  // A refresh is no use: what the person opened last stays, however few days it was used on.
  const [last] = store.index.list();
  const keepIds = last && [last.id];
  await store.evictAuto({ keepIds }).catch((error) => env.note(`no room made: ${error}`));
  return true;
}

const blobOf = (row: ManifestRow): string => row[1];

function holdAll({ files }: SavesEnv, blobs: readonly string[]): () => void {
  const releases = blobs.map((blob) => files.hold(blob));
  return () => {
    for (const release of releases) release();
  };
}

async function finish(
  env: SavesEnv,
  job: DownloadJob,
  progress: JobProgress,
  record: SaveRecord,
  unfetched: number | null,
): Promise<OfflineManifest> {
  const manifest = fitted(env, record.whole(progress.failed > 0), unfetched);
  try {
    await writeManifest(env, manifest);
  } catch (error) {
    // The next start would know less: the save goes on until that is written down, too.
    const save = env.store.index.tours.get(job.id);
    if (save) env.store.index.put({ ...save, complete: false });
    throw error;
  }
  progress.phase = 'done';
  return manifest;
}

function planLine(
  { name }: DownloadJob,
  { notes }: SavePlan,
  counts: ReturnType<typeof planCounts>,
  wanted: number,
): string {
  const kinds = Object.entries(counts);
  const files = kinds.reduce((sum, [, count]) => sum + count, 0);
  const list = kinds.map(([kind, count]) => `${kind} ${count}`).join(', ');
  const unreadable = notes.length ? ` · ${notes.length} index(es) unreadable` : '';
  return `${name}: ${files} files planned (${list}), ${wanted} to fetch${unreadable}`;
}

function endLine(
  { name, pin, complete, needs, entries, bytes: size }: OfflineManifest,
  { bytes, skipped, failed }: JobProgress,
  tookMs: number,
): string {
  const end = complete ? 'saved' : needs ? 'no room for its map' : 'incomplete';
  const fetched = `${fmtBytes(bytes)} fetched now in ${Math.round(tookMs / 1000)} s`;
  return (
    `${name}: ${end} (${pin ? 'kept' : 'auto'}) · ${entries.length} files, ` +
    `${fmtBytes(size)} (${fetched}, ${skipped} not published, ${failed} failed)`
  );
}
