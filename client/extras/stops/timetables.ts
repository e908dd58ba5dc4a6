// Two live timetables: which of them has a stop, what to ask it, and how its answers are read. Pure.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import { normalizeSearchText } from '../../core/search-text.ts';
import { greatCircleM } from '../../geo/great-circle.ts';
import { operatorCountry, plannerCountry } from './planners.ts';
import type { StopRecord } from './stop-record.ts';

export type Provider = 'swiss' | 'south-tyrol';

type StopPlace = Pick<StopRecord, 'o' | 'lon' | 'lat'>;

const MAX_STOP_MATCH_M = 150;
const DEPARTURE_LIMIT = 6;

const isAroundSouthTyrol = ({ lon, lat }: StopPlace) =>
  lon >= 10.35 && lon <= 12.55 && lat >= 46.15 && lat < 47;

/** In the order in which they are asked for the stop. Only an operator rules out the others. */
export function departureProviders(stop: StopPlace): readonly Provider[] {
  const providers: Provider[] = plannerCountry(stop) === 'ch' ? ['swiss'] : [];
  const isOpen = !operatorCountry(stop.o) && isAroundSouthTyrol(stop);
  return isOpen ? [...providers, 'south-tyrol'] : providers;
}

const COORDINATES = 'WGS84[DD.ddddd]';
const SOUTH_TYROL = { outputFormat: 'rapidJSON', coordOutputFormat: COORDINATES };

const address = (path: string, query: Record<string, string>) =>
  `${path}?${new URLSearchParams(query)}`;

/** Path and query that find the service's own stops around a mapped one. */
export function locationsUrl({ lon, lat }: StopPlace, provider: Provider): string {
  if (provider !== 'south-tyrol') {
    return address('/v1/locations', { x: String(lat), y: String(lon), type: 'station' });
  }
  return address('/apb/XML_COORD_REQUEST', {
    ...SOUTH_TYROL,
    coord: `${lon}:${lat}:${COORDINATES}`,
    inclFilter: '1',
    type_1: 'STOP',
    radius_1: String(MAX_STOP_MATCH_M),
  });
}

const romeClock = new Intl.DateTimeFormat('en-GB', {
  timeZone: 'Europe/Rome',
  hourCycle: 'h23',
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
  hour: '2-digit',
  minute: '2-digit',
});

/** Path and query for what leaves the service's stop from now on. */
export function stationboardUrl(id: string, provider: Provider, nowMs: number): string {
  if (provider === 'swiss') {
    return address('/v1/stationboard', { id, limit: String(DEPARTURE_LIMIT) });
  }
  const parts = romeClock.formatToParts(nowMs).map(({ type, value }) => [type, value] as const);
  const { year, month, day, hour, minute } = Object.fromEntries(parts);
  return address('/apb/XML_DM_REQUEST', {
    ...SOUTH_TYROL,
    type_dm: 'stopID',
    name_dm: id,
    mode: 'direct',
    useProxFootSearch: '0',
    useRealtime: '1',
    itdDateTimeDepArr: 'dep',
    itdDate: year + month + day,
    itdTime: hour + minute,
  });
}

/** What one map writes and another leaves out. */
const FILLERS =
  /\b(stazione ferroviaria|railway station|bahnhof|bahnh|station|stazione|hbf|di|del|della|dello)\b/g;

/** The words that tell a stop from its neighbours, each once. */
function wordsOf(name: string): readonly string[] {
  const folded = name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .replace(/\bbozen\b/g, 'bolzano')
    .replace(FILLERS, ' ');
  return [...new Set(folded.split(' ').filter(Boolean))];
}

/** One may tell more than the other, but a single word is too little to go by. */
function agree(one: string, other: string): boolean {
  const both = [wordsOf(one), wordsOf(other)].sort(
    (a, b) => a.join(' ').length - b.join(' ').length,
  );
  const [short, long] = both;
  if (short.length === 0) return false;
  if (short.join(' ') === long.join(' ')) return true;
  return short.length >= 2 && short.every((word) => long.includes(word));
}

export interface StopMatch {
  readonly id: string;
  readonly name: string;
  /** Metres from the mapped stop. */
  readonly distance: number;
}

const membersOf = (value: unknown) => (isRecord(value) ? value : {});

/**
 * The nearest of the service's stops that may be the mapped one. One of the very same name goes first: a station and
 * the bus stop before it have boards of their own, and may differ in a single word.
 */
export function matchStop(
  stop: Pick<StopRecord, 'n' | 'lon' | 'lat'>,
  answer: unknown,
  maxMeters = MAX_STOP_MATCH_M,
): StopMatch | null {
  const { stations, locations } = membersOf(answer);
  const found = listOf(stations ?? locations).flatMap((each): StopMatch[] => {
    const { id, name, coordinate, coord, properties } = membersOf(each);
    // Either service puts the latitude first.
    const { x = listOf(coord)[0], y = listOf(coord)[1] } = membersOf(coordinate);
    const distance = greatCircleM(stop.lon, stop.lat, Number(y ?? NaN), Number(x ?? NaN));
    const known = asText(name) || asText(membersOf(properties).STOP_NAME_WITH_PLACE);
    return asText(id) && distance <= maxMeters && agree(stop.n, known)
      ? [{ id: asText(id), name: known, distance }]
      : [];
  });
  found.sort((a, b) => a.distance - b.distance);
  const wholeName = normalizeSearchText(stop.n);
  return found.find(({ name }) => normalizeSearchText(name) === wholeName) ?? found[0] ?? null;
}

export interface DepartureRow {
  /** When it should leave. */
  readonly time: string;
  /** Minutes on top, 0 for one that is known to be on time; null where nobody tells. */
  readonly delay: number | null;
  readonly line: string;
  readonly direction: string;
  readonly platform: string;
}

/** Some services write an offset without its colon, which not every browser reads. */
const instantOf = (time: unknown): string => asText(time).replace(/([+-]\d\d)(\d\d)$/, '$1:$2');

function swissRow(entry: unknown): DepartureRow {
  const { category, number, to, stop } = membersOf(entry);
  const { departure, delay, platform, prognosis } = membersOf(stop);
  return {
    time: instantOf(departure),
    // It writes 0 for the punctual and the cancelled alike.
    delay: typeof delay === 'number' && delay !== 0 ? delay : null,
    line: [asText(category), asText(number)].filter(Boolean).join(' '),
    direction: asText(to),
    // `platform` stays the planned one where a train leaves from another.
    platform: asText(membersOf(prognosis).platform) || asText(platform),
  };
}

/** A cancelled departure is listed with its planned time, as if it were on time. */
function isRunning(entry: unknown): boolean {
  const { isCancelled, realtimeStatus } = membersOf(entry);
  const states = listOf(realtimeStatus).map(asText);
  return isCancelled !== true && !states.some((state) => state.endsWith('CANCELLED'));
}

function southTyrolRow(entry: unknown): DepartureRow {
  const event = membersOf(entry);
  const planned = instantOf(event.departureTimePlanned);
  const estimated = instantOf(event.departureTimeEstimated);
  const isFollowed =
    event.isRealtimeControlled === true || listOf(event.realtimeStatus).includes('MONITORED');
  const delay = (Date.parse(estimated) - Date.parse(planned)) / 60_000;
  const { number, name, destination } = membersOf(event.transportation);
  return {
    time: planned || estimated,
    delay: isFollowed && Number.isFinite(delay) ? delay : null,
    line: asText(number) || asText(name),
    direction: asText(membersOf(destination).name),
    platform: asText(membersOf(membersOf(event.location).properties).platformName),
  };
}

export function parseDepartures(
  answer: unknown,
  provider: Provider,
  limit = DEPARTURE_LIMIT,
): readonly DepartureRow[] {
  const { stationboard, stopEvents } = membersOf(answer);
  const rows =
    provider === 'swiss'
      ? listOf(stationboard).map(swissRow)
      : listOf(stopEvents).filter(isRunning).map(southTyrolRow);
  return rows.filter(({ time }) => Number.isFinite(Date.parse(time))).slice(0, limit);
}
