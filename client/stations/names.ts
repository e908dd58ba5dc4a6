// What a mast is called.
import { t } from '../core/language/i18n.ts';
import type { StationRecord } from '../map/ports/stations.ts';

const UUID_START = /^[\da-f]{8}-[\da-f]{4}/i;
const LONGEST = 28;

/** For masts without a name: what their network calls them, unless that says nothing to anybody. */
export function stationLabel({ id, network }: Pick<StationRecord, 'id' | 'network'>): string {
  const text = String(id);
  const own = text.slice(text.indexOf(':') + 1);
  return UUID_START.test(own)
    ? t('{network} station {id}', { network, id: own.slice(0, 8) })
    : own.slice(0, LONGEST);
}

export const stationName = (station: StationRecord): string =>
  station.name || stationLabel(station);
