// Everything that is kept on the phone: which copy answers an address, and who still needs each file.
import { isRecord, listOf } from '../../core/foreign-json.ts';
import { savedAtOf } from '../../core/net/copy-marks.ts';
import { versionless, versionOf } from '../../core/published.ts';
import type {
  HeaderTexts,
  LooseEntry,
  LooseRow,
  ManifestRow,
  OfflineManifest,
  SavedEntry,
} from '../records.ts';
import { countDay, dayKey } from './budget.ts';
import { type EvictionOptions, type EvictionPlan, planEviction } from './eviction-plan.ts';
import { FileUse, type FileUsers } from './file-use.ts';

/** A copy that is read all the time is noted once a minute. */
const TOUCH_MS = 60_000;

/** What a file holds after it has changed under its address. */
export interface FreshBytes {
  readonly blob: string;
  readonly bytes: number;
  readonly ct?: string | null;
  readonly t?: number;
  readonly hdr?: HeaderTexts | null;
}

export type NewLooseEntry = Pick<LooseEntry, 'key' | 'blob'> & Partial<LooseEntry>;

/** `own` is what its removal would free. */
export interface SaveBytes {
  readonly all: number;
  readonly own: number;
}

export interface OfflineSummary {
  readonly tours: number;
  readonly keptTours: number;
  readonly autoTours: number;
  readonly loose: number;
  readonly files: number;
  readonly bytes: number;
  readonly keptBytes: number;
  readonly autoBytes: number;
  readonly looseBytes: number;
  /** Of tours that were opened and not saved. */
  readonly groupedAutoBytes: number;
}

export class OfflineIndex {
  readonly tours: Map<string, OfflineManifest>;
  readonly loose: Map<string, LooseEntry>;
  /** The copy that answers each key. */
  readonly map: Map<string, SavedEntry>;
  readonly #files: FileUse;
  readonly #orphaned: (blob: string) => void;
  /** Which saves count as kept: as they were when they were put. */
  readonly #keptIds: Set<string>;
  /** The newest key of each file that runs or releases have; null until somebody asks. */
  #newest: Map<string, string> | null;

  /** `orphaned` hears of each file that nothing needs any more, before the caller removes it. */
  constructor(orphaned: (blob: string) => void = () => {}) {
    this.#orphaned = orphaned;
    this.tours = new Map();
    this.loose = new Map();
    this.map = new Map();
    this.#files = new FileUse();
    this.#keptIds = new Set();
    this.#newest = null;
  }

  /** Every file that a save or a loose copy names. */
  get refs(): ReadonlyMap<string, FileUsers> {
    return this.#files.files;
  }

  /** A save that takes the place of an older one leaves it to the caller to delete what only that one named. */
  put(manifest: OfflineManifest): OfflineManifest {
    const before = this.#drop(manifest.id);
    this.tours.set(manifest.id, manifest);
    if (manifest.pin) this.#keptIds.add(manifest.id);
    for (const row of manifest.entries) {
      const [key, blob, bytes] = row;
      this.#files.add(blob, bytes, manifest.pin);
      this.#answer(key, entryOf(row));
    }
    for (const blob of before) if (!this.refs.has(blob)) this.#orphaned(blob);
    return manifest;
  }

  /** Tells which files nothing needs any more. */
  drop(id: string): string[] {
    const orphans = this.#drop(id);
    for (const blob of orphans) this.#orphaned(blob);
    return orphans;
  }

  #drop(id: string): string[] {
    const manifest = this.tours.get(id);
    if (!manifest) return [];
    this.tours.delete(id);
    const wasKept = this.#keptIds.delete(id);
    const orphans: string[] = [];
    for (const [key, blob] of manifest.entries) {
      if (!this.#files.remove(blob, wasKept)) continue;
      orphans.push(blob);
      this.#forget(key);
    }
    return orphans;
  }

  /** Tells the file of the older entry if nothing else needed it: delete it only when it is another one. */
  putLoose({
    key,
    blob,
    bytes = 0,
    ct = null,
    mut = false,
    t = Date.now(),
    n = 1,
    d = dayKey(t),
    hdr = null,
  }: NewLooseEntry): string | null {
    const older = this.loose.get(key);
    const orphan = older && this.#files.remove(older.blob) ? older.blob : null;
    const entry: LooseEntry = { key, blob, bytes, ct, mut, t, n, d, hdr };
    this.loose.set(key, entry);
    this.#files.add(blob, bytes);
    this.#answer(key, { blob, bytes, ct, mut, hdr });
    return orphan;
  }

  dropLoose(key: string): string[] {
    const entry = this.loose.get(key);
    if (!entry) return [];
    this.loose.delete(key);
    if (!this.#files.remove(entry.blob)) return [];
    this.#forget(key);
    this.#orphaned(entry.blob);
    return [entry.blob];
  }

  /** Null when the use needs no note. */
  touch(key: string, now = Date.now()): LooseEntry | null {
    const entry = this.loose.get(key);
    if (!entry || (entry.d === dayKey(now) && now - entry.t < TOUCH_MS)) return null;
    return Object.assign(entry, countDay(entry, now), { t: now });
  }

  /** Tells the saves that changed with the file. */
  updateMutable(
    key: string,
    { blob, bytes, ct = null, t = Date.now(), hdr = null }: FreshBytes,
  ): string[] {
    const loose = this.loose.get(key);
    if (loose) {
      this.#files.move(loose.blob, blob, bytes);
      this.loose.set(key, { ...loose, blob, bytes, ct: ct ?? loose.ct, t, hdr });
    }

    const changed: string[] = [];
    for (const manifest of this.tours.values()) {
      let isChanged = false;
      const entries = manifest.entries.map((row): ManifestRow => {
        if (row[0] !== key) return row;
        isChanged = true;
        this.#files.move(row[1], blob, bytes, this.#keptIds.has(manifest.id));
        return [key, blob, bytes, ct ?? row[3], 1, hdr];
      });
      if (!isChanged) continue;
      manifest.entries = entries;
      manifest.bytes = entries.reduce((sum, row) => sum + row[2], 0);
      changed.push(manifest.id);
    }

    const answering = this.map.get(key);
    if (answering) this.map.set(key, { blob, bytes, ct: ct ?? answering.ct, mut: true, hdr });
    return changed;
  }

  /**
   * The same file of another run or release, the newest. Lists of what is newest are renewed more often than the
   * files of a save: without a network, its older ones have to do.
   */
  otherVersion(key: string): string | null {
    const name = versionless(key);
    if (name === null) return null;
    this.#newest ??= this.#findNewest();
    return this.#newest.get(name) ?? null;
  }

  has(key: string): boolean {
    return this.map.has(key);
  }

  /** Saves tell a shared file's size of when they were written: what is read of it now is right. */
  measure(blob: string, bytes: number): void {
    this.#files.measure(blob, bytes);
  }

  totalBytes(): number {
    return this.#files.total;
  }

  keptBytes(): number {
    return this.#files.kept;
  }

  autoBytes(): number {
    return this.#files.total - this.#files.kept;
  }

  /** Of files that no save needs. */
  looseBytes(): number {
    const named = new Set([...this.tours.values()].flatMap(({ entries }) => entries.map(blobOf)));
    const blobs = new Set([...this.loose.values()].map(({ blob }) => blob));
    return this.#sum([...blobs].filter((blob) => !named.has(blob)));
  }

  tourBytes(id: string): SaveBytes {
    const blobs = [...new Set(this.tours.get(id)?.entries.map(blobOf))];
    return {
      all: this.#sum(blobs),
      own: this.#sum(blobs.filter((blob) => (this.refs.get(blob)?.refs ?? 0) <= 1)),
    };
  }

  /** What is kept on the phone because of this save alone, or would be if it were kept. */
  keepCost(id: string): number {
    const own = this.#keptIds.has(id) ? 1 : 0;
    const blobs = [...new Set(this.tours.get(id)?.entries.map(blobOf))];
    return this.#sum(blobs.filter((blob) => (this.refs.get(blob)?.kept ?? 0) <= own));
  }

  summary(): OfflineSummary {
    const looseBytes = this.looseBytes();
    return {
      tours: this.tours.size,
      keptTours: this.#keptIds.size,
      autoTours: this.tours.size - this.#keptIds.size,
      loose: this.loose.size,
      files: this.refs.size,
      bytes: this.totalBytes(),
      keptBytes: this.keptBytes(),
      autoBytes: this.autoBytes(),
      looseBytes,
      groupedAutoBytes: Math.max(0, this.autoBytes() - looseBytes),
    };
  }

  planAutoEviction(options: EvictionOptions): EvictionPlan {
    return planEviction(this, options);
  }

  serializeAuto(): { readonly v: 1; readonly entries: readonly LooseRow[] } {
    return { v: 1, entries: [...this.loose.values()].map(looseRow) };
  }

  loadAuto(document: unknown): void {
    for (const row of listOf(isRecord(document) && document.entries)) {
      const entry = looseFrom(row);
      if (entry) this.putLoose(entry);
    }
  }

  /** The last used first. */
  list(): OfflineManifest[] {
    return [...this.tours.values()].sort((a, b) => lastUseOf(b) - lastUseOf(a));
  }

  #findNewest(): Map<string, string> {
    const newest = new Map<string, string>();
    for (const key of this.map.keys()) {
      const name = versionless(key);
      if (name === null) continue;
      if (versionOf(key) > versionOf(newest.get(name) ?? '')) newest.set(name, key);
    }
    return newest;
  }

  /** A file that changes lies there once, whoever names it: what was read last tells how old it is. */
  #answer(key: string, entry: SavedEntry): void {
    if (readMs(this.map.get(key)) > readMs(entry)) return;
    if (this.#newest && !this.map.has(key)) this.#newest = null;
    this.map.set(key, entry);
  }

  #forget(key: string): void {
    if (this.map.delete(key)) this.#newest = null;
  }

  #sum(blobs: readonly string[]): number {
    return blobs.reduce((sum, blob) => sum + (this.refs.get(blob)?.bytes ?? 0), 0);
  }
}

const lastUseOf = ({ usedAt, savedAt }: OfflineManifest): number => usedAt || savedAt || 0;

const readMs = (entry: SavedEntry | undefined): number =>
  entry?.hdr ? savedAtOf(new Headers(entry.hdr)) : 0;

const blobOf = (row: ManifestRow): string => row[1];

const entryOf = ([, blob, bytes, ct, mut, hdr]: ManifestRow): SavedEntry => ({
  blob,
  bytes,
  ct,
  mut: mut === 1,
  hdr,
});

export const looseRow = ({ key, blob, bytes, ct, mut, t, n, d, hdr }: LooseEntry): LooseRow => [
  key,
  blob,
  bytes,
  ct,
  mut ? 1 : 0,
  t,
  n,
  d,
  hdr,
];

/** Null for what is no row. */
export function looseFrom(row: unknown): NewLooseEntry | null {
  if (!Array.isArray(row) || row.length < 3) return null;
  const [key, blob, bytes, ct, mut, t, n, d, hdr] = row as unknown as LooseRow;
  return { key, blob, bytes, ct, mut: Boolean(mut), t, n, d, hdr };
}
