// Brings one file onto the phone.
import { blobPath } from '../index/keys.ts';
import type { ManifestRow, PlanEntry } from '../records.ts';
import { sampleOf, timed } from './link-probe.ts';
import type { SavesEnv } from './saves-env.ts';

export const isUnpublished = (status: number): boolean => [403, 404, 410].includes(status);

/** Null for a file that is not published; rejects when it cannot be read or written. */
export async function download(
  { store, files, clock }: Pick<SavesEnv, 'store' | 'files' | 'clock'>,
  { url, mut }: PlanEntry,
  isWanted: () => boolean,
): Promise<ManifestRow | null> {
  const startedAt = clock.nowMs();
  const init: RequestInit = { cache: mut ? 'no-cache' : 'default', credentials: 'omit' };
  const asked = await timed(clock, () => store.netFetch(url, init)).catch((error: unknown) => {
    store.link.record({ startMs: clock.nowMs() - startedAt, ok: false });
    throw error;
  });
  store.link.record(sampleOf(asked));
  const { answer } = asked;
  const hasNoPicture = /no-tile/i.test(answer.headers.get('x-ve-tile-info') ?? '');
  if (isUnpublished(answer.status) || (answer.ok && hasNoPicture)) return null;
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);

  const body = new Uint8Array(await answer.arrayBuffer());
  if (!isWanted()) return null;
  const key = store.keyOf(url);
  const blob = blobPath(key);
  await files.replace(blob, body);
  store.markWritten(key);
  return [key, blob, body.length, answer.headers.get('content-type'), mut ? 1 : 0, null];
}
