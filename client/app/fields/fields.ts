// The snow of single cells: one download a field, however many ask, and one cache for all.

import { isStale } from '../../core/net/scheduler.ts';
import type { NQPool, NqRequest } from '../../core/raster/nq-pool.ts';
import type { NqDecodeResult } from '../../core/raster/nq1.ts';
import type { FieldEntry, ProductIndex } from '../../forecast/records.ts';
import type { AppState } from '../../map/app-state.ts';
import type { ShellContext } from '../shell-context.ts';

type FieldOptions = NonNullable<Parameters<ShellContext['loadField']>[2]>;

/** Nothing of the caller: a cached field must not keep a cell alive that is long gone. */
function fieldEntry(
  { frames, w, h, stats }: NqDecodeResult,
  { product, corrected }: ProductIndex,
  cell: string,
): FieldEntry {
  return {
    u16: frames[0] as Uint16Array,
    w,
    h,
    product,
    stats: stats ?? null,
    isCorrected: corrected?.has(cell) ?? false,
    dead: false,
    dispose() {
      this.dead = true;
    },
  };
}

/**
 * Whether a read is tried once more: another caller gave it up in the very moment in which this one
 * joined it. What a jump to another place dropped stays dropped.
 */
function isWorthAnother(error: unknown, { prefetch, alive }: FieldOptions): boolean {
  return isStale(error) && error.reason !== 'jump' && !prefetch && alive?.() !== false;
}

/**
 * Whether a cell draws a field. A far view holds thousands, and the cache asks for each of them whenever
 * one more comes, so the cells are looked through once a change.
 */
function fieldsInUse(S: Pick<AppState, 'ts'>): (field: FieldEntry) => boolean {
  let store: AppState['ts'] = null;
  let rev = -1;
  const held = new Set<FieldEntry | null>();
  return (field) => {
    if (S.ts !== store || S.ts?.fieldsRev !== rev) {
      store = S.ts;
      rev = S.ts?.fieldsRev ?? -1;
      held.clear();
      for (const { fieldA, fieldB } of S.ts?.tiles.values() ?? []) held.add(fieldA).add(fieldB);
    }
    return held.has(field);
  };
}

export interface Fields extends Pick<ShellContext, 'loadField'> {
  /** The field's name in the cache, and in a cell's wish. */
  fieldKey(index: ProductIndex, cell: string): string;
  fieldCached(index: ProductIndex | null | undefined, cell: string): FieldEntry | undefined;
}

export function createFields(
  { S, env }: Pick<ShellContext, 'S' | 'env'>,
  { nq }: { readonly nq: Pick<NQPool, 'load' | 'join'> },
): Fields {
  S.fields.inUse = fieldsInUse(S);

  const rootOf = (index: ProductIndex, cell: string) =>
    index.cellRoot?.get(cell) ?? index.root ?? S.dataRoot;
  const folderOf = ({ product, date, run }: ProductIndex) => `${product}/${date}/${run}`;
  const fieldKey = (index: ProductIndex, cell: string) =>
    `${rootOf(index, cell)}|${folderOf(index)}/${cell}`;

  function requestOf(
    index: ProductIndex,
    cell: string,
    { label, silent = false, prefetch = false, alive }: FieldOptions,
  ): NqRequest {
    const { gen } = env.prefetch;
    return {
      bytes: index.bytes[cell] ?? 0,
      label: label ?? (index.product === 'dezorozer_30m' ? '30 m snow' : '120 m snow'),
      silent,
      tag: {
        what: 'field',
        cell,
        day: index.date,
        prefetch,
        gen,
        keep: !prefetch && !alive,
      },
      alive: prefetch ? () => env.prefetch.gen === gen : alive,
    };
  }

  function loadOnce(index: ProductIndex, cell: string, options: FieldOptions): Promise<FieldEntry> {
    const key = fieldKey(index, cell);
    const url = `${rootOf(index, cell)}/${folderOf(index)}/cells/${cell}.nq.gz`;
    const request = requestOf(index, cell, options);
    // The cache answers from its own pending load, and the pool would not learn who else waits.
    if (S.fields.pending.has(key)) nq.join(url, request);
    return S.fields.load(key, async () => fieldEntry(await nq.load(url, request), index, cell));
  }

  return {
    fieldKey,

    fieldCached: (index, cell) => (index ? S.fields.get(fieldKey(index, cell)) : undefined),

    async loadField(index, cell, options = {}) {
      try {
        return await loadOnce(index, cell, options);
      } catch (error) {
        if (!isWorthAnother(error, options)) throw error;
        return loadOnce(index, cell, options);
      }
    },
  };
}
