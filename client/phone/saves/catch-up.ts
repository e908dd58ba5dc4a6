// Brings the saves up to date while the app runs. A dead link that recovers is not always told as such, so that
// whatever it has held back or cut short is tried again by itself, less and less often.
import type { OfflineManifest } from '../records.ts';
import { hasRoom } from './manifests.ts';
import type { Pump } from './pump.ts';
import type { Requests } from './requests.ts';
import type { SavesEnv, SavesState } from './saves-env.ts';

const FIRST_WAIT_MS = 60_000;
const LONGEST_WAIT_MS = 3_600_000;

export interface CatchUp {
  /** Refreshes all saves that need it, if the link lets it. */
  catchUp(): Promise<void>;
  /** A download has ended. */
  ended(): void;
  /** The network is back, so that the next tries are worth more. */
  hurry(): void;
}

export function createCatchUp(
  { store, clock, isOnline }: SavesEnv,
  { queue }: SavesState,
  { pump, probeLink }: Pick<Pump, 'pump' | 'probeLink'>,
  refreshStale: Requests['refreshStale'],
): CatchUp {
  let waitMs = FIRST_WAIT_MS;
  let isWaiting = false;

  function again(): void {
    if (isWaiting) return;
    isWaiting = true;
    clock.after(waitMs, () => {
      isWaiting = false;
      void catchUp();
    });
    waitMs = Math.min(LONGEST_WAIT_MS, 2 * waitMs);
  }

  async function catchUp(): Promise<void> {
    // Where all that the map reads is on the phone, nothing else tells how good the link is.
    await probeLink();
    pump();
    refreshStale();
    // Without a network, the phone tells when it is back.
    if (store.linkPoor && isOnline() && !store.forced) again();
  }

  return {
    catchUp,

    ended() {
      if (queue.jobs.length) return;
      const isLeft = (save: OfflineManifest) => !save.complete && hasRoom(save, store);
      if (store.index.list().some(isLeft)) again();
      else waitMs = FIRST_WAIT_MS;
    },

    hurry() {
      waitMs = FIRST_WAIT_MS;
    },
  };
}
