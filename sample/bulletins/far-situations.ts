// The danger beyond the detailed regions. Those of a service in one situation share a bulletin.
import { grain, noise } from '../ground/noise.ts';
import { dayNumber } from '../snow/weather.ts';
import { FAR_REGIONS, type FarRegion, type FarService } from './far-regions.ts';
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
  /** Tells apart those that are alike otherwise. */
  readonly part: string;
}

function headline(level: FarSituation['level'], languages: readonly string[]): FarSituation['hl'] {
  const texts: Readonly<Record<string, string>> = level === 1 ? QUIET : SAID[level].hl;
  return Object.fromEntries(languages.map((lang) => [lang, texts[lang]]));
}

/** Services with many regions write for a degree of longitude at a time, and in these languages. */
const PART_DEG = 1;
const LANGUAGES = ['de', 'en', 'it'];

/** `usual` is the day's level where the sample has its detailed ground. */
export function farSituations(
  day: string,
  usual: number,
  regions: readonly FarRegion[] = FAR_REGIONS,
): FarSituation[] {
  const found = new Map<string, FarSituation & { regions: string[] }>();
  const hasMany = regions.length > FAR_REGIONS.length;
  for (const { id, service, at } of regions) {
    const x = (at[0] - DRIFT_DEG * dayNumber(day)) / LENGTH.lon;
    const luck = SPREAD * noise(x, at[1] / LENGTH.lat, 5);
    const level = Math.min(4, Math.max(1, Math.round(usual + luck))) as FarSituation['level'];
    const chance = grain(Math.round(100 * at[0]), Math.round(100 * at[1]), 3);
    const splitM = level > 1 ? SPLITS_M[Math.floor(SPLITS_M.length * chance)] : 0;
    const part = hasMany ? `-${Math.floor(at[0] / PART_DEG)}` : '';
    const key = `${service} ${level} ${splitM}${part}`;
    const hl = headline(level, hasMany ? LANGUAGES : [LANGUAGE[service]]);
    const situation = found.get(key) ?? { service, level, splitM, hl, regions: [], part };
    situation.regions.push(id);
    found.set(key, situation);
  }
  return [...found.values()];
}
