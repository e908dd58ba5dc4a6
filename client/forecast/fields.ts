// The snow of single cells: one download a field, however many ask, and one cache for all.
import { isStale } from '../core/net/scheduler.ts';
import { isCorrected } from '../core/published.ts';
import type { NQPool, NqRequest } from '../core/raster/nq-pool.ts';
import type { NqDecodeResult } from '../core/raster/nq1.ts';
import { FINE, type FieldEntry, type ProductIndex } from './records.ts';
import type { ForecastState } from './state.ts';

export interface FieldReads {
  readonly nq: Pick<NQPool, 'load' | 'join' | 'isMissing'>;
}

interface FieldOptions {
  readonly label?: string;
  readonly silent?: boolean;
  readonly prefetch?: boolean;
  readonly alive?: () => boolean;
}

/** Nothing of the caller: a cached field must not keep a cell alive that is long gone. */
function fieldEntry(
  { frames, w, h, stats, standsIn, file }: NqDecodeResult,
  { product, corrected, standsIn: isOther }: ProductIndex,
  cell: string,
): FieldEntry {
  return {
    u16: frames[0] as Uint16Array,
    w,
    h,
    product,
    stats: stats ?? null,
    isCorrected: file ? isCorrected(file) : (corrected?.has(cell) ?? false),
    ...((standsIn || isOther) && { standsIn: true }),
  };
}

/**
 * Whether a read is tried once more: another caller gave it up in the very moment in which this one
 * joined it. What a jump to another place dropped stays dropped.
 */
function isWorthAnother(error: unknown, { prefetch, alive }: FieldOptions): boolean {
  return isStale(error) && error.reason !== 'jump' && !prefetch && alive?.() !== false;
}

export function createFields(S: Pick<ForecastState, 'dataRoot' | 'fields'>, { nq }: FieldReads) {
  /** The plan by which other days are read ahead: what an older one asked for is dropped. */
  const ahead = { gen: 0 };
  /** Listed fields that the server lacked when they were last asked for, by name. */
  const missing = new Set<string>();

  const rootOf = (index: ProductIndex, cell: string) =>
    index.cellRoot?.get(cell) ?? index.root ?? S.dataRoot;
  const folderOf = ({ product, date, run }: ProductIndex) => `${product}/${date}/${run}`;
  const fieldKey = (index: ProductIndex, cell: string) =>
    `${rootOf(index, cell)}|${folderOf(index)}/${cell}`;
  const urlOf = (index: ProductIndex, cell: string) =>
    `${rootOf(index, cell)}/${folderOf(index)}/cells/${cell}.nq.gz`;

  const isMissing = (index: ProductIndex, cell: string) =>
    missing.size > 0 && missing.has(fieldKey(index, cell));

  function mayRead(index: ProductIndex | null, cell: string): boolean {
    if (!index?.cellSet?.has(cell)) return false;
    return !isMissing(index, cell) || !nq.isMissing(urlOf(index, cell));
  }

  function requestOf(
    index: ProductIndex,
    cell: string,
    { label, silent = false, prefetch = false, alive }: FieldOptions,
  ): NqRequest {
    const { gen } = ahead;
    return {
      bytes: index.bytes[cell] ?? 0,
      label: label ?? (index.product === FINE ? '30 m snow' : '120 m snow'),
      silent,
      tag: {
        what: 'field',
        cell,
        day: index.date,
        prefetch,
        gen,
        keep: !prefetch && !alive,
      },
      alive: prefetch ? () => ahead.gen === gen : alive,
    };
  }

  function loadOnce(index: ProductIndex, cell: string, options: FieldOptions): Promise<FieldEntry> {
    const key = fieldKey(index, cell);
    const url = urlOf(index, cell);
    const request = requestOf(index, cell, options);
    // The cache answers from its own pending load, and the pool would not learn who else waits.
    if (S.fields.pending.has(key)) nq.join(url, request);
    return S.fields.load(key, async () => {
      try {
        const raster = await nq.load(url, request);
        missing.delete(key);
        return fieldEntry(raster, index, cell);
      } catch (error) {
        if ((error as { status?: number }).status === 404) missing.add(key);
        throw error;
      }
    });
  }

  return {
    prefetch: ahead,

    /** The field's name in the cache, and in a cell's wish. */
    fieldKey,

    fieldCached: (index: ProductIndex | null | undefined, cell: string): FieldEntry | undefined =>
      index ? S.fields.get(fieldKey(index, cell)) : undefined,

    /** Listed, and there as far as anybody knows: what was missing counts as that until it has come. */
    hasField: (index: ProductIndex | null | undefined, cell: string): boolean =>
      index?.cellSet?.has(cell) === true && !isMissing(index, cell),

    /**
     * The 30 m snow close by and the 120 m snow farther out, or whichever of them can be read for the cell. What the
     * server lacked is left out until it is worth another request.
     */
    pickField(
      fine: ProductIndex | null,
      coarse: ProductIndex | null,
      nearEnough: boolean,
      cell: string,
    ): ProductIndex | null {
      const [first, second] = nearEnough ? [fine, coarse] : [coarse, fine];
      if (mayRead(first, cell)) return first;
      return mayRead(second, cell) ? second : null;
    },

    /** Rejects when the read fails, or when nobody wants the field any more. */
    async loadField(
      index: ProductIndex,
      cell: string,
      options: FieldOptions = {},
    ): Promise<FieldEntry> {
      try {
        return await loadOnce(index, cell, options);
      } catch (error) {
        if (!isWorthAnother(error, options)) throw error;
        return loadOnce(index, cell, options);
      }
    },
  };
}
