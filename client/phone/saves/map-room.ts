// Whether a save has room for its map files. Its name, text and lines stay in any case.
import type { OfflineManifest } from '../records.ts';
import { noFiles } from './manifests.ts';
import type { SavesEnv } from './saves-env.ts';

type Phone = Pick<SavesEnv, 'store'>;

/** What more a save may take beside the kept ones, in bytes; below 0 when it has too much already. */
export function roomFor({ store }: Phone, id: string): number {
  const { index } = store;
  return store.room() - (index.tours.get(id)?.pin ? 0 : index.keepCost(id));
}

/** A save that has been whole fits already, whatever else has filled the phone since. */
export const hasMap = ({ store }: Phone, id: string): boolean =>
  Boolean(store.index.tours.get(id)?.refreshedAt);

/** Without its map files where they don't fit. `unfetched`: the phone has taken no more, and so many bytes are left. */
export function fitted(
  env: Phone,
  manifest: OfflineManifest,
  unfetched: number | null = null,
): OfflineManifest {
  const { index } = env.store;
  const { id } = manifest;
  if (hasMap(env, id)) return manifest;
  index.put(manifest);
  const cost = index.keepCost(id);
  if (unfetched === null && (!cost || roomFor(env, id) >= 0)) return manifest;
  return { ...manifest, ...noFiles(), needs: 1 + cost + (unfetched ?? 0) };
}
