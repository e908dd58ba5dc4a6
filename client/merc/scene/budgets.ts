// Budgets change while the scene lives: for weak or hot devices, and for a still picture at full detail.
import type { MercCaps, MercShotOptions } from '../budgets.ts';
import { dropOldSnow } from './kept-fields.ts';
import type { SceneState } from './state.ts';

/** What is not given stays as it is. */
function setCacheSizes(s: SceneState, { h, p, f }: Partial<MercCaps>): void {
  s.heightsCache.max = h ?? s.heightsCache.max;
  s.pictures.cache.max = p ?? s.pictures.cache.max;
  for (const cache of [s.fields.textures, s.fields.landcover, s.avalanche.regions])
    cache.max = f ?? cache.max;
}

export function trimCaches(s: SceneState): void {
  dropOldSnow(s);
  for (const cache of cachesOf(s)) cache.trim();
}

export const cachesOf = (s: SceneState) => [
  s.heightsCache,
  s.pictures.cache,
  s.fields.textures,
  s.fields.landcover,
  s.avalanche.regions,
  s.avalanche.seeds,
  s.avalanche.idle.nodes,
  s.avalanche.idle.z13,
  s.avalanche.idle.raw,
];

export function setBudgets(s: SceneState, caps: Partial<MercCaps>): void {
  s.baseCaps = { ...s.baseCaps, ...caps };
  if (caps.maxNodes !== undefined) s.maxNodes = caps.maxNodes;
  if (caps.hBudget !== undefined) s.hBudget = caps.hBudget;
  setCacheSizes(s, caps);
  trimCaches(s);
  // Else a still camera would keep the nodes that it has.
  s.selection = null;
  s.changed();
}

/** Null goes back to the budgets that were set last. */
export function setShotMode(s: SceneState, options: MercShotOptions | null): void {
  s.shot = options;
  s.maxNodes = options?.maxNodes ?? s.baseCaps.maxNodes;
  s.hBudget = options?.hBudget ?? s.baseCaps.hBudget;
  setCacheSizes(s, {
    h: options?.heightsCap ?? s.baseCaps.h,
    p: options?.picturesCap ?? s.baseCaps.p,
    f: options?.fieldsCap ?? s.baseCaps.f,
  });
  s.selection = null;
  s.heightPlan.wanted = null;
  if (!options) trimCaches(s);
  s.changed();
}
