// Computes the snow of one line, case by case, each under the ground and the weather that it was made from.
import type { ComputeClient, ComputeRun } from '../compute/compute-client.ts';
import { type PackedCluster, type PisteTempJob, packCluster } from '../compute/job.ts';
import type { ForcingAnswer } from '../forcing/cache.ts';
import type { PistePlan } from '../line/plan.ts';
import { SCENARIOS } from '../model/config.ts';
import { type Results, resultKey } from './results.ts';

export interface ModelRun {
  /** Computes what is missing for the ground and the weather in use now. */
  update(): void;
  /** Why the last run failed. */
  readonly error: string;
  stop(): void;
}

export interface ModelRunParts {
  readonly compute: Pick<ComputeClient, 'run' | 'warm'>;
  readonly results: Results;
  yieldTick(): Promise<unknown>;
  /** Null while either is missing. */
  given(): { readonly plan: PistePlan; readonly answer: ForcingAnswer } | null;
  /** A case has come, or the run has failed. */
  changed(): void;
}

/** Lets the page live after each cluster, of up to half a megabyte. */
async function jobOf(
  plan: PistePlan,
  { parsed }: ForcingAnswer,
  yieldTick: () => Promise<unknown>,
): Promise<Omit<PisteTempJob, 'scenario'>> {
  const { t, hours, offset, ids, locations } = parsed;
  const clusters: PackedCluster[] = [];
  for (const [i, location] of locations.entries()) {
    await yieldTick();
    const isKnown = Number.isFinite(location.elevation);
    const ele = isKnown ? location.elevation : plan.clusters[i]!.ele;
    clusters.push({ ele, buf: packCluster(location, ids) });
  }
  return { t, hours, offset, m: ids.length, clusters, samples: plan.samples };
}

export function createModelRun(parts: ModelRunParts): ModelRun {
  const { compute, results } = parts;
  let error = '';
  /** The case that is awaited, and the next. */
  let running: ComputeRun[] = [];
  let isBusy = false;
  let isStopped = false;
  compute.warm(); // while the weather is on its way

  function cancel(): void {
    for (const each of running) each.cancel();
  }

  async function run(plan: PistePlan, answer: ForcingAnswer): Promise<void> {
    const key = resultKey(plan, answer);
    const missing = SCENARIOS.filter(({ id }) => !results.get(key, id));
    if (!missing.length) return;
    const job = await jobOf(plan, answer, parts.yieldTick);
    if (isStopped) return;
    const start = (i: number) => {
      const next = missing[i];
      return next ? [compute.run({ ...job, scenario: next.id })] : [];
    };
    running = start(0);
    for (const [i, { id }] of missing.entries()) {
      // One case ahead, so that no worker waits for the slowest.
      running.push(...start(i + 1));
      const result = await running.shift()?.promise;
      if (isStopped || !result) return;
      results.keep(key, id, result);
      parts.changed();
      const now = parts.given();
      // Nobody looks at the rest of an outdated forecast.
      if (!now || resultKey(now.plan, now.answer) !== key) {
        cancel();
        return;
      }
    }
  }

  async function update(): Promise<void> {
    if (isBusy) return;
    isBusy = true;
    error = '';
    let done = '';
    for (let given = parts.given(); given && !isStopped; given = parts.given()) {
      const key = resultKey(given.plan, given.answer);
      if (key === done) break;
      done = key;
      error = '';
      try {
        await run(given.plan, given.answer);
      } catch (failure) {
        cancel();
        // Newer weather may do better.
        error = failure instanceof Error ? failure.message : String(failure);
      }
    }
    isBusy = false;
    if (error && !isStopped) parts.changed();
  }

  return {
    get error() {
      return error;
    },
    update: () => void update(),
    stop() {
      isStopped = true;
      cancel();
    },
  };
}
