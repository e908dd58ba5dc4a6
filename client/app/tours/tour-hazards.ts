// Where the tour editor reads of a tour's dangers: for the day and the half of it that the map shows too.
import { isoDay } from '../../bulletins/issue/validity.ts';
import { fetchBytes } from '../../core/net/fetches.ts';
import { getJSON } from '../../core/net/netcache.ts';
import { createHazardSource, type HazardSource } from '../../editor/hazards/hazard-source.ts';
import type { ShellContext } from '../shell-context.ts';

const TILE_MS = 10_000;

export function tourHazards({
  env,
  q,
  roots,
  runtime,
}: Pick<ShellContext, 'env' | 'q' | 'roots' | 'runtime'>): HazardSource {
  const pinned = isoDay(q.get('avyday'));
  const period = q.get('avyperiod');
  return createHazardSource({
    avalanche: roots.AVALANCHE,
    coverage: roots.COVERAGE,
    nowMs: runtime.nowMs,
    readJson: getJSON,
    readBytes: (url) => fetchBytes(url, '', { silent: true, signal: AbortSignal.timeout(TILE_MS) }),
    day: () => pinned ?? env.row()?.date ?? null,
    isPinned: pinned !== null,
    period: period === 'morning' || period === 'afternoon' ? period : null,
  });
}
