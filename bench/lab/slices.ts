// Tells of work that is done in slices how long they hold the thread up, and why.
import { readFileSync } from 'node:fs';
import { PerformanceObserver } from 'node:perf_hooks';

export const SLICE_MS = 5;

export interface Slice {
  startMs: number;
  ms: number;
  /** Less than `ms` when other processes held it up. */
  cpuMs: number;
}

/** Of this thread, or, where the system does not tell that, of the whole process. */
function cpuNowMs(): number {
  try {
    const times = readFileSync(`/proc/self/task/${process.pid}/schedstat`, 'latin1');
    return Number.parseInt(times, 10) / 1e6;
  } catch {
    const { user, system } = process.cpuUsage();
    return (user + system) / 1000;
  }
}

export function timeSlice(run: () => void): Slice {
  const cpuMs = cpuNowMs();
  const startMs = performance.now();
  run();
  const ms = performance.now() - startMs;
  return { startMs, ms, cpuMs: cpuNowMs() - cpuMs };
}

/** What `work` answers, with all of the collector's pauses meanwhile. */
export async function withPauses<Answer>(
  work: () => Promise<Answer>,
): Promise<[answer: Answer, pauses: PerformanceEntry[]]> {
  const pauses: PerformanceEntry[] = [];
  const observer = new PerformanceObserver((list) => pauses.push(...list.getEntries()));
  observer.observe({ entryTypes: ['gc'] });
  const answer = await work();
  await new Promise((next) => setTimeout(next, 50)); // the last pauses are told late
  observer.disconnect();
  return [answer, pauses];
}

export function figuresOf(slices: readonly Slice[], pauses: readonly PerformanceEntry[]) {
  const pausedMs = ({ startMs, ms }: Slice) =>
    pauses
      .filter(({ startTime }) => startTime >= startMs && startTime < startMs + ms)
      .reduce((sum, { duration }) => sum + duration, 0);
  const sorted = [...slices].sort((a, b) => a.ms - b.ms);
  const over = sorted.filter(({ ms }) => ms > SLICE_MS);
  const collected = over.filter((slice) => slice.ms - pausedMs(slice) <= SLICE_MS);
  const heldUp = over.filter((slice) => !collected.includes(slice) && slice.cpuMs <= SLICE_MS);
  const longest = sorted.at(-1) as Slice;
  return [
    { name: '  Middle slice', value: `${sorted[sorted.length >> 1]?.ms.toFixed(1)} ms` },
    {
      name: '  Longest slice',
      value: `${longest.ms.toFixed(1)} ms, ${pausedMs(longest).toFixed(1)} of them garbage collection; ${longest.cpuMs.toFixed(1)} ms of CPU time`,
    },
    {
      name: `  Slices over ${SLICE_MS} ms`,
      value: `${over.length} of ${slices.length}; ${collected.length} by garbage collection, ${heldUp.length} by waiting for a processor`,
    },
  ];
}
