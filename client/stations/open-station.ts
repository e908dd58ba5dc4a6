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
import { fileRows, readSeason, type SeasonFiles, seasonNote, seasonOf } from './season.ts';
import type { StationsHost } from './stations-host.ts';

/** Metres from the camera to the mast. */
const FLY_DIST_M = 8000;
const NEAREST_M = 3000;
const FARTHEST_M = 12_000;
const SHARE_TOLD_MS = 1800;

export interface StationOpener extends Pick<Stations, 'openStation'> {
  chooseStation(s: StationRecord): void;
  /** The open card follows its mast onto rebuilt markers. */
  syncStationCard(): void;
}

export function createStationOpener(host: StationsHost, diamonds: Diamonds): StationOpener {
  const { S, $, runtime } = host;
  let stationCard: StationRecord | null = null;
  let opening = 0;
  /** Of the open card; null until some of it has come. */
  let season: { readonly files: SeasonFiles; readonly isWhole: boolean } | null = null;
  const shownRow = () => S.rows[S.dateIdx];
  const gradedDate = () => (S.stationsDay ?? shownRow())?.date ?? '';
  const mapDate = () => shownRow()?.date ?? null;
  const near = () => Math.min(FARTHEST_M, Math.max(NEAREST_M, host.map.viewDistance()));

  const stationUI = createStationCard(
    {
      sheet: $('sheetStation'),
      errColor: (error) => wordColour(error, S.errScale),
      onPick: showStationDay,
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
    host.map.flyTo(lon, lat, { dist, ...(typeof z === 'number' && { y: z }) });
  }

  function showStationDay(date: string): void {
    const index = S.rows.findIndex((row) => row.date === date);
    if (!S.rows[index]?.any || index === S.dateIdx) return;
    stationUI.setShown({ shown: date, mapDate: date });
    void host.setDate(index, { keepStation: true });
  }

  async function shareStation(s: StationRecord, button?: HTMLButtonElement): Promise<void> {
    const address = stateUrl();
    const { searchParams } = address;
    const view = {
      date: mapDate(),
      lon: s.lon.toFixed(5),
      lat: s.lat.toFixed(5),
      d: FLY_DIST_M,
      region: S.region?.id,
      stations: S.showStations ? 1 : null,
    };
    for (const [key, value] of Object.entries(view)) {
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

  function noteFor(files: SeasonFiles): string {
    const row = shownRow();
    const rows = fileRows(S.rows);
    return seasonNote({
      loaded: rows.filter(({ date }) => files.has(date)).length,
      all: rows.length,
      run: gradedRun(S.stations, row ?? null),
      fallback: S.stationsFallback && row ? { map: row.date, date: gradedDate() } : null,
    });
  }

  /** The card may stay open over night: then its newest day comes as that of the diamonds. */
  function seasonNow({ files, isWhole }: NonNullable<typeof season>, id: string): Season {
    if (S.stations && S.stationsDay) files.set(S.stationsDay.date, S.stations);
    return {
      days: seasonOf(S.rows, files, id),
      note: isWhole ? noteFor(files) : t('loading the season…'),
    };
  }

  async function tellCorrected({ id, lon, lat }: StationRecord): Promise<void> {
    const fine = shownRow()?.fine;
    const index = fine?.root
      ? await host.env.loadIndex(fine, { silent: true }).catch(() => null)
      : null;
    if (stationUI.id() === id && shownRow()?.fine === fine) {
      stationUI.setCorrected(index?.corrected?.has(cellOf(lon, lat)) ?? false);
    }
  }

  function openStation(mark: Pick<StationMark, 'i' | 's'>, dist?: number): void {
    const { id } = mark.s;
    const i = diamonds.at(mark.i) ? mark.i : diamonds.indexOf(id);
    // Whoever names a mast may have it from another day's file than the card tells of.
    const s = diamonds.at(i)?.s ?? mark.s;
    S.selectedStation = id;
    stationCard = s;
    const isReading = fileRows(S.rows).length > 0;
    stationUI.open(s, {
      label: stationLabel(s),
      shown: gradedDate(),
      mapDate: mapDate(),
      loadNote: t(isReading ? 'loading the season…' : 'No station files for this season yet.'),
    });
    void tellCorrected(s);
    host.openSheet('sheetStation');
    diamonds.highlightStation(i);
    host.panelRoom.open($('sheetStation'));
    flyToStation(s, dist ?? near());
    const mine = ++opening;
    season = null;
    void readSeason(
      S.rows,
      gradedDate(),
      host.loadStations,
      (files, isWhole) => {
        if (mine !== opening || S.selectedStation !== id) return false;
        season = { files, isWhole };
        stationUI.setSeries(seasonNow(season, id), !isWhole);
        return true;
      },
      runtime,
    );
  }

  host.onSheetClosed('sheetStation', () => {
    stationUI.close();
    host.panelRoom.close($('sheetStation'));
  });
  onUnits(() => {
    if (S.selectedStation && isOpen($('sheetStation'))) stationUI.refresh();
  });

  return {
    openStation,

    chooseStation(s) {
      openStation({ s, i: -1 }, FLY_DIST_M);
    },

    syncStationCard() {
      const { selectedStation: id } = S;
      if (!id || !isOpen($('sheetStation'))) return;
      const i = diamonds.indexOf(id);
      const s = diamonds.at(i)?.s;
      if (s) {
        stationCard = s;
        diamonds.highlightStation(i);
      }
      stationUI.setShown({
        shown: gradedDate(),
        mapDate: mapDate(),
        ...(s && { s }),
        ...(season && seasonNow(season, id)),
      });
      if (stationCard) void tellCorrected(stationCard);
    },
  };
}
