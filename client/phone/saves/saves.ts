// The offline saves: tours and areas that are kept on the phone with all that the map reads there.
import type { DownloadJob } from '../records.ts';
import { createCatchUp } from './catch-up.ts';
import { createPump } from './pump.ts';
import { approveNow, createQueue } from './queue/download-queue.ts';
import { createRemovals, type Removals } from './removals.ts';
import { createRequests, type Requests } from './requests.ts';
import type { SavesEnv, SavesState } from './saves-env.ts';

const ONLINE_MS = 3000;

export interface Saves extends Requests, Removals {
  readonly job: DownloadJob | null;
  readonly queue: readonly DownloadJob[];
  /** The Wi-Fi rule lets none of the waiting downloads run. */
  readonly isBlocked: boolean;
  /** Looks whether a waiting download may run now. */
  pump(): void;
  /** Lets one waiting download that the person started run on this connection, or all of them. */
  downloadNow(onlyId?: string | null): void;
  /** The network is back. */
  online(): void;
  /** Brings all saves up to date that need it, if the link lets it. */
  catchUp(): Promise<void>;
}

export function createSaves(env: SavesEnv): Saves {
  const state: SavesState = { queue: createQueue(), running: null, isBlocked: false };
  const pump = createPump(env, state, () => upkeep.ended());
  const requests = createRequests(env, state, pump);
  const upkeep = createCatchUp(env, state, pump, requests.refreshStale);

  return {
    ...requests,
    ...createRemovals(env, state),
    get job() {
      return state.running;
    },
    get queue() {
      return [...state.queue.jobs];
    },
    get isBlocked() {
      return state.isBlocked;
    },
    pump: pump.pump,
    downloadNow(onlyId = null) {
      approveNow(state.queue, onlyId);
      env.closeWifi();
      state.isBlocked = false;
      env.changed();
      pump.pump();
    },
    online() {
      void env.refreshConnection().catch(() => {});
      upkeep.hurry();
      env.clock.after(ONLINE_MS, upkeep.catchUp);
    },
    catchUp: upkeep.catchUp,
  };
}
