// What is kept on the phone, as its files and its parts tell each other.
import type { TourLines } from '../route/document/route-lines.ts';

export type FileKind =
  | 'index'
  | 'terrain'
  | 'picture'
  | 'forecast'
  | 'avalanche'
  | 'overlay'
  | 'tour'
  | 'data'
  | 'router'
  | 'app'
  | 'never';

/** May an answer be copied onto the phone, and does its file change in place under its address? */
export interface CacheVerdict {
  readonly cache: boolean;
  readonly mut: boolean;
  readonly kind: FileKind;
}

export type HeaderTexts = Readonly<Record<string, string>>;

/** The copy that answers a storage key. */
export interface SavedEntry {
  /** Path of its bytes, from the offline folder. */
  readonly blob: string;
  readonly bytes: number;
  /** Content type. */
  readonly ct: string | null;
  readonly mut: boolean;
  /** Headers of its answers: of a file that changes, when it was read. */
  readonly hdr: HeaderTexts | null;
}

/** An answer that was kept as it passed by. */
export interface LooseEntry extends SavedEntry {
  readonly key: string;
  /** Last use, in ms. */
  t: number;
  /** Distinct UTC days of use, 1 to 5. */
  n: number;
  /** UTC day of the last use, YYYY-MM-DD. */
  d: string;
}

export type LooseRow = readonly [
  key: string,
  blob: string,
  bytes: number,
  ct: string | null,
  mut: 0 | 1,
  t: number,
  n: number,
  d: string,
  hdr: HeaderTexts | null,
];

export type ManifestRow = readonly [
  key: string,
  blob: string,
  bytes: number,
  ct: string | null,
  mut: 0 | 1,
  hdr: HeaderTexts | null,
];

type Degrees4 = readonly [west: number, south: number, east: number, north: number];

/** One tour or area that was saved, as `tours/<id>.json` holds it. The members stand in the order they are written. */
export interface OfflineManifest {
  v: 3;
  id: string;
  kind: 'tour' | 'area';
  /** Kept until the person removes it; else it goes when its space is needed. Missing means kept. */
  pin?: boolean;
  name: string;
  /** The tour document's text; empty for an area. */
  tour: string;
  link: string | null;
  linesKey: string | null;
  bbox: Degrees4 | null;
  center: readonly [lon: number, lat: number] | null;
  /** Metres. */
  radius: number | null;
  /** The day of its forecast, YYYY-MM-DD. */
  today: string | null;
  savedAt: number;
  usedAt: number;
  d: string;
  n: number;
  /** When all of it was last there, 0 for never. */
  refreshedAt: number;
  complete: boolean;
  counts: Partial<Record<FileKind, number>>;
  entries: readonly ManifestRow[];
  /** Addresses of planned files that aren't published. */
  missing: readonly string[];
  bytes: number;
  /** About what its map files take, while there is no room for them. */
  needs?: number;
  /** How many of the planned files are still to come, as far as that is known. */
  left?: number;
}

/** One line of the journal of loose entries. */
export type OfflineJournalRecord =
  | { readonly op: 'put'; readonly e: LooseRow }
  | {
      readonly op: 'touch';
      readonly k: string;
      readonly t: number;
      readonly n: number;
      readonly d: string;
    }
  | { readonly op: 'del'; readonly k: string }
  | {
      readonly op: 'tourTouch';
      readonly id: string;
      readonly t: number;
      readonly n: number;
      readonly d: string;
    };

/** One download that waits or runs. Whatever is told of a save anew is written into its job as well. */
export interface DownloadJob {
  readonly id: string;
  readonly kind: 'tour' | 'area';
  /** Kept until the person removes it. */
  pin: boolean;
  name: string;
  text: string;
  readonly lines: TourLines;
  readonly linesKey: string | null;
  link: string | null;
  readonly center: readonly [lon: number, lat: number] | null;
  /** Metres. */
  readonly radius: number | null;
  /** The person asked for it just now. */
  manual: boolean;
  readonly estimateBytes?: number;
  /** May use mobile data once, against the rule. */
  wifiOverride?: boolean;
  cancelled?: boolean;
  /** The same save with other lines, asked for while this job ran. */
  again?: DownloadJob;
  progress?: JobProgress;
}

export interface JobProgress {
  phase: 'planning' | 'downloading' | 'done';
  /** All files that the save needs; 0 while nobody knows. */
  planned: number;
  /** Files to fetch. */
  total: number;
  /** Files handled. */
  done: number;
  bytes: number;
  failed: number;
  /** Not published. */
  skipped: number;
}

/**
 * Where the running page reads its files: absolute addresses without a slash at their end, save `coverage`. Whatever
 * is missing is left out of a save.
 */
export interface PlanRoots {
  readonly terrain?: string;
  readonly merc?: string;
  readonly data?: string;
  readonly avalanche?: string;
  /** YYYY-MM-DD. */
  readonly avyDay?: string | null;
  readonly coverage?: string;
  readonly places?: string;
  readonly status?: string;
  /** The route engine's file. */
  readonly wasm?: string;
  /** Template of the aerial pictures: {q}, or {z}, {x} and {y}. */
  readonly bing?: string;
  readonly winter?: {
    readonly url: string;
    readonly index?: string | null;
    readonly bbox?: Degrees4;
    readonly minZoom?: number;
    readonly maxZoom?: number;
  } | null;
  /** The tree of station-corrected snow, while the map reads from it. */
  readonly stations?: string;
  /** What the addresses begin with of files that are switched off: a save keeps those that it has. */
  readonly resting?: readonly string[];
}

/** One file that a save needs. */
export interface PlanEntry {
  readonly url: string;
  readonly kind: FileKind;
  readonly mut: boolean;
  /** Where the index that lists it tells. */
  readonly bytes?: number | undefined;
}
