// What the page does when another forecast is in force.
import { t } from '../../core/language/i18n.ts';
import type { ForecastPage } from '../../forecast/in-force.ts';
import type { ShellContext } from '../shell-context.ts';
import type { DateList } from './date-list.ts';
import { lastDayOnDevice } from './days-on-device.ts';

export interface NewForecastParts
  extends Pick<ForecastPage, 'updateFreshness'>,
    Pick<DateList, 'invalidateDateList'> {
  loadAccuracy(): Promise<void>;
  /** Into the page's address, with the layers. */
  writeHour(): void;
}

/** Not the one that a weather chart shows for a moment. */
export function chosenDay({ S, neighbours }: Pick<ShellContext, 'S' | 'neighbours'>): number {
  const { wxPreview } = neighbours;
  return wxPreview.active ? (wxPreview.committed ?? S.dateIdx) : S.dateIdx;
}

export function createForecastPage(ctx: ShellContext, parts: NewForecastParts): ForecastPage {
  const { $, S, neighbours } = ctx;

  function renewPictures(): void {
    for (const image of S.ov ? [S.ov.image, ...S.ov.images2] : []) {
      image.setDataRoot(S.dataRoot ?? '');
    }
  }

  return {
    updateFreshness: parts.updateFreshness,
    chosenDay: () => chosenDay(ctx),
    lastDayOnDevice: () => lastDayOnDevice(S.rows, neighbours.phone.copies(), S.fields.map.keys()),

    // Half and hour end with the day that they were set for: a new morning has its own danger.
    todayEnded() {
      ctx.q.delete('avyperiod');
      ctx.map.castShadows.setTime(null);
      parts.writeHour();
    },

    manifestChanged() {
      S.stationsByDate = new Map();
      renewPictures();
      $('ribbon').hidden = !S.fixture;
      $('ribbon').textContent = t('FIXTURE: the archival 2025-26 render re-dated, not a forecast');
      ctx.map.loadSky();
    },

    rowsChanged(index) {
      parts.invalidateDateList();
      parts.updateFreshness();
      neighbours.wxPreview.rebase(index);
      void ctx.setDate(index, { fromUser: false });
    },

    renewed() {
      ctx.syncLabelRoom();
      void parts.loadAccuracy();
    },

    async snowForgotten() {
      neighbours.spot.forgetAnswers();
      if (S.ov?.image.standsIn) {
        renewPictures();
        void ctx.ovDay();
      }
      const row = S.rows[S.dateIdx];
      await ctx.map.updateLOD();
      if (row && S.rows[S.dateIdx] === row) ctx.news.dayDrawn.tell(row);
    },
  };
}
