// The danger beyond the detailed regions. Those of a service in one situation share a bulletin.
import { grain, noise } from '../ground/noise.ts';
import { dayNumber } from '../snow/weather.ts';
import { FAR_REGIONS, type FarService } from './far-regions.ts';
import { QUIET, SAID } from './texts.ts';

const LANGUAGE: Readonly<Record<FarService, string>> = {
  'AT-S': 'de',
  'CH-S': 'de',
  'DE-S': 'de',
  'IT-S': 'it',
  'FR-S': 'fr',
  'ES-S': 'es',
  'SI-S': 'en',
};

/** How many levels the weather makes of a place's luck, and how far that drifts eastward in a day. */
const SPREAD = 2.6;
const DRIFT_DEG = 1.3;
/** Degrees over which it changes. */
const LENGTH = { lon: 2.5, lat: 1.2 };
const SPLITS_M = [1800, 2000, 2200, 2400];

export interface FarSituation {
  readonly service: FarService;
  readonly level: 1 | 2 | 3 | 4;
  /** Below it the danger is a level lower. */
  readonly splitM: number;
  readonly hl: Readonly<Record<string, string>>;
  readonly regions: readonly string[];
}

function headline(service: FarService, level: FarSituation['level']): FarSituation['hl'] {
  const texts: Readonly<Record<string, string>> = level === 1 ? QUIET : SAID[level].hl;
  const lang = LANGUAGE[service];
  return { [lang]: texts[lang] };
}

/** `usual` is the day's level where the sample has its detailed ground. */
export function farSituations(day: string, usual: number): FarSituation[] {
  const found = new Map<string, FarSituation & { regions: string[] }>();
  for (const { id, service, at } of FAR_REGIONS) {
    const x = (at[0] - DRIFT_DEG * dayNumber(day)) / LENGTH.lon;
    const luck = SPREAD * noise(x, at[1] / LENGTH.lat, 5);
    const level = Math.min(4, Math.max(1, Math.round(usual + luck))) as FarSituation['level'];
    const chance = grain(Math.round(100 * at[0]), Math.round(100 * at[1]), 3);
    const splitM = level > 1 ? SPLITS_M[Math.floor(SPLITS_M.length * chance)] : 0;
    const key = `${service} ${level} ${splitM}`;
    const hl = headline(service, level);
    const situation = found.get(key) ?? { service, level, splitM, hl, regions: [] };
    situation.regions.push(id);
    found.set(key, situation);
  }
  return [...found.values()];
}
