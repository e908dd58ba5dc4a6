// Lengths, heights, angles and times as people read them: metric whatever unit the snow has.
import { number } from './i18n.ts';

const NONE = '–';

export function fmtDist(m: number): string {
  if (!Number.isFinite(m)) return NONE;
  if (m < 1000) return `${number(Math.round(m))} m`;
  const decimals = m < 10_000 ? 2 : 1;
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return `${number(m / 1000, digits)} km`;
}

/** `signed` puts a plus before a rise. */
export function fmtH(m: number, signed = false): string {
  if (!Number.isFinite(m)) return NONE;
  const metres = Math.round(m) || 0; // no minus before a zero
  return `${signed && metres > 0 ? '+' : ''}${number(metres)} m`;
}

/** From one height to another as they are told, so that a reader who subtracts them finds the same. */
export const toldRise = (from: number, to: number): number => Math.round(to) - Math.round(from);

export function fmtDeg(deg: number): string {
  return Number.isFinite(deg) ? `${Math.round(deg)}°` : NONE;
}

export function fmtDuration(sec: number): string {
  if (!Number.isFinite(sec)) return NONE;
  const minutes = Math.round(sec / 60);
  if (minutes < 60) return `${minutes} min`;
  return `${Math.floor(minutes / 60)} h ${String(minutes % 60).padStart(2, '0')}`;
}

const ONE_DIGIT = { minimumFractionDigits: 1, maximumFractionDigits: 1 };

/** Rounder than `fmtDist`, for sentences on what is known roughly. */
export const lengthText = (metres: number) =>
  metres < 1000 ? `${10 * Math.round(metres / 10)} m` : `${number(metres / 1000, ONE_DIGIT)} km`;
