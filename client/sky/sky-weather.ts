// The clouds over a place at an hour, from the published file of a dozen points. Pure.
import { clamp01 } from '../shading/colour.ts';

const HOUR_MS = 3_600_000;
const RAD = Math.PI / 180;

const WX_FOG = 1;
const WX_RAIN = 2;
const WX_SNOW = 3;
const WX_STORM = 4;

/** One digit an hour: cover in ninths in all, of low and middle and of high clouds; and a weather class. */
interface SkyPoint {
  readonly lat: number;
  readonly lon: number;
  readonly cc: string;
  readonly lm: string;
  readonly hi: string;
  readonly wx: string;
}

export interface SkyFile {
  /** Instant of the first digit. */
  readonly t0ms: number;
  readonly hours: number;
  readonly pts: readonly SkyPoint[];
}

/** Shares from 0 to 1. */
export interface SkyWeather {
  readonly cover: number;
  /** Of the cover: high and thin. */
  readonly thin: number;
  /** Rain or snow, which darkens the clouds. */
  readonly wet: number;
}

/** Without its zone a time would be read as the reader's own. */
const ZONED = /T.*(?:Z|[+-]\d\d:?\d\d)$/i;

function isPoint(value: unknown, hours: unknown): value is SkyPoint {
  if (typeof value !== 'object' || value === null) return false;
  const { lat, lon, cc, lm, hi, wx } = value as Record<string, unknown>;
  const isPlace = Number.isFinite(lat) && Number.isFinite(lon);
  return isPlace && [cc, lm, hi, wx].every((x) => typeof x === 'string' && x.length === hours);
}

/** Null for what is no such file. Points that are broken are left out. */
export function parseSky(file: unknown): SkyFile | null {
  if (typeof file !== 'object' || file === null) return null;
  const { schema, t0, hours, pts } = file as Record<string, unknown>;
  if (schema !== 'velmora.sky.v1' || typeof t0 !== 'string' || !ZONED.test(t0)) return null;
  const t0ms = Date.parse(t0);
  if (Number.isNaN(t0ms) || typeof hours !== 'number' || !(hours > 1) || !Array.isArray(pts)) {
    return null;
  }
  const whole = pts.filter((point): point is SkyPoint => isPoint(point, hours));
  return whole.length ? { t0ms, hours, pts: whole } : null;
}

const digit = (text: string, at: number) => text.charCodeAt(at) - 48;

function weatherOf(point: SkyPoint, i: number, f: number): SkyWeather {
  const share = (digits: string) =>
    clamp01((digit(digits, i) + (digit(digits, i + 1) - digit(digits, i)) * f) / 9);
  const cover = share(point.cc);
  switch (digit(point.wx, f < 0.5 ? i : i + 1)) {
    case WX_FOG:
      return { cover: Math.max(cover, 0.9), thin: 0, wet: 0 };
    case WX_RAIN:
    case WX_SNOW:
      return { cover: Math.max(cover, 0.85), thin: 0, wet: 0.6 };
    case WX_STORM:
      return { cover: 1, thin: 0, wet: 1 };
    default: {
      const thin = cover > 0.05 ? clamp01((share(point.hi) - share(point.lm)) / cover) : 0;
      return { cover, thin, wet: 0 };
    }
  }
}

/** Between the points the nearest counts most, so that nothing jumps. Null for an hour without a forecast. */
export function weatherAt(
  sky: SkyFile | null,
  ms: number,
  lat: number,
  lon: number,
): SkyWeather | null {
  if (!sky) return null;
  const hour = (ms - sky.t0ms) / HOUR_MS;
  if (hour < 0 || hour > sky.hours - 1) return null;
  const i = Math.min(sky.hours - 2, Math.floor(hour));
  const sum = { weight: 0, cover: 0, thin: 0, wet: 0 };
  for (const point of sky.pts) {
    const east = (point.lon - lon) * Math.cos(lat * RAD);
    const weight = 1 / Math.max(1e-6, (east ** 2 + (point.lat - lat) ** 2) ** 1.5);
    const { cover, thin, wet } = weatherOf(point, i, hour - i);
    sum.weight += weight;
    sum.cover += weight * cover;
    sum.thin += weight * thin;
    sum.wet += weight * wet;
  }
  const { weight, cover, thin, wet } = sum;
  return { cover: cover / weight, thin: thin / weight, wet: wet / weight };
}
