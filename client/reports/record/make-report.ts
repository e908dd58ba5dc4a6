// Builds the record of a field report.
import { TZ, viennaStamp } from '../../core/days/vienna-clock.ts';
import type { FieldReport, Payload, ReportBase } from './field-report.ts';
import { BUILD, SCHEMA } from './words.ts';

/** YYYY-MM-DDTHH:MM:SSZ. */
export const utcSeconds = (ms: number) => `${new Date(ms).toISOString().slice(0, 19)}Z`;

export const innsbruckIso = (instant: number | Date): string => viennaStamp(Number(instant));

/** Browsers offer `randomUUID` on secure pages alone. */
function newId(): string {
  const { randomUUID } = crypto as Partial<Crypto>;
  // Called on crypto itself, since the method taken off its object would throw.
  if (randomUUID) return crypto.randomUUID();
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  // Sets the marks of a random uuid: version 4 in the high half of byte 6 (0xff becomes 0x4f), and
  // the variant in the top two bits of byte 8 (0xff becomes 0xbf).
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

/**
 * Checks nothing; enqueue does that. An empty id gets a new one, as a missing one does.
 */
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
