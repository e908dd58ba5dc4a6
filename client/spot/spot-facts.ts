// What lies near a point: the nearest higher peak, and the nearest snow station with how right the forecast
// was there.

import { weekday } from '../core/days/dates.ts';
import { h } from '../core/dom.ts';
import { number, t } from '../core/language/i18n.ts';
import { signedCm } from '../core/language/units.ts';
import type { Clock } from '../core/runtime.ts';
import type { DayRow } from '../forecast/records.ts';
import { compass8 } from '../geo/compass.ts';
import { METRES_PER_DEGREE } from '../geo/frame.ts';
import { greatCircleM } from '../geo/great-circle.ts';
import type { PlaceRow } from '../map/ports/places.ts';
import type { StationFile, StationRecord } from '../map/ports/stations.ts';
import { stationName } from '../stations/names.ts';

const PEAK_RADIUS_M = 40_000;
/** After which a file that failed to come is asked for again. */
const RETRY_MS = 30_000;

const radians = (deg: number) => (deg * Math.PI) / 180;

/** Along a great circle: metres, and degrees clockwise from north at the first point. */
function distBearing(lon0: number, lat0: number, lon1: number, lat1: number) {
  const [a, b, dLon] = [radians(lat0), radians(lat1), radians(lon1 - lon0)];
  const east = Math.sin(dLon) * Math.cos(b);
  const north = Math.cos(a) * Math.sin(b) - Math.sin(a) * Math.cos(b) * Math.cos(dLon);
  return {
    m: greatCircleM(lon0, lat0, lon1, lat1),
    deg: ((Math.atan2(east, north) * 180) / Math.PI + 360) % 360,
  };
}

interface Located {
  readonly lon: number;
  readonly lat: number;
}

function nearest<Thing extends Located>(
  things: readonly Thing[],
  { lon, lat }: Located,
  isWanted: (thing: Thing) => boolean,
  radiusM = Infinity,
): Thing | null {
  const narrowing = Math.cos(radians(lat));
  let best: Thing | null = null;
  let least = (radiusM / METRES_PER_DEGREE) ** 2;
  for (const thing of things) {
    const away = ((thing.lon - lon) * narrowing) ** 2 + (thing.lat - lat) ** 2;
    if (!(away < least) || !isWanted(thing)) continue;
    best = thing;
    least = away;
  }
  return best;
}

function awayText(from: Located, to: Located): string {
  const { m, deg } = distBearing(from.lon, from.lat, to.lon, to.lat);
  if (m < 60) return t('here');
  return `${distanceText(m)} ${t(compass8(deg))}`;
}

function distanceText(m: number): string {
  if (m < 1000) return `${number(10 * Math.round(m / 10))} m`;
  const decimals = m < 10_000 ? 1 : 0;
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return `${number(m / 1000, digits)} km`;
}

const isNumber = (value: number | null | undefined): value is number =>
  value != null && Number.isFinite(Number(value));

function verdict(station: StationRecord, day: string): string {
  const { obs_cm, err_converted_cm: error, err_raw_cm: raw } = station;
  if (!isNumber(obs_cm)) return t('not graded {day}', { day });
  if (isNumber(error)) return `${missText(error)} ${day}`;
  if (isNumber(raw)) return `${missText(raw)} (${t('raw')}) ${day}`;
  return t('no model value {day}', { day });
}

function missText(errorCm: number): string {
  if (Math.abs(errorCm) < 0.5) return t('model spot on');
  return `${t('model')} ${signedCm(errorCm)}`;
}

/** Each detail stays together on its line. */
function cell(label: string, value: string | HTMLElement, ...details: readonly string[]) {
  const more = details
    .filter(Boolean)
    .map((detail) => h('small', '', ` · ${detail.replaceAll(' ', '\u00a0')}`));
  return h('div', 'c w sp-x wide', h('small', '', label), h('b', '', value, ...more));
}

function link(near: 'peak' | 'station', name: string, ...rest: readonly string[]) {
  const button = h('button', 'sp-lk link', name);
  button.dataset.near = near;
  return h('span', '', button, ...rest);
}

export interface SpotFactsOptions {
  places(): readonly PlaceRow[] | null;
  /** The day whose stations stand for the shown one. */
  stationRow(): DayRow | null;
  loadStations(row: DayRow): Promise<StationFile | null>;
  readonly clock: Pick<Clock, 'after'>;
  /** A file that was asked for has come, or failed to, or may be asked for again. */
  onReady(): void;
}

type Loaded = 'loading' | 'failed' | StationFile;

export function createSpotFacts(options: SpotFactsOptions) {
  const { clock } = options;
  /** A new forecast has new rows, and its days may have been graded again. */
  const files = new WeakMap<DayRow, Loaded>();
  const last: { peak: PlaceRow | null; station: StationRecord | null } = {
    peak: null,
    station: null,
  };

  /** Null for none: the map may just not have read its name. */
  function peakCell(at: Located, ele: number | undefined): HTMLElement | null {
    const isHigher = ({ kind, ele: top = 0 }: PlaceRow) =>
      kind === 'peak' && top > (isNumber(ele) ? Math.max(0, ele) : 0);
    const peak = nearest(options.places() ?? [], at, isHigher, PEAK_RADIUS_M);
    last.peak = peak;
    if (!peak) return null;
    const top = number(Math.round(peak.ele ?? 0));
    const climb = isNumber(ele) ? ` (+${number(Math.round((peak.ele ?? 0) - ele))}\u00a0m)` : '';
    return cell(
      t('nearest peak'),
      link('peak', peak.name, ` ${top}\u00a0m${climb}`),
      awayText(at, peak),
    );
  }

  async function load(row: DayRow): Promise<void> {
    files.set(row, 'loading');
    const file = await options.loadStations(row).catch(() => null);
    files.set(row, file ?? 'failed');
    if (!file) {
      clock.after(RETRY_MS, () => {
        files.delete(row);
        options.onReady();
      });
    }
    options.onReady();
  }

  function fileOf(row: DayRow): Loaded {
    const known = files.get(row);
    if (!known) void load(row);
    return known ?? 'loading';
  }

  function stationCell(at: Located, isCorrected: boolean): HTMLElement {
    const label = t('nearest station');
    const row = options.stationRow();
    last.station = null;
    if (!row?.stations) return cell(label, t('no station file by this day'));
    const file = fileOf(row);
    if (file === 'loading') return cell(label, t('loading…'));
    if (file === 'failed') return cell(label, t('the station file did not load'));
    const station = nearest(file.stations ?? [], at, () => true);
    if (!station) return cell(label, t('none in the file'));
    last.station = station;
    const height = isNumber(station.z) ? ` · ${number(Math.round(station.z))} m` : '';
    return cell(
      label,
      link('station', stationName(station)),
      awayText(at, station) + height,
      isCorrected ? '' : verdict(station, weekday(row.date)),
    );
  }

  return {
    /** What the cells name now. */
    last: last as Readonly<typeof last>,

    /**
     * Of the card's grid. `ele`: metres of the ground there. The stations grade the plain forecast, so their
     * error says nothing beside a corrected depth.
     */
    cells(lon: number, lat: number, ele: number, isCorrected: boolean): HTMLElement[] {
      const peak = peakCell({ lon, lat }, ele);
      const station = stationCell({ lon, lat }, isCorrected);
      return peak ? [peak, station] : [station];
    },
  };
}

export type SpotFacts = ReturnType<typeof createSpotFacts>;
