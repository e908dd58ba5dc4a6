// Where the moon stands and how much of it is lit, from a short lunar series: within 1.1 degrees and 1
// percent, a full moon within 2 hours. Instants are milliseconds since 1970, angles degrees outside.
import { t } from '../language/i18n.ts';

const RAD = Math.PI / 180;
const DAY_MS = 86_400_000;
/** Days from 1970 to noon of 1 January 2000. */
const J2000 = 10_957.5;
const OBLIQUITY = 23.4397 * RAD;
const EARTH_KM = 6378.14;
const SUN_KM = 149_598_000;

const daysOf = (ms: number) => ms / DAY_MS - J2000;

/** Seen from the Earth's centre: ecliptic longitude and latitude in radians, kilometres away. */
function moonOf(d: number) {
  const anomaly = (134.963 + 13.064993 * d) * RAD;
  // Twice its mean distance from the sun.
  const ahead = 2 * (297.85 + 12.190749 * d) * RAD;
  // The ellipse, then what the sun pulls: evection and variation.
  const pulled =
    6.289 * Math.sin(anomaly) + 1.274 * Math.sin(ahead - anomaly) + 0.658 * Math.sin(ahead);
  return {
    lon: (218.316 + 13.176396 * d + pulled) * RAD,
    lat: 5.128 * Math.sin((93.272 + 13.22935 * d) * RAD) * RAD,
    dist: 385_001 - 20_905 * Math.cos(anomaly),
  };
}

function sunLon(d: number): number {
  const anomaly = (357.5291 + 0.98560028 * d) * RAD;
  const centre =
    1.9148 * Math.sin(anomaly) + 0.02 * Math.sin(2 * anomaly) + 0.0003 * Math.sin(3 * anomaly);
  return anomaly + (centre + 102.9372 + 180) * RAD;
}

export interface MoonPosition {
  /** Clockwise from north, 0 up to, but never, 360; and above the horizon of that place. */
  readonly az: number;
  readonly el: number;
  /** Kilometres from the Earth's centre. */
  readonly dist: number;
}

export function moonPosition(ms: number, lat: number, lon: number): MoonPosition {
  const d = daysOf(ms);
  const moon = moonOf(d);
  const [sinE, cosE] = [Math.sin(OBLIQUITY), Math.cos(OBLIQUITY)];
  const right = Math.atan2(
    Math.sin(moon.lon) * cosE - Math.tan(moon.lat) * sinE,
    Math.cos(moon.lon),
  );
  const declination = Math.asin(
    Math.sin(moon.lat) * cosE + Math.cos(moon.lat) * sinE * Math.sin(moon.lon),
  );
  const hour = (280.46 + 360.9856235 * d + lon) * RAD - right;
  const phi = lat * RAD;
  const fromCentre = Math.asin(
    Math.sin(phi) * Math.sin(declination) + Math.cos(phi) * Math.cos(declination) * Math.cos(hour),
  );
  const parallax = Math.asin((EARTH_KM / moon.dist) * Math.cos(fromCentre));
  const fromSouth = Math.atan2(
    Math.sin(hour),
    Math.cos(hour) * Math.sin(phi) - Math.tan(declination) * Math.cos(phi),
  );
  return {
    az: (fromSouth / RAD + 540) % 360,
    el: (fromCentre - parallax) / RAD,
    dist: moon.dist,
  };
}

export interface MoonIllumination {
  /** Lit share of the disc. */
  readonly fraction: number;
  /** Place in the lunation, 0 to 1: full at 0.5. */
  readonly phase: number;
  readonly waxing: boolean;
}

export function moonIllumination(ms: number): MoonIllumination {
  const d = daysOf(ms);
  const moon = moonOf(d);
  const ahead = moon.lon - sunLon(d);
  const elongation = Math.acos(Math.cos(moon.lat) * Math.cos(ahead));
  const angle = Math.atan2(
    SUN_KM * Math.sin(elongation),
    moon.dist - SUN_KM * Math.cos(elongation),
  );
  const turns = ahead / (2 * Math.PI);
  const phase = turns - Math.floor(turns);
  return { fraction: (1 + Math.cos(angle)) / 2, phase, waxing: phase < 0.5 };
}

const STEP_MS = 6 * 3_600_000;
const STEPS = 124;
const HALVINGS = 12;

/** The next one after an instant; undefined when none falls into the 31 days after it. */
export function nextFullMoon(ms: number): number | undefined {
  const isBefore = (at: number) => moonIllumination(at).phase < 0.5;
  for (let step = 0; step < STEPS; step++) {
    let from = ms + step * STEP_MS;
    let to = from + STEP_MS;
    if (!isBefore(from) || isBefore(to)) continue;
    for (let i = 0; i < HALVINGS; i++) {
      const middle = (from + to) / 2;
      if (isBefore(middle)) from = middle;
      else to = middle;
    }
    return (from + to) / 2;
  }
  return undefined;
}

/** A sign and a few words for how much is lit. */
export function moonWords({ fraction, waxing }: MoonIllumination): { glyph: string; text: string } {
  if (fraction >= 0.985) return { glyph: '○', text: t('full moon') };
  if (fraction <= 0.015) return { glyph: '●', text: t('new moon') };
  return { glyph: waxing ? '◐' : '◑', text: `${Math.round(100 * fraction)} %` };
}
