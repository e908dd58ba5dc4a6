// Opens a mast: its card, its season, and a flight to it.

import { BASE, compactHref, stateUrl } from '../core/address/urlstate.ts';
import { copyText } from '../core/clipboard.ts';
import { t } from '../core/language/i18n.ts';
import { onChange as onUnits } from '../core/language/units.ts';
import { isOpen } from '../core/panel-focus.ts';
import { cellOf } from '../geo/frame.ts';
import type { StationMark, StationRecord, Stations } from '../map/ports/stations.ts';
import { createStationCard, type Season } from './card/station-card.ts';
import type { Diamonds } from './diamonds.ts';
import { wordColour } from './error-colours.ts';
import { gradedRun } from './list/list-view.ts';
import { stationLabel } from './names.ts';
import { createSeasonReads, fileRows, seasonNote, seasonOf } from './season.ts';
import type { StationsHost } from './stations-host.ts';

/** Metres from the camera to the mast. */
const FLY_DIST_M = 8000;
/**
 * The two ends for a flight that keeps the present viewing distance.
 */
const NEAREST_M = 3000;
const FARTHEST_M = 12_000;
/**
 * How long the share button tells the outcome before it gets its usual word back.
 */
const SHARE_TOLD_MS = 1800;

export interface StationOpener extends Pick<Stations, 'openStation'> {
  /**
   * For callers that have a record but no marker index. It flies to the fixed distance, not to one
   * taken from the present view.
   */
  chooseStation(s: StationRecord): void;
  /** The open card follows its mast onto rebuilt markers. */
  syncStationCard(): void;
}

/**
 * Ties together the selected mast in S, its record in `stationCard`, the card and the ring on the
 * map. The record is kept apart because the mast may be missing from the markers of another day.
 */
export function createStationOpener(host: StationsHost, diamonds: Diamonds): StationOpener {
  const { S, $, runtime } = host;
  let stationCard: StationRecord | null = null;
  // The callback names stationUI, which is declared further down, so it must not run before this
  // function has got past that declaration.
  const reads = createSeasonReads(
    host.loadStations,
    () => stationUI.setSeries(seasonNow()),
    runtime,
  );
  /** Another one with each new forecast, which may have corrected past days. */
  let source = S.stationsByDate;
  const shownRow = () => S.rows[S.dateIdx];
  // The day whose measurements are shown, which may be earlier or later than the day on the map.
  const gradedDate = () => (S.stationsDay ?? shownRow())?.date ?? '';
  const mapDate = () => shownRow()?.date ?? null;
  // The present distance within limits: 500 m becomes 3000, 50 km becomes 12 km, and 5 km stays.
  const near = () => Math.min(FARTHEST_M, Math.max(NEAREST_M, host.map.viewDistance()));

  const stationUI = createStationCard(
    {
      sheet: $('sheetStation'),
      errColor: (error) => wordColour(error, S.errScale),
      onPick: showStationDay,
      onView(days) {
        const dates = new Set(days.map(({ date }) => date));
        // Rows are asked for from the last to the first. Days that have no row in S drop out.
        reads.want(S.rows.filter(({ date }) => dates.has(date)).toReversed());
      },
      onFly() {
        // There the card lies over most of the map.
        if (host.mqPhone.matches) host.closeSheet('sheetStation');
        if (stationCard) flyToStation(stationCard, near());
      },
      onShare(button) {
        if (stationCard) void shareStation(stationCard, button);
      },
    },
    runtime,
  );

  function flyToStation({ lon, lat, z }: StationRecord, dist = FLY_DIST_M): void {
    // The height is left out unless it is a number. A height of 0 is passed on.
    host.map.flyTo(lon, lat, { dist, ...(typeof z === 'number' && { y: z }) });
  }

  function showStationDay(date: string): void {
    const index = S.rows.findIndex((row) => row.date === date);
    // An unknown date gives index -1 and so no row. Nothing happens either for a row without `any`
    // or for the day already shown.
    if (!S.rows[index]?.any || index === S.dateIdx) return;
    // The card changes at once, before the new day has loaded.
    stationUI.setShown({ shown: date, mapDate: date });
    void host.setDate(index, { keepStation: true });
  }

  async function shareStation(s: StationRecord, button?: HTMLButtonElement): Promise<void> {
    const address = stateUrl();
    const { searchParams } = address;
    // The shared view is centred on the mast and always at the fixed distance, wherever the
    // sender's camera stands. Five decimals are about a metre.
    const view = {
      date: mapDate(),
      lon: s.lon.toFixed(5),
      lat: s.lat.toFixed(5),
      d: FLY_DIST_M,
      region: S.region?.id,
      stations: S.showStations ? 1 : null,
    };
    for (const [key, value] of Object.entries(view)) {
      // Null and undefined would otherwise end up in the address as words.
      if (value != null) searchParams.set(key, String(value));
    }
    for (const key of ['az', 'tilt', 'stations_sheet']) searchParams.delete(key);
    address.pathname = BASE;
    const isCopied = await copyText(host.neighbours.phone.site + compactHref(address));
    if (!button) return;
    button.textContent = t(isCopied ? 'Link copied' : 'Copy failed');
    runtime.after(SHARE_TOLD_MS, () => {
      button.textContent = t('Share');
    });
  }

  /** The card may stay open over night: then its newest day comes as that of the diamonds. */
  function seasonNow(): Season {
    const { rows, stations, stationsDay, stationsByDate } = S;
    // A new stationsByDate object means that what was read before may be outdated. Only the
    // identity of the object is compared.
    if (source !== stationsByDate) reads.renew();
    source = stationsByDate;
    // Taken after the renewal, so that they are the ones it left in place.
    const { files, lost } = reads;
    // The file of the graded day is already loaded and goes in without another read. This has to
    // precede the count for the note.
    if (stations && stationsDay) files.set(stationsDay.date, stations);
    const row = shownRow();
    const published = fileRows(rows);
    const note = seasonNote({
      loaded: published.filter(({ date }) => files.has(date)).length,
      all: published.length,
      lost: lost.size,
      run: gradedRun(stations, row ?? null),
      fallback: S.stationsFallback && row ? { map: row.date, date: gradedDate() } : null,
    });
    return { days: seasonOf(rows, reads, S.selectedStation ?? ''), note };
  }

  async function tellCorrected({ id, lon, lat }: StationRecord): Promise<void> {
    const fine = shownRow()?.fine;
    // A failed load is swallowed and ends as "not corrected", as does a forecast without a root.
    const index = fine?.root
      ? await host.env.loadIndex(fine, { silent: true }).catch(() => null)
      : null;
    // While the index loaded, another mast or another day may have been opened. Its card must not
    // get this answer.
    if (stationUI.id() === id && shownRow()?.fine === fine) {
      stationUI.setCorrected(index?.corrected?.has(cellOf(lon, lat)) ?? false);
    }
  }

  function openStation(mark: Pick<StationMark, 'i' | 's'>, dist?: number): void {
    const { id } = mark.s;
    // The given index is used when a marker stands there. Otherwise, as with -1, the mast is
    // sought by id, and -1 remains when it is not among the markers.
    const i = diamonds.at(mark.i) ? mark.i : diamonds.indexOf(id);
    // Whoever names a mast may have it from another day's file than the card tells of.
    const s = diamonds.at(i)?.s ?? mark.s;
    // Set before seasonNow(), which takes the id from S to build the season.
    S.selectedStation = id;
    stationCard = s;
    stationUI.open(s, {
      label: stationLabel(s),
      shown: gradedDate(),
      mapDate: mapDate(),
      ...seasonNow(),
    });
    void tellCorrected(s);
    host.openSheet('sheetStation');
    host.neighbours.mapOv.closeCard(); // on phones it would lie under the sheet
    host.neighbours.placeNav.opened(null);
    // An index of -1 just clears the old ring.
    diamonds.highlightStation(i);
    host.panelRoom.open($('sheetStation'));
    // A flight asks for much of the ground that it leads to: the card shows first.
    runtime.after(0, () => flyToStation(s, dist ?? near()));
  }

  host.onSheetClosed('sheetStation', () => {
    stationUI.close();
    // An empty wish, as a closed card needs no more days.
    reads.want([]);
    host.panelRoom.close($('sheetStation'));
  });
  // The card holds formatted numbers, so a change of units has to redraw it while it is open.
  onUnits(() => {
    if (S.selectedStation && isOpen($('sheetStation'))) stationUI.refresh();
  });

  return {
    openStation,

    chooseStation(s) {
      // -1 never names a marker, so openStation looks the mast up by its id.
      openStation({ s, i: -1 }, FLY_DIST_M);
    },

    syncStationCard() {
      const { selectedStation: id } = S;
      if (!id || !isOpen($('sheetStation'))) return;
      // The rebuilt list may have another order, so the old index is worthless.
      const i = diamonds.indexOf(id);
      const s = diamonds.at(i)?.s;
      // If the new day lacks the mast, the card keeps the record it had, and only the dates and
      // the season change.
      if (s) {
        stationCard = s;
        diamonds.highlightStation(i);
      }
      stationUI.setShown({
        shown: gradedDate(),
        mapDate: mapDate(),
        ...(s && { s }),
        ...seasonNow(),
      });
      if (stationCard) void tellCorrected(stationCard);
    },
  };
}
