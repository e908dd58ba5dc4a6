// Where the pictures of webcams lie: the live one, and for cameras of the network that keeps them those of
// earlier times. Pure.
import { siteMs } from '../../core/days/site-clock.ts';
import { hhmm as clockTime, viennaDay, viennaMinutes } from '../../core/days/vienna-clock.ts';
import type { WebcamSite } from '../../core/services.ts';
import type { WebcamRecord } from './webcam-record.ts';

/** A time of the network's clock, which is Vienna's. */
export interface DayMinute {
  /** "YYYY/MM/DD", which sorts as a date. */
  readonly day: string;
  /** Minutes after midnight. */
  readonly mins: number;
}

export interface CameraSource {
  readonly id: 'archive-network' | 'other';
  /** Whose picture it is; empty where no address tells. */
  readonly label: string;
  /** Of all its pictures; empty where there is but one. */
  readonly root: string;
}

type CameraPlace = Pick<WebcamRecord, 'url' | 'thumb'>;

const CURRENT = /^(https?:\/\/(?:www\.)?(.+)\/webcam\/[\w.-]+)\/current\/\d+\.jpg$/i;
const hostOf = (origin: string) => origin.replace(/^https?:\/\/(www\.)?/i, '').toLowerCase();

export function camSource({ url, thumb }: CameraPlace, network?: WebcamSite): CameraSource {
  const [, root = '', host = ''] = CURRENT.exec(thumb) ?? [];
  if (network && host.toLowerCase() === hostOf(network.root)) {
    return { id: 'archive-network', label: network.label, root };
  }
  const address = url || thumb;
  const label = URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, '') : '';
  return { id: 'other', label, root: '' };
}

export function localClock(deviceMs: number): DayMinute {
  const nowMs = siteMs(deviceMs);
  return { day: viennaDay(nowMs).replaceAll('-', '/'), mins: viennaMinutes(nowMs) };
}

export const archiveKey = ({ day, mins }: DayMinute): string =>
  `${day}/${clockTime(mins).replace(':', '')}`;

/** Without `sel` the live picture. */
export function webcamSrc(
  { thumb }: CameraPlace,
  { root }: CameraSource,
  sel: DayMinute | null,
  big: boolean,
): string {
  if (!root) return thumb;
  if (!sel) return `${root}/current/${big ? 1200 : 400}.jpg`;
  return `${root}/${archiveKey(sel)}_${big ? 'lm' : 'la'}.jpg`;
}

/** A live picture's address stays the same, and the browser would show the one that it holds. */
export const asOf = (address: string, minute: number): string =>
  address && `${address}${address.includes('?') ? '&' : '?'}now=${minute}`;

/** Most cameras write as often, and a picture takes a few minutes to arrive. */
const STEP_MIN = 30;
const MARGIN_MIN = 5;
const DAY_MIN = 1440;

/** The times of a day that may have a picture by now. */
export function stripSlots(minsNow: number): number[] {
  const count = Math.floor((minsNow - MARGIN_MIN) / STEP_MIN) + 1;
  return Array.from({ length: count }, (_, i) => i * STEP_MIN);
}

/**
 * What a time of the strip stands for. A strip that was left open over midnight still shows the day that it was
 * made for. Null for what cannot have a picture yet.
 */
export function chipTarget(day: string, mins: number, clock: DayMinute): DayMinute | null {
  const latest = day === clock.day ? clock.mins - MARGIN_MIN : DAY_MIN - 1;
  return day <= clock.day && mins >= 0 && mins <= latest ? { day, mins } : null;
}

/** Some cameras write but once an hour: the times to try, from the one that is wanted back. */
export const stepBack = ({ day, mins }: DayMinute): DayMinute[] =>
  [mins, mins - STEP_MIN, mins - 2 * STEP_MIN]
    .filter((each) => each >= 0)
    .map((each) => ({ day, mins: each }));

export const isSameTime = (one: DayMinute | null, other: DayMinute | null): boolean =>
  one?.day === other?.day && one?.mins === other?.mins;
