// Makes a day the shown one, and keeps all that depends on the day in step with it.
import { afterQuiet } from '../../core/after-quiet.ts';
import { rowTitle } from '../../forecast/calendar.ts';
import type { ShellContext } from '../shell-context.ts';
import type { DateList } from './date-list.ts';
import type { DayNotice } from './day-notice.ts';
import { chosenDay } from './new-forecast.ts';
import type { StationTree } from './station-tree.ts';

/** A key that is held down steps through many days. */
const REST_MS = 100;

export interface DayChangeParts
  extends Pick<DateList, 'selectDateInList'>,
    Pick<StationTree, 'paintIngest'>,
    DayNotice {
  /** Writes the day into the page's address. */
  writeDate(iso: string, how: { readonly fromUser: boolean }): void;
}

export function createDayChange(
  ctx: ShellContext,
  parts: DayChangeParts,
): Pick<ShellContext, 'setDate'> {
  const { $, S, news, neighbours } = ctx;
  const { day, dayDrawn } = news;

  // Who has left a mast's card open over night finds it again.
  day.on('stationCard', ({ fromUser, preview, keepStation }) => {
    if (!fromUser || preview || keepStation) return;
    S.selectedStation = null;
    ctx.closeSheet('sheetStation');
  });
  // Yesterday's snow never shows under today's name, nor does its model.
  day.on('cells', () => {
    S.ts?.clearFields();
    S.ix = null;
  });
  day.on('depthScale', () => ctx.setDepthScaleNow());
  day.on('ranking', () => neighbours.ranking.resetDumps());
  day.on('overview', () => void ctx.ovDay());
  day.on('tourEditor', ({ preview }) => {
    // Snow that landed while a weather chart showed another day was read along the tour for that one.
    const isBack = chosenDay(ctx) === S.dateIdx;
    if (!preview || isBack) neighbours.tourEd.refreshSnow();
  });
  day.on('tourView', ({ preview }) => {
    if (!preview) neighbours.tourView.renderTourView();
  });
  day.on('address', ({ row, preview, fromUser }) => {
    if (!preview) parts.writeDate(row.date, { fromUser });
  });
  day.on('datePill', () => ctx.renderDatePill());
  day.on('dateList', ({ preview }) => {
    if (!preview) parts.selectDateInList();
  });
  day.on('legend', () => {
    // Lines and cards tell no snow of the day before either.
    ctx.env.redrapeOverlays();
    ctx.env.renderAbout();
  });
  day.on('stationTree', () => parts.paintIngest());
  day.on('dayNotice', ({ row }) => {
    if (row.any) parts.hideDayNotice();
    else parts.updateDayNotice(row);
  });
  day.on('dayArrows', () => {
    $('prevDay').disabled = S.dateIdx === 0;
    $('nextDay').disabled = S.dateIdx === S.rows.length - 1;
  });

  dayDrawn.on('spot', () => neighbours.spot.refreshReadout());
  dayDrawn.on('tourEditor', () => neighbours.tourEd.refreshSnow());
  dayDrawn.on('tourView', () => neighbours.tourView.renderTourView());

  /** Who changes the day by keys may not have the focus on anything that names it. */
  const sayDay = afterQuiet(ctx.runtime, REST_MS, () => {
    const row = ctx.env.row();
    if (row) $('dayStatus').textContent = rowTitle(row);
  });

  return {
    async setDate(index, { fromUser = true, keepStation = false, preview = false } = {}) {
      const row = S.rows[index];
      if (!row) return;
      // Leaving a weather chart must not bring the day before back.
      if (fromUser && !preview) {
        neighbours.wxPreview.commit(index);
        sayDay();
      }
      ctx.env.showRow(index);
      day.tell({ row, fromUser, preview, keepStation });
      if (preview) {
        await ctx.map.updateLOD();
        return;
      }
      // The first picture does not wait for stations.
      if (!S.firstPass) ctx.reloadStations(index);
      await ctx.map.updateLOD(S.firstPass);
      if (S.rows[S.dateIdx] === row) dayDrawn.tell(row);
      ctx.schedulePrefetch();
    },
  };
}
