// Reads the days beside the shown one while nothing else is wanted, so that a step to them shows its snow at once.

import { isChange } from '../../core/map-layers.ts';
import type { Net } from '../../core/net/net.ts';
import { type DayRow, FINE, type ProductEntry, type ProductIndex } from '../../forecast/records.ts';
import type { ShellContext } from '../shell-context.ts';

const PREFETCH = 'next day';
const DAY_BYTES = 3_000_000;
/** A little snow tells that the day is there, and lets it open where there is no signal. */
const SLOW_DAY_BYTES = 300_000;
const READS_AT_ONCE = 6;

export type Prefetch = Pick<ShellContext, 'schedulePrefetch'>;

export interface PrefetchParts {
  readonly net: Pick<Net, 'userFiles'>;
}

interface ShownCell {
  readonly cell: string;
  /** Drawn from 30 m snow. */
  readonly isFine: boolean;
}

type DayPair = readonly [fine: ProductIndex | null, coarse: ProductIndex | null];

export function createPrefetch(
  ctx: Pick<ShellContext, 'S' | 'QUALITY' | 'env' | 'map' | 'whenSharp'>,
  { net }: PrefetchParts,
): Prefetch {
  const { S, QUALITY, env } = ctx;
  const { prefetch } = env;

  const prefetchIdle = () => net.userFiles === 0;

  async function schedulePrefetch(): Promise<void> {
    const gen = ++prefetch.gen;
    // On a slow link the map may still be on its way.
    do await ctx.whenSharp();
    while (gen === prefetch.gen && !prefetchIdle());
    if (gen !== prefetch.gen) return;
    // For a later change to "Zuvere".
    if (!QUALITY.slowNet) void readIndexes(env.prevRowOf());
    await readDays(gen);
  }

  /** From the look point outward. */
  function shownCells(): ShownCell[] {
    const { x, z } = ctx.map.target();
    return [...(S.ts?.tiles.values() ?? [])]
      .map(({ cell, fieldA, rect: [x0, z0, width, depth] }) => {
        const distM = Math.hypot(x0 + width / 2 - x, z0 + depth / 2 - z);
        return { cell, distM, isFine: fieldA?.product === FINE };
      })
      .sort((a, b) => a.distM - b.distM);
  }

  async function readDays(gen: number): Promise<void> {
    const cells = shownCells();
    const shown = S.dateIdx;
    const next = S.rows.findIndex(({ any }, index) => any && index > shown);
    const previous = S.rows.findLastIndex(({ any }, index) => any && index < shown);
    for (const index of QUALITY.slowNet ? [next] : [next, previous]) {
      if (index >= 0 && gen === prefetch.gen) await readDay(index, cells, gen);
    }
  }

  async function readDay(index: number, cells: readonly ShownCell[], gen: number): Promise<void> {
    const base = isChange(S.layer) ? env.prevRowOf(index) : null;
    const days = await Promise.all([readIndexes(S.rows[index]), readIndexes(base)]);
    let leftBytes = QUALITY.slowNet ? SLOW_DAY_BYTES : DAY_BYTES;
    let reads: Promise<unknown>[] = [];

    function read(field: ProductIndex, cell: string): void {
      const bytes = field.bytes[cell] ?? 0;
      if (bytes > leftBytes || env.fieldCached(field, cell)) return;
      leftBytes -= bytes;
      const options = { label: PREFETCH, silent: true, prefetch: true };
      reads.push(env.loadField(field, cell, options).catch(() => {}));
    }

    for (const { cell, isFine } of cells) {
      if (gen !== prefetch.gen || !prefetchIdle()) return;
      for (const [fine, coarse] of days) {
        const field = env.pickField(fine, coarse, isFine, cell);
        if (field) read(field, cell);
      }
      if (reads.length < READS_AT_ONCE) continue;
      await Promise.all(reads);
      reads = [];
    }
    await Promise.all(reads);
  }

  async function readIndexes(row: DayRow | null): Promise<DayPair> {
    const read = (entry: ProductEntry | undefined) =>
      env.loadIndex(entry, { label: PREFETCH, silent: true }).catch(() => null);
    return Promise.all([read(row?.fine), read(row?.coarse)]);
  }

  return { schedulePrefetch: () => void schedulePrefetch() };
}
