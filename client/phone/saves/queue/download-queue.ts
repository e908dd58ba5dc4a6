// Which download is next, and which to ask the person about.
import type { DownloadJob } from '../../records.ts';
import { type ConnectionType, type Verdict, wifiGateDecision } from './wifi-rule.ts';

export interface DownloadQueue {
  /** The first is next in line. */
  readonly jobs: DownloadJob[];
  /** Ids that the person was already asked about. */
  readonly prompted: Set<string>;
}

export interface QueueVerdict {
  readonly front: Verdict;
  readonly ask: DownloadJob | null;
  /** Which job to run now, or -1. */
  readonly runnableIndex: number;
}

export const createQueue = (): DownloadQueue => ({ jobs: [], prompted: new Set() });

function queueGate(
  type: ConnectionType,
  wifiOnlyOn: boolean,
  jobs: readonly DownloadJob[],
  metered = false,
): QueueVerdict {
  const verdicts = jobs.map((job) => wifiGateDecision(wifiOnlyOn, type, job, metered));
  const runnableIndex = verdicts.indexOf('download');
  return {
    front: runnableIndex >= 0 ? 'download' : (verdicts[0] ?? 'download'),
    ask: jobs.find((job, i) => job.manual && verdicts[i] === 'ask') ?? null,
    runnableIndex,
  };
}

/** A job takes the place of an older one for the same save. Asking for it again asks the person again. */
export function enqueue(queue: DownloadQueue, job: DownloadJob): DownloadQueue {
  const at = queue.jobs.findIndex(({ id }) => id === job.id);
  queue.jobs.splice(at < 0 ? queue.jobs.length : at, 1, job);
  if (job.manual) queue.prompted.delete(job.id);
  return queue;
}

export function assess(
  queue: DownloadQueue,
  type: ConnectionType,
  wifiOnlyOn: boolean,
  metered = false,
): QueueVerdict {
  const verdict = queueGate(type, wifiOnlyOn, queue.jobs, metered);
  const unasked = queue.jobs.filter(({ id }) => !queue.prompted.has(id));
  return { ...verdict, ask: queueGate(type, wifiOnlyOn, unasked, metered).ask };
}

export function markAsked(queue: DownloadQueue, id: string): DownloadQueue {
  queue.prompted.add(id);
  return queue;
}

/** Lets one download that the person started use this connection, or all of them; never an automatic one. */
export function approveNow(queue: DownloadQueue, onlyId: string | null = null): DownloadQueue {
  for (const job of queue.jobs) {
    if (job.manual && (onlyId === null || job.id === onlyId)) job.wifiOverride = true;
  }
  return queue;
}

export function dequeue(queue: DownloadQueue, id: string): DownloadQueue {
  const at = queue.jobs.findIndex((job) => job.id === id);
  if (at >= 0) queue.jobs.splice(at, 1);
  queue.prompted.delete(id);
  return queue;
}
