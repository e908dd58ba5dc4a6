// Snow stations: diamonds on the map, their list, the card of each, and how right the forecast was.

import { onChange as onUnits } from '../core/language/units.ts';
import { isOpen } from '../core/panel-focus.ts';
import type { Stations } from '../map/ports/stations.ts';
import { renderAccuracy } from './accuracy/accuracy-widget.ts';
import { createDiamonds } from './diamonds.ts';
import { gradedStationRow } from './graded-row.ts';
import { createStationList } from './list/station-list.ts';
import { createStationOpener } from './open-station.ts';
import type { StationsHost } from './stations-host.ts';
import './accuracy-in-page.css';

/** After the map and the sheets. */
export function createStations(host: StationsHost): Stations {
  const { $, S } = host;
  const diamonds = createDiamonds(host);
  const opener = createStationOpener(host, diamonds);
  const list = createStationList(host, opener.chooseStation);
  onUnits(list.renderStationList);

  // Finer ground goes on coming while the map rests, and would bury the markers.
  let seenGround = 0;
  host.map.view.onFrame(() => {
    const revision = S.merc?.surfaceRevision ?? 0;
    if (revision === seenGround) return;
    seenGround = revision;
    diamonds.refreshStationHeights();
  });

  return {
    gradedStationRow,
    ...list,
    openStation: opener.openStation,
    pickStation: diamonds.pickStation,
    clearStationHighlight: diamonds.clearStationHighlight,
    refreshStationHeights: diamonds.refreshStationHeights,
    renderAccuracy: (element, file, options) =>
      renderAccuracy(element, file, {
        ...options,
        now: host.runtime.nowMs(),
        isCorrected: S.rows.some(({ fine }) => fine?.root),
      }),

    buildStations() {
      diamonds.build();
      list.renderStationList();
      opener.syncStationCard();
      host.env.updateLegend();
      host.map.invalidate();
    },

    setShowStations(on) {
      S.showStations = on;
      S.pointsSt?.setVisible(on);
      $('stShow').checked = on;
      if (!on && isOpen($('sheetStation'))) host.closeSheet('sheetStation');
      host.env.updateLegend();
      host.map.invalidate();
    },
  };
}
