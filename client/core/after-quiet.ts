// Does something once nobody has asked for it again for a while.
import type { Clock } from './runtime.ts';

type Timers = Pick<Clock, 'after' | 'ticksMs'>;

interface Task {
  dueMs: number;
  readonly run: () => void;
}

/**
 * All that waits on a clock shares one timer, which runs on while they are put off: a moving view puts off a dozen
 * things in each frame, and timers of their own would cost it more than most of what it draws.
 */
function makeQueue(clock: Timers) {
  const tasks = new Set<Task>();
  let timerMs = Number.POSITIVE_INFINITY;
  let cancelTimer = () => {};

  function wakeAt(dueMs: number): void {
    if (dueMs >= timerMs) return;
    cancelTimer();
    timerMs = dueMs;
    cancelTimer = clock.after(Math.ceil(dueMs - clock.ticksMs()), look);
  }
  function look(): void {
    timerMs = Number.POSITIVE_INFINITY;
    const [first, second] = [...tasks].sort((a, b) => a.dueMs - b.dueMs);
    const isDue = first !== undefined && first.dueMs <= clock.ticksMs();
    if (isDue) tasks.delete(first);
    const next = isDue ? second : first;
    if (next) wakeAt(next.dueMs);
    if (isDue) first.run();
  }
  return {
    put(task: Task): void {
      tasks.add(task);
      wakeAt(task.dueMs);
    },
    drop(task: Task): void {
      if (!tasks.delete(task) || tasks.size) return;
      cancelTimer();
      timerMs = Number.POSITIVE_INFINITY;
    },
  };
}

const queues = new WeakMap<Timers, ReturnType<typeof makeQueue>>();

/** Each call of the answer puts it off for so long, and answers how to give it up. */
export function putOff(clock: Timers, run: () => void): (waitMs: number) => () => void {
  const queue = queues.get(clock) ?? makeQueue(clock);
  queues.set(clock, queue);
  const task = { dueMs: 0, run };
  const giveUp = () => queue.drop(task);
  return (waitMs) => {
    task.dueMs = clock.ticksMs() + waitMs;
    queue.put(task);
    return giveUp;
  };
}

export function afterQuiet(clock: Timers, quietMs: number, run: () => void): () => () => void {
  const later = putOff(clock, run);
  return () => later(quietMs);
}
