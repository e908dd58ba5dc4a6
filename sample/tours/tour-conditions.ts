// What a day brings to each tour: its snow, and how its line meets the day's avalanche problems.

import { indexRegions, regionAt } from '../../client/bulletins/danger/region-index.ts';
import type { AvalancheDayFile, ElevationBound } from '../../client/bulletins/day-file.ts';
import { ratingBulletin } from '../../client/bulletins/region-bulletin.ts';
import { dayFile } from '../bulletins/day-file.ts';
import { REGIONS } from '../bulletins/regions.ts';
import { snowDepthCm } from '../snow/snow-cover.ts';
import { dayNumber, newSnowCm } from '../snow/weather.ts';
import type { DrawnTour } from './finder-tables.ts';
import { type Spot, STEP_M } from './tour-profile.ts';

export interface Conditions {
  /** "listed", or why the tour is not. */
  readonly st: string;
  readonly score: number;
  readonly level: number | null;
  readonly src: 'bulletin' | 'estimate' | 'none';
  /** Metres of steep ground where the day's problems lie. */
  readonly coreM: number | null;
  readonly new1Cm: number;
  readonly new3Cm: number;
  readonly new5Cm: number;
  readonly depthCm: number;
  readonly carryM: number;
  /** Against level ground of the same height. */
  readonly vsCm: number;
  readonly steepShare: number;
}

const OCTANTS = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'];
const STEEP_DEG = 30;
/** So much lies where one skis. */
const SKIABLE_CM = 15;
const LONGEST_CARRY_M = 3000;
/** Steep metres in a problem's midst that a day's level allows. */
const ALLOWED_M: Readonly<Record<number, number>> = { 1: 9000, 2: 4000, 3: 1100, 4: 250, 5: 0 };
const TREELINE_M = 2050;

const regions = indexRegions(REGIONS);
const metres = (bound: ElevationBound | undefined, without: number) =>
  bound === 'treeline' ? TREELINE_M : (bound ?? without);

const mean = (values: readonly number[]) =>
  values.reduce((sum, value) => sum + value, 0) / Math.max(1, values.length);

type Danger = Pick<Conditions, 'level' | 'src' | 'coreM'>;

/** A day without a bulletin of its own has the forecast's estimate. */
function dangerOn(tour: DrawnTour, daily: AvalancheDayFile, hasBulletins: boolean): Danger {
  const { top } = tour.tour;
  const region = regionAt(regions, top.lon, top.lat);
  const bulletin = region && ratingBulletin(daily, region.id);
  const heightM = Math.max(...tour.profile.up.map((spot) => spot.heightM));
  const reaches = ({ lo, hi }: { lo?: ElevationBound; hi?: ElevationBound }) =>
    heightM >= metres(lo, 0) && heightM < metres(hi, 9000);
  if (!region) return { level: null, src: 'none', coreM: null };
  if (!bulletin) {
    const estimate = daily.estimates?.[region.id];
    if (!estimate) return { level: null, src: 'none', coreM: null };
    const zone = { asp: estimate.asp, lo: estimate.ce };
    const level = Math.round(estimate.dl ?? 2);
    return { level, src: 'estimate', coreM: steepIn(tour.profile.down, [zone]) };
  }
  const bands = Object.values(bulletin.danger ?? {})
    .flat()
    .filter(reaches);
  return {
    level: Math.max(...bands.map(({ lvl = 0 }) => lvl)),
    src: hasBulletins ? 'bulletin' : 'estimate',
    coreM: steepIn(
      tour.profile.down,
      (bulletin.problems ?? []).filter(({ type }) => type !== 'favourable_situation'),
    ),
  };
}

interface Zone {
  readonly asp?: readonly string[];
  readonly lo?: ElevationBound;
  readonly hi?: ElevationBound;
}

function steepIn(down: readonly Spot[], zones: readonly Zone[]): number {
  const lies = ({ heightM, slopeDeg, octant }: Spot) =>
    slopeDeg >= STEEP_DEG &&
    zones.some(
      ({ asp, lo, hi }) =>
        (!asp?.length || asp.includes(OCTANTS[octant])) &&
        heightM >= metres(lo, 0) &&
        heightM < metres(hi, 9000),
    );
  return STEP_M * down.filter(lies).length;
}

export function conditionsOn(
  day: string,
  hasBulletins: boolean,
): (tour: DrawnTour, twin?: string) => Conditions {
  const n = dayNumber(day);
  const daily = dayFile(day);
  return (tour, twin) => {
    const { up, down } = tour.profile;
    const fallen = (days: number) =>
      Math.round(
        mean(
          down.map(({ heightM, newShare }) =>
            Array.from({ length: days }, (_, ago) => newSnowCm(n - ago, heightM)).reduce(
              (sum, cm) => sum + cm * newShare,
              0,
            ),
          ),
        ),
      );
    const depthCm = Math.round(mean(down.map((spot) => snowDepthCm(spot, n))));
    const evenCm = mean(
      down.map(({ heightM }) => snowDepthCm({ heightM, oldShare: 1, newShare: 1 }, n)),
    );
    const firstSnow = up.findIndex((spot) => snowDepthCm(spot, n) >= SKIABLE_CM);
    const carryM = STEP_M * (firstSnow < 0 ? up.length : firstSnow);
    const danger = dangerOn(tour, daily, hasBulletins);
    const { level, coreM } = danger;
    const isFiltered = level !== null && (coreM ?? 0) > ALLOWED_M[level];
    const isBare = carryM > LONGEST_CARRY_M;
    const twinReason = twin && `near-duplicate of ${twin}`;
    const new3Cm = fallen(3);
    const vsCm = Math.round(depthCm - evenCm);
    const snow = 0.7 * new3Cm + Math.min(depthCm, 240) / 10 + vsCm / 5;
    const points = 40 + snow - carryM / 100 - (coreM ?? 300) / 50 - 4 * (level ?? 3);
    return {
      ...danger,
      st: isFiltered ? 'avalanche' : isBare ? 'too little snow' : twinReason || 'listed',
      score: Math.round(10 * Math.min(99, Math.max(1, points))) / 10,
      ...{ new1Cm: fallen(1), new3Cm, new5Cm: fallen(5), depthCm, carryM },
      vsCm,
      steepShare:
        down.filter(({ slopeDeg }) => slopeDeg >= STEEP_DEG).length / Math.max(1, down.length),
    };
  };
}

/** As the rankings' indexes say it. */
export function bulletinStatus(day: string, hasBulletins: boolean): string {
  const answers = Object.values(dayFile(day).coverage ?? {});
  const services = answers.filter(({ status }) => status === 'ok').length;
  return hasBulletins ? `bulletins from ${services} services` : 'estimates only';
}
