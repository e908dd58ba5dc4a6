// What a pass of the field plan holds the page up for, and what the order of the downloads costs.

import type { JobTag } from '../client/core/net/job-tag.ts';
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

Object.assign(globalThis, { innerHeight: 900 });

const PASSES = 40;

/** Longest of many passes over cells that are new each time; the first ones warm the code up. */
async function longestPassMs(side: number, distM: number): Promise<{ cells: number; ms: number }> {
  const cells = squareOfCells(side);
  const fine = dayIndex('dezorozer_30m', cells, FINE_BYTES);
  const coarse = dayIndex('coarse_120m', cells, COARSE_BYTES);
  let most = 0;
  let held = 0;
  for (let pass = 0; pass < PASSES; pass++) {
    const { ctx, env, S, ts, look } = fakePlanMap(browserRuntime, cells);
    env.loadIndex = async () => fine;
    env.pickField = (_, __, near) => (near ? fine : coarse);
    look(11.15, 46.95, distM);
    void createFieldPlan(ctx).updateLOD();
    await new Promise((done) => setTimeout(done));
    if (pass >= PASSES / 2) most = Math.max(most, S.lodSync.max);
    held = ts.tiles.size;
  }
  return { cells: held, ms: most };
}

export async function benchFieldPlan(): Promise<{ name: string; value: string }[]> {
  const views = [await longestPassMs(25, 50_000), await longestPassMs(71, 80_000)];
  return views.map(({ cells, ms }) => ({
    name: `Longest planning of ${cells} new cells`,
    value: `${ms.toFixed(1)} ms`,
  }));
}

const CALLS = 1_000_000;

export async function benchJobPriority(): Promise<{ name: string; value: string }[]> {
  const cells = squareOfCells(25);
  const { ctx, ts } = fakePlanMap(browserRuntime, cells);
  for (const cell of cells) ts.tile(cell);
  const map = { ...ctx, shotLoop: {} } as unknown as Parameters<typeof createPriority>[0];
  Object.assign(map.controls, { addEventListener: () => {} });
  type Rule = (tag: JobTag) => unknown;
  let rule: Rule = () => null;
  const queue = { setPriority: (given: Rule) => (rule = given), resort: () => {} };
  createPriority(map, queue as unknown as Parameters<typeof createPriority>[1]);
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
  const run = () => {
    const startMs = performance.now();
    const startBytes = process.memoryUsage().heapUsed;
    for (let call = 0; call < CALLS; call++) rule(tags[call % tags.length]);
    return {
      ns: ((performance.now() - startMs) * 1e6) / CALLS,
      bytes: (process.memoryUsage().heapUsed - startBytes) / CALLS,
    };
  };
  run();
  const { ns, bytes } = run();
  return [{ name: 'Rating a download', value: `${ns.toFixed(0)} ns, ${bytes.toFixed(2)} bytes` }];
}
