// The graded stations that stand for a day: its own from the morning after it, else those of a near day.

import { t } from '../../core/language/i18n.ts';
import type { fetchJSON } from '../../core/net/fetches.ts';
import { failWords } from '../../core/net/netcache.ts';
import type { DayRow } from '../../forecast/records.ts';
import type { StationFile } from '../../map/ports/stations.ts';
import type { ShellContext } from '../shell-context.ts';

/** Rows that a substitute may lie away. */
const STATION_FALLBACK_DAYS = 10;
/** Until a file that did not load is asked for again. */
const AGAIN_MS = 60_000;

/** One broken record must not take the others with it. */
const isRecord = (station: StationFile['stations'][number] | null) =>
  typeof station?.id === 'string' && Number.isFinite(station.lon) && Number.isFinite(station.lat);

function checked(file: unknown): StationFile {
  const { stations } = (file ?? {}) as Partial<StationFile>;
  if (!Array.isArray(stations)) throw new Error('a station file without its list');
  return { ...(file as StationFile), stations: stations.filter(isRecord) };
}

export function createStationFiles(
  ctx: ShellContext,
  reads: { readonly fetchJSON: typeof fetchJSON },
): Pick<ShellContext, 'reloadStations' | 'loadStations'> {
  const { S } = ctx;
  let newest = 0;

  async function loadStations({ stations: path }: DayRow): Promise<StationFile | null> {
    if (!path) return null;
    const { stationsByDate } = S;
    const known = stationsByDate.get(path);
    if (known) return known;
    const reading = reads.fetchJSON(`${S.dataRoot}/${path}`, 'stations').then(checked);
    stationsByDate.set(path, reading);
    reading.catch(() => stationsByDate.delete(path));
    return reading;
  }

  async function show(row: DayRow): Promise<void> {
    const request = ++newest;
    let reason = '';
    const file = await loadStations(row).catch((error: unknown) => {
      console.warn('stations', error);
      reason = t(failWords(error));
      return null;
    });
    if (request !== newest) return;
    S.stations = file;
    S.stationsLoading = false;
    S.stationsError = reason ? `${t('the station file did not load')} (${reason})` : null;
    ctx.neighbours.stations.buildStations();
    if (!reason) return;
    ctx.runtime.after(AGAIN_MS, () => {
      if (request === newest) void show(row);
    });
  }

  return {
    loadStations,

    reloadStations(index) {
      const { stations } = ctx.neighbours;
      const row = stations.gradedStationRow(S.rows, index, STATION_FALLBACK_DAYS);
      newest++;
      S.stationsDay = row;
      S.stationsFallback = row !== null && row !== S.rows[index];
      S.stations = null;
      S.stationsError = null;
      S.stationsLoading = row !== null;
      S.pointsSt?.dispose();
      S.pointsSt = null;
      stations.renderStationList();
      if (row) {
        void show(row);
        return;
      }
      ctx.env.updateLegend();
      ctx.map.invalidate();
    },
  };
}
