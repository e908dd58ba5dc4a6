// Brings the saves up to date while the app runs. A dead link that recovers is not always told as such, and room that
// comes back never is: whatever they have held back or cut short is tried again by itself, less and less often.
import { whileSeen } from '../../core/while-seen.ts';
import { hasRoom, isFresh } from './manifests.ts';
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
  { store, clock, isOnline, page }: SavesEnv,
  state: SavesState,
  { pump, probeLink }: Pick<Pump, 'pump' | 'probeLink'>,
  refreshStale: Requests['refreshStale'],
): CatchUp {
  const { queue } = state;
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

  const stale = () => store.index.list().filter((save) => !isFresh(save, clock.nowMs()));

  async function catchUp(): Promise<void> {
    if (stale().some(({ needs }) => needs)) await store.askFree();
    if (queue.jobs.length || stale().some((save) => hasRoom(save, store))) {
      // Where all that the map reads is on the phone, nothing else tells how good the link is.
      await probeLink();
      pump();
      refreshStale();
    }
    // Without a network, the phone tells when it is back; each download tells of its end.
    const isBusy = state.running || queue.jobs.length;
    if (!isBusy && isOnline() && !store.forced && stale().length) again();
  }

  // An app that stays open over night has whole saves with last evening's forecast.
  whileSeen(LONGEST_WAIT_MS, () => void catchUp(), { clock, page });

  return {
    catchUp,

    ended() {
      if (queue.jobs.length) return;
      if (store.index.list().some(({ complete }) => !complete)) again();
      else waitMs = FIRST_WAIT_MS;
    },

    hurry() {
      waitMs = FIRST_WAIT_MS;
    },
  };
}
