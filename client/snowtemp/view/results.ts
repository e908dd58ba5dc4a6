// Computed snow of the last lines, shared by every view of the page.
import type { PisteTempResult } from '../compute/job.ts';
import type { ForcingAnswer } from '../forcing/cache.ts';
import type { PistePlan } from '../line/plan.ts';
import { CONFIG, SCENARIO_VERSION } from '../model/config.ts';

const MOST = 24;

/** The same for the same ground under the same weather. */
export function resultKey(plan: PistePlan, { key, fetchedAt }: ForcingAnswer): string {
  return [
    plan.geomKey,
    plan.groundKey,
    CONFIG.version,
    SCENARIO_VERSION,
    `${key}@${fetchedAt}`,
  ].join('|');
}

export interface Results {
  get(key: string, scenario: string): PisteTempResult | undefined;
  keep(key: string, scenario: string, result: PisteTempResult): void;
}

export function createResults(): Results {
  const kept = new Map<string, PisteTempResult>();
  return {
    get: (key, scenario) => kept.get(`${key}|${scenario}`),
    keep(key, scenario, result) {
      kept.set(`${key}|${scenario}`, result);
      if (kept.size > MOST) kept.delete(kept.keys().next().value as string);
    },
  };
}
