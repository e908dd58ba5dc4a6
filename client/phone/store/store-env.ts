// What the copies on the phone need around them.
import type { Runtime } from '../../core/runtime.ts';
import type { PhoneFiles } from '../bridge/offline-files.ts';
import type { PagePlace } from './network/network-address.ts';

export interface StoreEnv {
  readonly files: PhoneFiles;
  readonly runtime: Pick<Runtime, 'nowMs' | 'ticksMs' | 'after' | 'local'>;
  readonly page: PagePlace;
  /** A line for the phone's log. */
  note(text: string): void;
  /** Runs once when the page has nothing better to do. */
  whenIdle(run: () => void): void;
}

export interface StoreStats {
  /** Answers from copies. */
  store: number;
  /** Requests that went to the network. */
  net: number;
  /** Requests that the test mode refused. */
  failed: number;
  /** Copies that could not be read. */
  missing: number;
  writeQueued: number;
  writeDone: number;
  writeDropped: number;
  revalOk: number;
  revalChanged: number;
  revalFailed: number;
}

export const noStats = (): StoreStats => ({
  store: 0,
  net: 0,
  failed: 0,
  missing: 0,
  writeQueued: 0,
  writeDone: 0,
  writeDropped: 0,
  revalOk: 0,
  revalChanged: 0,
  revalFailed: 0,
});
