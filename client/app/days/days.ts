// Days of the forecast calendar: choosing one, telling about it, and reading the next.
import { commitUrl, stateUrl } from '../../core/address/urlstate.ts';
import type { fetchJSON } from '../../core/net/fetches.ts';
import type { Net } from '../../core/net/net.ts';
import { type CorrectedTree, createCorrectedTree } from '../../forecast/corrected-tree.ts';
import type { MapEnv } from '../../map/env.ts';
import type { DayCommands, ShellContext } from '../shell-context.ts';
import { createDayChange, type DayChangeParts } from './change-day.ts';
import { createDateList, type DateList } from './date-list.ts';
import { createDatePill, type DatePill } from './date-pill.ts';
import { createDayNotice } from './day-notice.ts';
import { createPrefetch, type Prefetch, type PrefetchParts } from './prefetch.ts';
import { createStationFiles } from './station-files.ts';
import { createStationTree, type StationTree } from './station-tree.ts';

type Days = DayCommands &
  Pick<MapEnv, 'updateDayNotice'> &
  Pick<DateList, 'invalidateDateList'> &
  DatePill &
  Pick<StationTree, 'toggleIngest' | 'paintIngest'> &
  Prefetch & { readonly tree: CorrectedTree };

/**
 * The list comes before the station tree, which is handed its invalidateDateList. Notice, list and
 * station tree are each made once and given both to the caller and to createDayChange, so a change
 * of day works on the same buttons and the same notice as the rest of the shell.
 */
export function createDays(
  ctx: ShellContext,
  reads: PrefetchParts & { readonly fetchJSON: typeof fetchJSON; readonly net: Net },
): Days {
  const notice = createDayNotice(ctx);
  const list = createDateList(ctx);
  // With 'no-cache' a browser checks a stored copy with the server before using it.
  const tree = createCorrectedTree(ctx, (url) =>
    reads.fetchJSON(url, '', { cache: 'no-cache', silent: true }),
  );
  const stationTree = createStationTree(ctx, tree, list.invalidateDateList);

  // Changes the date in the present address and leaves its other parameters, but for 'avyday' when
  // a person chose the day, and for what the layer sets.
  const writeDate: DayChangeParts['writeDate'] = (iso, { fromUser }) => {
    const address = stateUrl();
    address.searchParams.set('date', iso);
    // A link's bulletin ends with the day that somebody chooses.
    if (fromUser) address.searchParams.delete('avyday');
    // Done before the commit, so that day and layer reach the address in one step.
    ctx.setLayerParams(address);
    commitUrl(address);
  };

  return {
    ...notice,
    ...list,
    ...stationTree,
    tree,
    ...createDatePill(ctx),
    ...createStationFiles(ctx, reads),
    ...createPrefetch(ctx, reads),
    ...createDayChange(ctx, { ...notice, ...list, ...stationTree, writeDate }),
  };
}
