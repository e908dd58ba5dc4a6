// What the planners of each kind of data share.
import { isRecord } from '../../../core/foreign-json.ts';
import type { TileList } from '../../../ground/cells/tile-list.ts';
import type { FileKind, PlanRoots } from '../../records.ts';
import type { OfflineArea } from '../area/area.ts';

/** How much farther than the save's radius each kind of data reaches, in metres. */
export const RING = {
  /** Coarse ground and snow, so that the tour seen from afar has no hole around it. */
  coarse: 14_000,
  q60: 3000,
  field30: 2000,
  overlay: 2000,
  coverage: 1000,
} as const;

export type JsonRecord = Readonly<Record<string, unknown>>;

export interface PlanDraft {
  readonly roots: PlanRoots;
  readonly area: OfflineArea;
  /** Cells within the radius, and those that coarse data reach. */
  readonly nearCells: readonly string[];
  readonly ringCells: readonly string[];
  /** The first to name a file says what it is. `bytes`: as far as its index tells. */
  add(url: string, kind: FileKind, bytes?: number): void;
  /** Null for an index that cannot be read, which is noted under its label, or holds something else. */
  readIndex(url: string, label?: string): Promise<JsonRecord | null>;
  readTiles(url: string, label: string): Promise<TileList | null>;
}

/** A published file's address where the folder that it begins with lies at `root`. */
export const under = (root: string, address: string): string =>
  root + address.slice(address.indexOf('/'));

/** What a table has under a name; null where there is no such table. */
export function entryOf(table: unknown, name: string): JsonRecord | null {
  const entry = isRecord(table) && Object.hasOwn(table, name) ? table[name] : null;
  return isRecord(entry) ? entry : null;
}

/** A file's size under one of the names that indexes have for it. */
export const bytesOf = (entry: JsonRecord | null, name = 'bytes'): number | undefined =>
  typeof entry?.[name] === 'number' ? entry[name] : undefined;

export const lists = (table: unknown, name: string): boolean =>
  isRecord(table) && Object.hasOwn(table, name);
