// Brings a download past a link that fails for a while.
import type { DownloadJob } from '../records.ts';
import { mayRun, pause, type SavesEnv } from './saves-env.ts';

const PAUSE_MS = 2000;
const TRIES = 3;

/** Another try would end the same for now. */
export class FinalError extends Error {}

/** The server has answered, without the file. */
export class HttpError extends FinalError {
  readonly status: number;

  constructor(status: number) {
    super(`HTTP ${status}`);
    this.status = status;
  }
}

export interface PatientLink {
  /** It hardly works. */
  isPoor(): boolean;
  /** Settles once it is good, or the download has to end. */
  untilGood(): Promise<void>;
  /** Asks again for what the link has cut off. `waits` hears that nothing comes for a while. */
  read<Answer>(ask: () => Promise<Answer>, waits?: () => void): Promise<Answer>;
}

export function createPatientLink(
  env: SavesEnv,
  job: DownloadJob,
  probeLink: () => Promise<void>,
): PatientLink {
  const mayGoOn = () => !job.cancelled && mayRun(env, job);
  const isPoor = () => env.store.linkPoor && mayGoOn();
  /** One for all that read at once. */
  let waiting: Promise<void> | null = null;

  async function wait(): Promise<void> {
    env.changed();
    // A moment's failure is over by then, and needs no look at the link.
    await pause(env, PAUSE_MS);
    while (isPoor()) await Promise.all([probeLink(), pause(env, PAUSE_MS)]);
    waiting = null;
    env.changed();
  }

  function untilGood(): Promise<void> {
    waiting ??= wait();
    return waiting;
  }

  return {
    isPoor,
    untilGood,
    async read(ask, waits = () => {}) {
      for (let triesLeft = TRIES - 1; ; triesLeft--) {
        try {
          return await ask();
        } catch (error) {
          if (error instanceof FinalError || !triesLeft || !mayGoOn()) throw error;
          waits();
          await untilGood();
          if (!mayGoOn()) throw error;
        }
      }
    },
  };
}
