// What a pass of the field plan holds the page up for, and what the order of the downloads costs.

import type { JobTag } from '../client/core/net/job-tag.ts';
import { Scheduler } from '../client/core/net/scheduler.ts';
import { browserRuntime } from '../client/core/runtime.ts';
import { createPriority } from '../client/map/plan/download-order.ts';
import {
  COARSE_BYTES,
  dayIndex,
  FINE_BYTES,
  fakePlanMap,
  squareOfCells,
} from '../client/map/plan/fake-plan-map.ts';
import { createFieldPlan } from '../client/map/plan/field-plan.ts';
import type { Bench, Figure } from './lab/take.ts';

Object.assign(globalThis, { innerHeight: 900 });

const PASSES = 40;

/**
 * Over cells that are new each time, how long a pass holds the page up at the most, and how soon it has asked for
 * all of them. The first passes warm the code up.
 */
async function planOften(side: number, distM: number): Promise<Figure[]> {
  const cells = squareOfCells(side);
  const fine = dayIndex('dezorozer_30m', cells, FINE_BYTES);
  const coarse = dayIndex('coarse_120m', cells, COARSE_BYTES);
  const plannedMs: number[] = [];
  let longestMs = 0;
  let held = 0;
  for (let pass = 0; pass < PASSES; pass++) {
    const { ctx, env, S, ts, look } = fakePlanMap(browserRuntime, cells);
    env.loadIndex = async () => fine;
    env.pickField = (_, __, nearEnough) => (nearEnough ? fine : coarse);
    look(11.15, 46.95, distM);
    const startMs = performance.now();
    await new Promise<void>((planned) => {
      ctx.resortQueue = planned;
      void createFieldPlan(ctx).updateLOD();
    });
    held = ts.tiles.size;
    if (pass < PASSES / 2) continue;
    longestMs = Math.max(longestMs, S.lodSync.max);
    plannedMs.push(performance.now() - startMs);
  }
  const middleMs = plannedMs.sort((a, b) => a - b)[plannedMs.length >> 1]!;
  return [
    { name: `Longest planning of ${held} new cells`, value: `${longestMs.toFixed(1)} ms` },
    { name: 'Until all of them are planned', value: `${middleMs.toFixed(1)} ms` },
  ];
}

/** Just before the far view, and in it. */
export const benchFieldPlan: Bench = async (take) => {
  await take(() => planOften(25, 69_900));
  await take(() => planOften(45, 80_000));
};

const CALLS = 50_000;
const RUNS = 41;

/** Bytes are those of the numbers handed back: the rule itself is to make no objects. */
async function rateDownloads(): Promise<Figure[]> {
  const cells = squareOfCells(25);
  const { ctx, ts } = fakePlanMap(browserRuntime, cells);
  for (const cell of cells) ts.tile(cell);
  const map = ctx as unknown as Parameters<typeof createPriority>[0];
  Object.assign(map.controls, { addEventListener: () => {} });
  const sched = new Scheduler();
  let rule: (tag: JobTag) => unknown = () => null;
  sched.setPriority = (given) => {
    rule = given as typeof rule;
  };
  createPriority(map, sched);
  const { x, z } = ctx.controls.target;
  const tags = cells.flatMap((cell, at): JobTag[] => [
    { kind: 'nq', what: 'field', cell },
    { kind: 'vec', lon: 11, lat: 47 },
    {
      kind: at % 2 ? 'merc-h' : 'merc-img',
      merc: true,
      box: { min: [x + 50 * at, 0, z], max: [x + 50 * at + 1000, 900, z + 1000] },
    },
  ]);
  const runs = Array.from({ length: RUNS }, () => {
    const startMs = performance.now();
    const startBytes = process.memoryUsage().heapUsed;
    for (let call = 0; call < CALLS; call++) rule(tags[call % tags.length]);
    const bytes = process.memoryUsage().heapUsed - startBytes;
    return { ns: (1e6 * (performance.now() - startMs)) / CALLS, bytes: bytes / CALLS };
  });
  const median = (of: 'ns' | 'bytes') =>
    runs
      .map((run) => run[of])
      .sort((a, b) => a - b)
      [(RUNS - 1) / 2].toFixed(0);
  return [
    { name: 'Rating a download', value: `${median('ns')} ns` },
    { name: 'Memory that a rating takes', value: `${median('bytes')} bytes` },
  ];
}

export const benchJobPriority: Bench = (take) => take(rateDownloads);
