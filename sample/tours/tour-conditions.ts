// What a day brings to each tour: its snow, and how its line meets the day's avalanche problems.

import { ASPECTS } from '../../client/bulletins/aspects.ts';
import { inProblemZone, levelAt } from '../../client/bulletins/danger/point-danger.ts';
import { treelineOf } from '../../client/bulletins/danger/region-index.ts';
import type { AvalancheDayFile } from '../../client/bulletins/day-file.ts';
import { ratingBulletin } from '../../client/bulletins/region-bulletin.ts';
import { dayFile, emptyDay } from '../bulletins/day-file.ts';
import { snowDepthCm } from '../snow/snow-cover.ts';
import { dayNumber } from '../snow/weather.ts';
import type { DrawnTour } from './finder-tables.ts';
import { type Profile, regions, type Spot, STEP_M } from './tour-profile.ts';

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

const STEEP_DEG = 30;
/** So much lies where one skis. */
const SKIABLE_CM = 15;
const LONGEST_CARRY_M = 3000;
/** Steep metres in a problem's midst that a day's level allows. */
const ALLOWED_M: Readonly<Record<number, number>> = { 1: 9000, 2: 4000, 3: 1500, 4: 500, 5: 0 };

const mean = (values: readonly number[]) =>
  values.reduce((sum, value) => sum + value, 0) / Math.max(1, values.length);

type Danger = Pick<Conditions, 'level' | 'src' | 'coreM'>;

interface Met {
  readonly level: number;
  readonly isRated: boolean;
  /** In the midst of a problem. */
  readonly isCore: boolean;
}

/** At the worst hour of the day. Where no bulletin rates a region, the forecast's estimate stands in. */
function dangerHere(daily: AvalancheDayFile, { region = '', heightM, octant }: Spot): Met | null {
  const treeline = treelineOf(regions.byId.get(region));
  const bulletin = ratingBulletin(daily, region);
  if (bulletin) {
    const { level } = levelAt(bulletin, heightM, { treeline });
    const isCore = bulletin.problems?.some(
      (problem) =>
        problem.type !== 'favourable_situation' &&
        inProblemZone(problem, heightM, 45 * octant, treeline),
    );
    return { level: level ?? 0, isRated: true, isCore: isCore ?? false };
  }
  const estimate = daily.estimates?.[region];
  if (!estimate) return null;
  const { dl = 2, ce = 0, asp = [] } = estimate;
  const isCore = heightM >= ce && asp.includes(ASPECTS[octant]);
  return { level: Math.round(dl), isRated: false, isCore };
}

/** Of all regions that the line crosses, the highest level counts. */
function dangerOn({ profile }: DrawnTour, daily: AvalancheDayFile): Danger {
  const here = (spot: Spot) => dangerHere(daily, spot);
  const met = [...profile.up, ...profile.down].flatMap((spot) => here(spot) ?? []);
  if (!met.length) return { level: null, src: 'none', coreM: null };
  const level = Math.max(...met.map((each) => each.level));
  const isRated = met.some((each) => each.isRated && each.level === level);
  const steep = profile.down.filter(({ slopeDeg }) => slopeDeg >= STEEP_DEG);
  return {
    level,
    src: isRated ? 'bulletin' : 'estimate',
    coreM: STEP_M * steep.filter((spot) => here(spot)?.isCore).length,
  };
}

/** `isRated`: the day has a file of bulletins, which our own estimates come with. */
export function conditionsOn(
  day: string,
  isRated: boolean,
): (tour: DrawnTour, twin?: string) => Conditions {
  const n = dayNumber(day);
  const daily = isRated ? dayFile(day) : emptyDay(day);
  // Copies of a tour share its profile.
  const known = new Map<Profile, Conditions>();
  const rate = (tour: DrawnTour): Conditions => {
    const { up, down } = tour.profile;
    // As the map's own change shows it: settled, not as it fell.
    const gained = (days: number) =>
      Math.round(
        mean(down.map((spot) => Math.max(0, snowDepthCm(spot, n) - snowDepthCm(spot, n - days)))),
      );
    const depthCm = Math.round(mean(down.map((spot) => snowDepthCm(spot, n))));
    const evenCm = mean(
      down.map(({ heightM }) => snowDepthCm({ heightM, oldShare: 1, newShare: 1 }, n)),
    );
    const firstSnow = up.findIndex((spot) => snowDepthCm(spot, n) >= SKIABLE_CM);
    const carryM = STEP_M * (firstSnow < 0 ? up.length : firstSnow);
    const danger = dangerOn(tour, daily);
    const { level, coreM } = danger;
    const isFiltered = level !== null && (coreM ?? 0) > ALLOWED_M[level];
    const isBare = carryM > LONGEST_CARRY_M;
    const new3Cm = gained(3);
    const vsCm = Math.round(depthCm - evenCm);
    const snow = 1.1 * new3Cm + Math.min(depthCm, 240) / 10 + vsCm / 5;
    // The best snow makes up for one level at most, and never for a high one.
    const dangerPoints = 3 * (level ?? 3) ** 2;
    const points = 55 + snow - carryM / 100 - (coreM ?? 300) / 50 - dangerPoints;
    return {
      ...danger,
      st: isFiltered ? 'avalanche' : isBare ? 'too little snow' : 'listed',
      score: Math.round(10 * Math.min(99, Math.max(1, points))) / 10,
      new1Cm: gained(1),
      new3Cm,
      new5Cm: gained(5),
      depthCm,
      carryM,
      vsCm,
      steepShare:
        down.filter(({ slopeDeg }) => slopeDeg >= STEEP_DEG).length / Math.max(1, down.length),
    };
  };
  return (tour, twin) => {
    const on = known.get(tour.profile) ?? rate(tour);
    known.set(tour.profile, on);
    return twin && on.st === 'listed' ? { ...on, st: `near-duplicate of ${twin}` } : on;
  };
}

/** As the rankings' indexes say it. */
export function bulletinStatus(day: string, isRated: boolean): string {
  if (!isRated) return 'none';
  const answers = Object.values(dayFile(day).coverage ?? {});
  const services = answers.filter(({ status }) => status === 'ok').length;
  return `bulletins from ${services} services`;
}
