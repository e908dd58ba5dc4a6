// Budgets change while the scene lives: for weak or hot devices, and for a still picture at full detail.
import type { MercCaps, MercShotOptions } from '../budgets.ts';
import type { SceneState } from './state.ts';

export function setBudgets(s: SceneState, caps: Partial<MercCaps>): void {
  s.baseCaps = { ...s.baseCaps, ...caps };
  if (caps.maxNodes !== undefined) s.maxNodes = caps.maxNodes;
  if (caps.hBudget !== undefined) s.hBudget = caps.hBudget;
  if (caps.h !== undefined) s.heightsCache.max = caps.h;
  s.heightsCache.trim();
  // Else a still camera would keep the nodes that it has.
  s.selection = null;
  s.changed();
}

/** Null goes back to the budgets that were set last. */
export function setShotMode(s: SceneState, options: MercShotOptions | null): void {
  s.shot = options;
  s.maxNodes = options?.maxNodes ?? s.baseCaps.maxNodes;
  s.hBudget = options?.hBudget ?? s.baseCaps.hBudget;
  s.heightsCache.max = options?.heightsCap ?? s.baseCaps.h;
  s.selection = null;
  if (!options) s.heightsCache.trim();
  s.changed();
}
