// The published snow that the map draws: days, their indexes, and the fields of cells.

import type { fetchJSON } from '../../core/net/fetches.ts';
import type { NQPool } from '../../core/raster/nq-pool.ts';
import { pairRow } from '../../forecast/calendar.ts';
import type { MapDays } from '../../map/env.ts';
import type { FieldCommands, ShellContext } from '../shell-context.ts';
import { createApplyField } from './apply-field.ts';
import { createFields } from './fields.ts';
import { createIndexes } from './indexes.ts';
import { pickField } from './pick-field.ts';

export interface FieldReads {
  readonly fetchJSON: typeof fetchJSON;
  readonly nq: Pick<NQPool, 'load' | 'join'>;
}

type ForecastFields = FieldCommands & Omit<MapDays, 'ovEnabled' | 'ovLoad'>;

/**
 * One set of fields serves fieldCached, loadField and applyField, so they agree on the keys and
 * share the cache and its pending downloads.
 */
export function createForecastFields(ctx: ShellContext, reads: FieldReads): ForecastFields {
  const { S } = ctx;
  const fields = createFields(ctx, reads);

  function relayer(): void {
    ctx.neighbours.ranking.resetDumps();
    void ctx.map.updateLOD();
  }

  return {
    row: () => S.rows[S.dateIdx] ?? null,
    // An index before the first row reads as undefined, and without a pair the result is null.
    prevRowOf: (index, days = 1) => pairRow(S.rows[index - days], S.rows[index]) ?? null,
    ...createIndexes(ctx, reads),
    pickField,
    fieldCached: fields.fieldCached,
    loadField: fields.loadField,
    ...createApplyField(ctx, fields),
    relayer,

    refields() {
      // What is on its way may belong to the old window.
      for (const cell of S.ts?.tiles.values() ?? []) cell.fieldRequest = undefined;
      S.ts?.clearFields();
      relayer();
    },
  };
}
