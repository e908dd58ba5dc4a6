// The shell's snow over made-up files, for tests: nothing is answered until the test says so.
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { Net } from '../../core/net/net.ts';
import { Scheduler } from '../../core/net/scheduler.ts';
import { type DecodeWorker, NQPool } from '../../core/raster/nq-pool.ts';
import type { FromNqWorker, NqAnswer, NqJob, ToNqWorker } from '../../core/raster/nq-protocol.ts';
import { createForecast } from '../../forecast/forecast.ts';
import type { DayRow, ProductEntry, ProductIndex } from '../../forecast/records.ts';
import { createApplyField } from '../../map/plan/apply-field.ts';
import { dayIndex, fakePlanMap } from '../../map/plan/fake-plan-map.ts';
import { fakeNeighbours } from '../fake-neighbours.ts';
import type { ShellContext } from '../shell-context.ts';
import { shellNews } from '../shell-news.ts';

interface Question {
  readonly url: string;
  answer(content: unknown): void;
}

/**
 * For '2027-01-18' the run is '2027011800' and the path 'dezorozer_30m/2027-01-18'.
 */
export const entryOf = (date: string, product = 'dezorozer_30m'): ProductEntry => ({
  run: `${date.replaceAll('-', '')}00`,
  lead_h: 0,
  path: `${product}/${date}`,
});

/**
 * A published day that is its own today. What a test passes comes last and wins, even an explicit
 * undefined, which takes the fine entry away.
 */
export const dayRow = (date: string, more: Partial<DayRow> = {}): DayRow => ({
  date,
  entry: undefined,
  fine: entryOf(date),
  coarse: undefined,
  stations: undefined,
  overview: undefined,
  any: true,
  rel: 0,
  today: date,
  ...more,
});

/** Two cells, and the snow that two days publish for them. */
export const CELL = 'E0111_N0469';
export const EAST = 'E0112_N0469';
/**
 * The date and run follow the spread, so they replace any that dayIndex sets.
 */
export const [MONDAY, TUESDAY] = ['2027-01-18', '2027-01-19'].map(
  (date): ProductIndex => ({
    ...dayIndex('dezorozer_30m', [CELL, EAST], 100),
    date,
    run: `${date.replaceAll('-', '')}00`,
  }),
);

/**
 * Puts the real forecast, decode pool and scheduler over a fake clock and fake files. JSON reads
 * and the worker's reads both end in ask, so a test sees them in one list and settles them through
 * answer.
 */
export function fakeForecast(cells: string[], options?: Parameters<typeof fakePlanMap>[2]) {
  const runtime = fakeRuntime();
  const { ctx: planned, S, ts, env } = fakePlanMap(runtime, cells, options);
  const asked: string[] = [];
  const waiting = new Set<Question>();

  // Equal addresses are not merged: asking twice leaves two entries in asked and two questions
  // waiting.
  function ask<T>(url: string): Promise<T> {
    asked.push(url);
    return new Promise((resolve, reject) => {
      const question: Question = {
        url,
        answer(content) {
          waiting.delete(question);
          // A test plays a failed read by answering with an Error.
          if (content instanceof Error) reject(content);
          else resolve(content as T);
        },
      };
      waiting.add(question);
    });
  }

  const net = new Net(runtime.ticksMs);
  const sched = new Scheduler({
    lanes: { heights: 8 },
    now: runtime.ticksMs,
    after: runtime.after,
  });

  /** Decodes a depth of so many half-float steps as a field of one pixel. */
  function spawn(): DecodeWorker {
    async function read({ id, url }: NqJob): Promise<void> {
      // Looks up onmessage when the answer is sent, as it is still null when the worker is made.
      const reply = (answer: NqAnswer) =>
        worker.onmessage?.({ data: [answer] } as unknown as MessageEvent<FromNqWorker>);
      try {
        // Without the base, asked holds short paths such as 'data/…'.
        const depth = await ask<number>(url.replace('https://map.example/', ''));
        const frames = [Uint16Array.of(depth)];
        const facts = { bits: 16, scale: 1, offset: 0, decodeMs: 0, bytes: 2, stats: null };
        reply({ id, result: { w: 1, h: 1, frames, ...facts } });
      } catch (error) {
        // A failed read is answered as well, under the same id, so that the pool can settle the
        // job.
        reply({ id, error: (error as Error).message, aborted: false });
      }
    }
    const worker: DecodeWorker = {
      postMessage(message: ToNqWorker) {
        // Messages without an address get no answer.
        if ('url' in message) void read(message);
      },
      terminate() {},
      onmessage: null,
      onerror: null,
      onmessageerror: null,
    };
    return worker;
  }
  const nq = new NQPool({
    spawn,
    sched,
    net,
    ticksMs: runtime.ticksMs,
    base: () => 'https://map.example/',
  });

  const map = { updateLOD: async () => {} };
  const made = { S, env, runtime, map, neighbours: fakeNeighbours(), news: shellNews() };
  // Only these members exist; the cast hides that from the compiler, and a test that needs more
  // has to add it.
  const ctx = made as unknown as ShellContext;
  // The forecast's members are put on env before createApplyField is given it.
  Object.assign(env, createForecast(S, { fetchJSON: ask, nq }));
  env.applyField = createApplyField(env);
  Object.assign(ctx, { QUALITY: env.QUALITY });
  S.dataRoot = 'data';

  return {
    ctx,
    /** The map under the shell. */
    planned,
    S,
    ts,
    env,
    net,
    sched,
    runtime,
    asked,
    /** Answers all that waits for an address with this in it, and lets the answers land. */
    async answer(part: string, content: unknown): Promise<void> {
      // Goes through a copy, since each answer takes its question out of the set. Reads that start
      // because of these answers wait for another call.
      for (const question of [...waiting])
        if (question.url.includes(part)) question.answer(content);
      await runtime.advance(0);
    },
  };
}
