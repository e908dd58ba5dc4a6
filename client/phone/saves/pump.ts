// Runs the waiting downloads one after the other, as far as the link and the Wi-Fi rule let them.
import type { DownloadJob } from '../records.ts';
import { NOT_STARTED, runJob } from './job.ts';
import { createLinkProbe } from './link-probe.ts';
import { assess, dequeue, enqueue, markAsked } from './queue/download-queue.ts';
import type { SavesEnv, SavesState } from './saves-env.ts';

const POOR_LINK_MS = 4000;
const BLOCKED_MS = 5000;
const NEXT_MS = 50;
const NOT_STARTED_MS = 5000;

export interface Pump {
  pump(): void;
  /** Puts a job in line, in place of an older one for the same save. */
  line(job: DownloadJob): void;
  probeLink(): Promise<void>;
}

/** `ended` hears of each download's end, whether the save is whole or not. */
export function createPump(env: SavesEnv, state: SavesState, ended: () => void): Pump {
  const { store, clock } = env;
  const { queue } = state;
  const probeLink = createLinkProbe(env);
  const waiting = new Set<'link' | 'wifi'>();

  /** One look ahead for each reason to wait. */
  function later(reason: 'link' | 'wifi', ms: number, run: () => void): void {
    if (waiting.has(reason)) return;
    waiting.add(reason);
    clock.after(ms, () => {
      waiting.delete(reason);
      run();
    });
  }

  const verdict = () => {
    const { type, metered } = env.connection();
    return assess(queue, type, env.wifiOnly(), metered);
  };

  function pump(): void {
    if (state.running || !queue.jobs.length) return;
    const { runnableIndex, ask } = verdict();
    state.isBlocked = runnableIndex < 0;
    if (state.isBlocked) {
      if (ask && env.askWifi(ask, env.connection())) markAsked(queue, ask.id);
      later(
        'wifi',
        BLOCKED_MS,
        () =>
          void env
            .refreshConnection()
            .catch(() => {})
            .then(pump),
      );
    } else if (store.linkPoor) {
      void probeLink().then(() => store.linkPoor || pump());
      later('link', POOR_LINK_MS, pump);
    } else {
      void run(queue.jobs[runnableIndex]);
    }
    env.changed();
  }

  async function run(job: DownloadJob): Promise<void> {
    env.closeWifi();
    dequeue(queue, job.id);
    state.running = job;
    state.refused.delete(job.id);
    let restMs = NEXT_MS;
    try {
      const hasEnded = await runJob(env, job, probeLink);
      if (!hasEnded) queue.jobs.unshift(job);
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      env.note(`${job.name}: not saved (${reason})`);
      if (reason === NOT_STARTED) {
        if (!job.cancelled) enqueue(queue, job);
        restMs = NOT_STARTED_MS;
      } else {
        state.refused.add(job.id);
      }
    }
    state.running = null;
    if (job.again && !job.cancelled) enqueue(queue, job.again);
    ended();
    env.changed();
    clock.after(restMs, pump);
  }

  function line(job: DownloadJob): void {
    enqueue(queue, job);
    env.changed();
    pump();
  }

  return { pump, line, probeLink };
}
