// What the offline saves need of the page around them.
import type { Clock } from '../../core/runtime.ts';
import type { LinkMonitor } from '../index/link-monitor.ts';
import type { OfflineIndex } from '../index/offline-index.ts';
import type { SafeFiles } from '../index/safe-files.ts';
import type { DownloadJob, PlanRoots, SavedEntry } from '../records.ts';
import type { Connection } from './queue/connection.ts';
import type { DownloadQueue } from './queue/download-queue.ts';
import { wifiGateDecision } from './queue/wifi-rule.ts';

/** The copies on the phone, and the ways past them. */
export interface SavesStore {
  /** Another one after each `reload`. */
  readonly index: OfflineIndex;
  readonly linkPoor: boolean;
  /** The phone plays that it has no network. */
  readonly forced: boolean;
  readonly link: Pick<LinkMonitor, 'record'>;
  /** What more may be kept, in bytes; below 0 when it is too much already. */
  room(): number;
  /** Asks the phone anew how much room it has. */
  askFree(): Promise<void>;
  limit(): number;
  keyOf(url: string): string;
  /** The copy of exactly this address. */
  get(url: string): SavedEntry | null;
  /** Of a copy that is there, or soon will be. */
  bytesOf(url: string): number | undefined;
  /** A key whose file could not be read: as good as not saved, until it is written again. */
  isUnreadable(key: string): boolean;
  markWritten(key: string): void;
  /** From the phone's copies or the network. */
  fetch(url: string, init?: RequestInit): Promise<Response>;
  /** Never from the copies. */
  netFetch(url: string, init?: RequestInit): Promise<Response>;
  /** Automatic copies stay until the answer is called. */
  pauseEviction(): () => void;
  evictAuto(options: { keepIds?: readonly string[] }): Promise<unknown>;
  compactAuto(): Promise<unknown>;
  /** A save that the index has. One that the phone refuses now is also written later. */
  writeSave(id: string): Promise<void>;
  /** Deletes the whole offline folder, and starts anew. */
  clear(): Promise<unknown>;
}

export interface SavesEnv {
  readonly store: SavesStore;
  readonly files: SafeFiles;
  readonly clock: Pick<Clock, 'nowMs' | 'ticksMs' | 'after'>;
  readonly page: Pick<Document, 'hidden' | 'addEventListener'>;
  /** Where the map reads its files; without `terrain` it has not started. */
  roots(): PlanRoots;
  isOnline(): boolean;
  connection(): Connection;
  /** Asks the phone anew. */
  refreshConnection(): Promise<unknown>;
  wifiOnly(): boolean;
  /** Shows the question whether to download on this connection. False while another one waits for its answer. */
  askWifi(job: DownloadJob, connection: Connection): boolean;
  /** Takes it back. */
  closeWifi(): void;
  toast(text: string, ms: number): void;
  /** A line for the phone's log. */
  note(text: string): void;
  /** Something that people see of the saves is another now. */
  changed(): void;
}

export interface SavesState {
  readonly queue: DownloadQueue;
  running: DownloadJob | null;
  /** The Wi-Fi rule lets none of the waiting downloads run. */
  isBlocked: boolean;
  /** Ids of saves whose last download ended because the phone took no more. */
  readonly refused: Set<string>;
}

/** On the present connection, without asking anybody. */
export function mayRun({ connection, wifiOnly }: SavesEnv, job: DownloadJob): boolean {
  const { type, metered } = connection();
  return wifiGateDecision(wifiOnly(), type, job, metered) === 'download';
}

/** Lets time pass. */
export const pause = ({ clock }: SavesEnv, ms: number): Promise<void> =>
  new Promise((done) => clock.after(ms, () => done()));
