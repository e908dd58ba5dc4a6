// The service's answer as members that are whole: one with a hole in any series is left out rather than
// patched, so that its id names one run at every place and hour.
import { utcMidnightMs, viennaInstant } from '../../core/days/vienna-clock.ts';
import { ensembleOf, FIELD_ORDER, FIELDS, type Field } from './request.ts';

export type MemberSeries = Readonly<Record<Field, Float32Array>>;

export interface ForcingMember extends MemberSeries {
  /** "ctl" for the control run, else "m" and the service's number. */
  readonly id: string;
}

export interface ForcingLocation {
  readonly lat: number;
  readonly lon: number;
  readonly elevation: number;
  readonly ids: readonly string[];
  /** In the order of `ids`. */
  readonly members: readonly ForcingMember[];
}

export interface EnsembleForcing {
  readonly model: string;
  /** Ends of the hours, milliseconds since 1970. */
  readonly t: readonly number[];
  readonly hours: number;
  /** Seconds that the local clock is ahead of UTC. */
  readonly offset: number;
  readonly locations: readonly ForcingLocation[];
  /** Whole at every location. */
  readonly ids: readonly string[];
  /** Why there is no usable ensemble. */
  readonly unavailable: string | null;
  /** Of the device's copy, when a part of it is one. */
  readonly savedAt?: number;
}

type Hourly = Readonly<Record<string, unknown>> & { readonly time: readonly string[] };

interface Location {
  readonly error?: boolean;
  readonly reason?: string;
  readonly hourly?: Partial<Hourly>;
  readonly latitude?: unknown;
  readonly longitude?: unknown;
  readonly elevation?: unknown;
  readonly utc_offset_seconds?: unknown;
}

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const LEAD_FILL = 6;
const TOTALS: ReadonlySet<Field> = new Set(['precip', 'snow']);
const NO_HOURS = 'the ensemble answer has no hours';

const num = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : Number.NaN;

/** Local "YYYY-MM-DDTHH:MM", the minutes optional, as if it were UTC. */
function localMs(time: string): number {
  const [day, clock = ''] = time.split('T');
  const [hours, minutes = '00'] = clock.split(':');
  return Date.parse(`${day}T${hours}:${minutes}:00Z`);
}

/** The first hour. Stamps that follow the clock on the wall jump where it does; others keep one offset throughout. */
function startOf(times: readonly string[], offsetS: number): number {
  const [first, last] = [localMs(times[0]!), localMs(times.at(-1)!)];
  if (last - first === (times.length - 1) * HOUR_MS) return first - 1000 * offsetS;
  const day = times[0]!.slice(0, 10);
  return viennaInstant(day, (first - utcMidnightMs(day)) / MINUTE_MS);
}

/** Null for one with a hole. A few hours may lack values at the window's start. */
function wholeSeries(values: readonly unknown[], isTotal: boolean): Float32Array | null {
  const series = new Float32Array(values.length);
  let missing = 0;
  for (let h = 0; h < values.length; h++) {
    const value = num(values[h]);
    if (!Number.isNaN(value)) series[h] = value;
    else if (h === missing && h < LEAD_FILL) missing++;
    else return null;
  }
  if (missing === values.length) return null;
  return series.fill(isTotal ? 0 : series[missing]!, 0, missing);
}

const byId = (a: string, b: string): number =>
  Number(b === 'ctl') - Number(a === 'ctl') || (a < b ? -1 : Number(a > b));

type SeriesByMember = Map<string, Float32Array>;

const FIELD_OF = new Map(FIELD_ORDER.map((field) => [FIELDS[field] as string, field]));

/** The whole series of each field. The service may end its names with the model's own. */
function readSeries(hourly: Hourly, model: string): Map<Field, SeriesByMember> {
  const found = new Map(FIELD_ORDER.map((field): [Field, SeriesByMember] => [field, new Map()]));
  const variables = [...FIELD_OF.keys()].join('|');
  const pattern = new RegExp(`^(${variables})(?:_member(\\d+))?(?:_${model})?$`);
  for (const [name, values] of Object.entries(hourly)) {
    const [, variable = '', member] = pattern.exec(name) ?? [];
    const field = FIELD_OF.get(variable);
    if (!field || !Array.isArray(values) || values.length !== hourly.time.length) continue;
    const series = wholeSeries(values, TOTALS.has(field));
    if (series) found.get(field)!.set(member ? `m${member}` : 'ctl', series);
  }
  return found;
}

export function parseBatch(answer: unknown, modelId: string): EnsembleForcing {
  const { key, label } = ensembleOf(modelId);
  const list = (Array.isArray(answer) ? answer : [answer ?? {}]) as readonly Location[];
  const [head] = list;
  if (!Array.isArray(answer) && head?.error) throw new Error(head.reason || 'Open-Meteo error');
  const times = head?.hourly?.time;
  if (!Array.isArray(times) || !times.length) throw new Error(NO_HOURS);
  const offset = num(head?.utc_offset_seconds) || 0;
  const axis = times.join();
  const startMs = startOf(times, offset);

  let unavailable: string | null = null;
  const locations = list.map((location): ForcingLocation => {
    const hourly = location.hourly as Hourly | undefined;
    if (!Array.isArray(hourly?.time) || !hourly.time.length) throw new Error(NO_HOURS);
    if (hourly.time.join() !== axis) throw new Error('the ensemble answer mixes its hours');
    const fields = [...readSeries(hourly, key)];
    for (const [field, members] of fields) {
      if (!members.size) unavailable ??= `${label} has no complete ${FIELDS[field]} members`;
    }
    const ids = [...fields[0]![1].keys()]
      .filter((id) => fields.every(([, members]) => members.has(id)))
      .sort(byId);
    if (!ids.length) unavailable ??= `${label} has no member with every field complete`;
    const members = ids.map((id) => {
      const series = fields.map(([field, by]) => [field, by.get(id)!]);
      return { id, ...Object.fromEntries(series) } as ForcingMember;
    });
    return {
      lat: num(location.latitude),
      lon: num(location.longitude),
      elevation: num(location.elevation),
      ids,
      members,
    };
  });
  return {
    model: modelId,
    // One after the other, also where the stamps jump.
    t: times.map((_, h) => startMs + h * HOUR_MS),
    hours: times.length,
    offset,
    locations,
    ids: sharedIds(locations),
    unavailable,
  };
}

export const sharedIds = ([first, ...others]: readonly ForcingLocation[]): readonly string[] =>
  (first?.ids ?? []).filter((id) => others.every(({ ids }) => ids.includes(id)));
