/*
 * Drives `AvyQueue` with fake workers that answer or die only when a test says so, and with a
 * clock that stands still until it is set. The tests follow jobs from `call` through the two seats
 * to their replies: who runs first, what a dead worker's jobs and its successor get, and how
 * region numbers are brought into the page's order. As idle work starts only after foreground work
 * has ended, the order of calls and answers in each test matters.
 */
import { expect, test } from 'vitest';
import type { AvyWorkerReply, AvyWorkerRequest, ToAvyWorker } from './protocol.ts';
import { AvyQueue } from './queue.ts';
import type { AvyWorkerPort } from './seat.ts';

/**
 * `heard` holds the requests not answered yet, so its length is the number of jobs a worker has at
 * hand.
 */
class FakeWorker implements AvyWorkerPort {
  onmessage: AvyWorkerPort['onmessage'] = null;
  onerror: AvyWorkerPort['onerror'] = null;
  readonly heard: AvyWorkerRequest[] = [];
  readonly cancelled: number[] = [];
  isEnded = false;

  postMessage(message: ToAvyWorker): void {
    if ('cancel' in message) this.cancelled.push(message.cancel);
    else this.heard.push(message);
  }

  terminate(): void {
    this.isEnded = true;
  }

  /**
   * Answers the oldest request of that kind under its own id. One must have been heard, or another
   * request would be taken.
   */
  async answer(op: string, reply: object): Promise<void> {
    const at = this.heard.findIndex((request) => request.op === op);
    const [{ id }] = this.heard.splice(at, 1);
    this.onmessage?.({ data: { id, ...reply } as AvyWorkerReply } as MessageEvent<AvyWorkerReply>);
    await settle();
  }

  async die(): Promise<void> {
    this.onerror?.({ message: 'out of memory', preventDefault() {} } as unknown as ErrorEvent);
    await settle();
  }
}

/**
 * `setImmediate` fires after the pending promise callbacks, so the queue has passed on a reply and
 * started its next job by then.
 */
const settle = () => new Promise((resolve) => setImmediate(resolve));

const cell = { op: 'cell', w: 10, s: 47, e: 10.1, n: 47.1, size: 2, cov: null } as const;
const assemble = { op: 'assemble', tiles: [], m: 1, outSize: 2 } as const;
const IDS = [null, 'AT-07-01', 'AT-07-02'];

/**
 * `workers` is in order of spawning, replacements included. `IDS` stands for the page's numbering,
 * whatever ids a worker reports.
 */
function makeQueue() {
  const workers: FakeWorker[] = [];
  const time = { nowMs: 0 };
  const queue = new AvyQueue({
    spawn: () => {
      workers.push(new FakeWorker());
      return workers[workers.length - 1];
    },
    nowMs: () => time.nowMs,
    outlinesUrl: 'https://here/regions_v1.json',
    ids: () => IDS,
    onChange: () => {},
  });
  return { queue, workers, time };
}

test('two foreground jobs at a time, and idle work only while there is none', async () => {
  const { queue, workers } = makeQueue();
  let isWanted = true;
  const answers: unknown[] = [];
  const ask = (options = {}) => void queue.call(assemble, options).then((a) => answers.push(a));
  ask({ low: true });
  ask();
  ask();
  ask({ alive: () => isWanted });
  // The first was idle work before there was any other.
  expect(workers.map(({ heard }) => heard.length)).toEqual([2, 1]);
  ask({ low: true });
  // The fourth job still waits for a place. It is asked whether it is wanted only when its turn
  // comes, and is then answered without reaching a worker.
  isWanted = false;
  await workers[0].answer('assemble', { any: true });
  expect(answers).toEqual([{ any: true }, { cancelled: true }]);
  await workers[1].answer('assemble', { any: false });
  // One foreground job still runs, so the idle worker gets nothing new.
  expect(workers[1].heard).toHaveLength(0);
  await workers[0].answer('assemble', { any: true });
  expect(workers[1].heard).toHaveLength(1);
  queue.setIdlePaused(true);
  // A running idle job without `alive` counts as unwanted in a pause, whereas a waiting one would
  // be kept.
  expect(workers[1].cancelled).toHaveLength(1);
});

test('a worker that dies is replaced, told of the outlines, and its jobs fail', async () => {
  const { queue, workers, time } = makeQueue();
  const regions = queue.call({ op: 'regions', url: 'https://here/regions_v1.json' });
  await workers[0].answer('regions', { ids: IDS });
  expect(await regions).toEqual({ ids: IDS });
  const lost = queue.call(cell);
  await workers[0].die();
  expect(await lost).toEqual({ error: 'out of memory' });
  expect(workers[0].isEnded).toBe(true);
  const found = queue.call(cell);
  // The successor has no outlines, so it is sent them before the cell that needs them.
  expect(workers[1].heard.map(({ op }) => op)).toEqual(['regions', 'cell']);
  // It has read newer outlines, with a region more in front.
  await workers[1].answer('regions', { ids: [null, 'AT-07-00', ...IDS.slice(1)] });
  await workers[1].answer('cell', { reg: Uint8Array.of(3, 0, 22, 0, 1, 0, 0, 0), size: 2 });
  // The worker's 3 is AT-07-02, which is 2 on the page; its 1 is AT-07-00, which the page does not
  // know, so it becomes 0. Coverage 22 stays.
  expect(await found).toMatchObject({ reg: Uint8Array.of(2, 0, 22, 0, 0, 0, 0, 0) });
  const far = queue.call({ op: 'far', maxW: 4096 });
  await workers[1].answer('far', { data: Uint8Array.of(3, 0, 0, 0), nCols: 4 });
  // The column count follows the page's three ids, too.
  expect(await far).toMatchObject({ data: Uint8Array.of(2, 0, 0, 0), nCols: 3 });

  for (const worker of [1, 2, 3]) await workers[worker].die();
  // The first death and the next two used up the three replacements, all at time 0, so the last
  // death brings no new worker.
  expect(workers).toHaveLength(4);
  expect(await queue.call(cell)).toEqual({ error: 'no avalanche worker left' });
  // Exactly `REST_MS` later the old replacements no longer count, and a worker may be spawned
  // again.
  time.nowMs = 10_000; // the network is back, and with it their code
  void queue.call(cell);
  expect(workers[4].heard.map(({ op }) => op)).toEqual(['regions', 'cell']);
});

test('the end answers everybody', async () => {
  const { queue } = makeQueue();
  // Two of these run and the third waits, so the end must answer both kinds.
  const waiting = Promise.all([1, 2, 3].map(() => queue.call(cell)));
  queue.dispose();
  expect(await waiting).toEqual(Array(3).fill({ cancelled: true }));
});
