// Which of a plan's files are on the phone already, and which have to be fetched.
import type { ManifestRow, OfflineManifest, PlanEntry } from '../records.ts';
import type { SavesStore } from './saves-env.ts';

export interface SortedFiles {
  readonly ready: readonly ManifestRow[];
  /** Known not to be published. */
  readonly missing: readonly string[];
  readonly wanted: readonly WantedFile[];
}

export interface WantedFile extends PlanEntry {
  /** The copy that the save has of it. */
  readonly held: ManifestRow | undefined;
}

export function sortFiles(
  store: Pick<SavesStore, 'index' | 'keyOf' | 'isUnreadable'>,
  files: readonly PlanEntry[],
  earlier: OfflineManifest | undefined,
): SortedFiles {
  const rows = new Map(earlier?.entries.map((row) => [row[0], row]));
  const unpublished = new Set(earlier?.missing);
  const ready: ManifestRow[] = [];
  const missing: string[] = [];
  const wanted: WantedFile[] = [];
  const seen = new Set<string>();
  for (const file of files) {
    const key = store.keyOf(file.url);
    if (seen.has(key)) continue;
    seen.add(key);
    const held = rows.get(key);
    const row = !file.mut && !store.isUnreadable(key) && (held ?? shared(store, key));
    if (row) ready.push(row);
    else if (!file.mut && unpublished.has(file.url)) missing.push(file.url);
    else wanted.push({ ...file, held });
  }
  return { ready, missing, wanted };
}

/** What another save or a loose copy has brought already. */
function shared({ index }: Pick<SavesStore, 'index'>, key: string): ManifestRow | undefined {
  const entry = index.map.get(key);
  return entry && [key, entry.blob, entry.bytes, entry.ct, 0, entry.hdr];
}
