// Builds the record of a field report.
import { TZ, utcMidnightMs, viennaDay, viennaMinutes } from '../../core/days/vienna-clock.ts';
import type { FieldReport, Payload, ReportBase } from './field-report.ts';
import { BUILD, SCHEMA } from './words.ts';

const MINUTE_MS = 60_000;

const two = (value: number) => String(value).padStart(2, '0');

/** YYYY-MM-DDTHH:MM:SSZ. */
export const utcSeconds = (ms: number) => `${new Date(ms).toISOString().slice(0, 19)}Z`;

/** The wall clock of Innsbruck with its offset, YYYY-MM-DDTHH:MM:SS+HH:MM. */
export function innsbruckIso(instant: number | Date): string {
  const ms = Number(instant);
  const [day, minutes] = [viennaDay(ms), viennaMinutes(ms)];
  const offset = utcMidnightMs(day) / MINUTE_MS + minutes - Math.floor(ms / MINUTE_MS);
  const size = Math.abs(offset);
  const clock = `${two(Math.floor(minutes / 60))}:${two(minutes % 60)}`;
  const seconds = new Date(ms).toISOString().slice(17, 19);
  const sign = offset < 0 ? '-' : '+';
  return `${day}T${clock}:${seconds}${sign}${two(Math.floor(size / 60))}:${two(size % 60)}`;
}

/** Browsers offer `randomUUID` on secure pages alone. */
function newId(): string {
  const { randomUUID } = crypto as Partial<Crypto>;
  if (randomUUID) return crypto.randomUUID();
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = (bytes[6] & 0x0f) | 0x40;
  bytes[8] = (bytes[8] & 0x3f) | 0x80;
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}

export interface ReportInput {
  readonly test: boolean;
  readonly base: ReportBase;
  readonly payload: Payload;
  readonly nowMs: number;
  readonly id?: string;
}

export const makeReport = ({ test, base, payload, nowMs, id }: ReportInput): FieldReport => ({
  schema: SCHEMA,
  id: id || newId(),
  t_utc: utcSeconds(nowMs),
  t_local: innsbruckIso(nowMs),
  tz: TZ,
  app: { test, build: BUILD },
  ...base,
  ...payload,
});
