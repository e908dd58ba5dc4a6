// The danger that a region's bulletin gives for one place.
import { octantOf } from '../aspects.ts';
import type {
  AvalancheDayFile,
  Bulletin,
  DangerBand,
  ElevationBound,
  PeriodKey,
  ProblemZone,
  SubLevel,
} from '../day-file.ts';
import { edgesOf, mayHold } from '../elevation-range.ts';
import { regionRows } from '../inputs/bulletin-inputs.ts';
import { isInPeriod, otherHalf, periodKey } from '../issue/period.ts';
import { ratingBulletin } from '../region-bulletin.ts';
import type { Period } from '../selected-state.ts';
import { kindOf } from '../sentences/rule-line.ts';
import { type PeriodBand, ratingsIn } from './half-ratings.ts';
import { bandHere, levelOf, rankOf, type SignedLevel, worse } from './level-here.ts';
import {
  type RegionIndex,
  type RegionRecord,
  regionName,
  regionsNear,
  treelineOf,
} from './region-index.ts';

/** `zM` is NaN where no elevation is known: then only bands without bounds answer. */
export const bandAt = (
  bands: readonly DangerBand[] | null | undefined,
  zM: number,
  treelineM: number,
): DangerBand | null => bandHere(bands ?? [], [], zM, treelineM);

export interface LevelAnswer {
  readonly level: number | null;
  readonly band: DangerBand | null;
  /** The half of the day that it was read from. */
  readonly period: PeriodKey | null;
  /** The day is split and the asked half is not there: this is the more dangerous one. */
  readonly periods: boolean;
  /** The band ends at the treeline. */
  readonly treeline: boolean;
}

interface Ratings {
  readonly bands: readonly PeriodBand[];
  /** Those that the service rates by themselves. */
  readonly problems: readonly PeriodBand[];
}

function levelsIn(bulletin: Bulletin, asked: PeriodKey | null): Ratings {
  const { bands, problems } = ratingsIn(bulletin, asked);
  const rated = problems.filter(({ lvl }) => Number.isFinite(lvl));
  return { bands, problems: rated.map(({ per = 'all_day', ...band }) => ({ ...band, per })) };
}

/** `period` is the page's word or the file's key; `treeline` is metres, NaN for not known. */
export function levelAt(
  bulletin: Bulletin,
  zM: number,
  { period, treeline }: { readonly period?: string | null; readonly treeline: number },
): LevelAnswer {
  const asked = periodKey(period);
  const { bands, problems } = levelsIn(bulletin, asked);
  const band = bandHere<PeriodBand>(bands, problems, zM, treeline);
  return {
    level: band && (band.lvl ?? 0),
    band,
    period: band?.per ?? null,
    periods: bands.length > 0 && !bands.some(({ per }) => per === 'all_day' || per === asked),
    treeline: band?.lo === 'treeline' || band?.hi === 'treeline',
  };
}

/** Anywhere from the valley up to a height: levels change at bounds alone. Null where nobody rates the region. */
export function highestUpTo(
  bulletin: Bulletin,
  topM: number,
  asked: { readonly period?: string | null; readonly treeline: number },
): DangerBand | null {
  const { bands, problems } = levelsIn(bulletin, periodKey(asked.period));
  const edges = edgesOf([...bands, ...problems], asked.treeline);
  const met = edges
    .filter((metres) => metres <= topM)
    .flatMap((metres) => bandHere(bands, problems, metres, asked.treeline) ?? []);
  return met.length ? met.reduce(worse) : null;
}

export interface HalfLevel extends SignedLevel {
  /** Null where the other half of the day has the same. */
  readonly half: Period | null;
}

/**
 * What the shown half of the day has, and the other one where its danger is greater, in the order of the day: whoever
 * sets out in the morning is still there in the afternoon. At a height, or with NaN in the region as a whole. `other`
 * is what speaks for the other half.
 */
export function levelsOfDay(
  bulletin: Bulletin,
  other: Bulletin | null | undefined,
  zM: number,
  { period, treeline }: { readonly period: Period; readonly treeline: number },
): readonly HalfLevel[] {
  const bandIn = (from: Bulletin, half: Period) => {
    if (Number.isFinite(zM)) return levelAt(from, zM, { period: half, treeline }).band;
    const { bands, problems } = levelsIn(from, periodKey(half));
    const all = [...bands, ...problems];
    return all.length ? all.reduce(worse) : null;
  };
  const here = bandIn(bulletin, period);
  const there = other ? bandIn(other, otherHalf(period)) : null;
  const rise = there ? levelOf(there) - (here ? levelOf(here) : 0) : 0;
  const named = (band: DangerBand | null, half: Period): HalfLevel[] =>
    band?.lvl ? [{ level: band.lvl, sub: band.sub, half: rise ? half : null }] : [];
  const shown = named(here, period);
  const worseHalf = rise > 0 ? named(there, otherHalf(period)) : [];
  return period === 'morning' ? [...shown, ...worseHalf] : [...worseHalf, ...shown];
}

/** `aspectDeg` is the way the slope faces; without it the elevation alone decides. */
export function inProblemZone(
  problem: ProblemZone,
  zM: number,
  aspectDeg: number | null | undefined,
  treelineM: number,
): boolean {
  if (!mayHold(problem, zM, treelineM)) return false;
  const octant = octantOf(aspectDeg);
  return !octant || !problem.asp?.length || problem.asp.includes(octant.name);
}

export interface PointProblem {
  readonly type?: string;
  readonly inZone: boolean;
  readonly lvl?: number;
  readonly asp?: readonly string[];
  readonly lo?: ElevationBound;
  readonly hi?: ElevationBound;
}

export interface RatedPoint {
  /** `need-elev`: the bands give no level without knowing the elevation better. */
  readonly status: 'ok' | 'need-elev';
  readonly region: string;
  readonly name: string;
  readonly level: number | null;
  readonly sub: SubLevel | null;
  readonly band: { readonly lo: ElevationBound | null; readonly hi: ElevationBound | null } | null;
  readonly period: PeriodKey | null;
  readonly periods: boolean;
  /** Metres, where the band used ends at the treeline. */
  readonly treeline: number | null;
  /** The place lies in the zone of a problem. */
  readonly core: boolean;
  readonly problems: readonly PointProblem[];
  readonly max: number | undefined;
  readonly bulletin: Bulletin;
  readonly outlook: boolean;
  readonly pub: string | undefined;
  readonly from: string | undefined;
  readonly to: string | undefined;
  /** The service's own page for the day. */
  readonly link: string | null;
  readonly src: string;
}

export type PointDanger =
  | { readonly status: 'outside'; readonly region: null; readonly level: null }
  | {
      readonly status: 'no-bulletin';
      readonly region: string;
      readonly name: string;
      readonly level: null;
      /** Our own level, which stands in for a service's; null for none. */
      readonly estimate: number | null;
    }
  | RatedPoint;

export interface DangerPlace {
  readonly lon: number;
  readonly lat: number;
  /** Metres above the sea; `h` stands in for `elev`. */
  readonly elev?: number | null;
  readonly h?: number | null;
  /** The way the slope faces, degrees clockwise from north. */
  readonly aspect?: number | null;
  /** The regions that may hold it, where that is known. */
  readonly near?: readonly RegionRecord[];
}

export interface DangerOptions {
  readonly period?: string | null;
  /** Metres. Without it the region's own treeline counts. */
  readonly treeline?: number | null;
  readonly lang?: string;
}

const finite = (value: number | null | undefined) => (Number.isFinite(value) ? value : undefined);

/** Of all regions that may hold the place, the highest level counts, and the problems of each. */
export function dangerAt(
  daily: AvalancheDayFile | null | undefined,
  index: RegionIndex,
  at: DangerPlace,
  options: DangerOptions = {},
): PointDanger {
  const near = at.near ?? regionsNear(index, at.lon, at.lat);
  const found = near.map((region) => dangerIn(region, daily, at, options));
  if (!found.length) return { region: null, status: 'outside', level: null };
  const worst = found.reduce(worseDanger);
  if (found.length === 1 || !('problems' in worst)) return worst;
  const problems = found.flatMap((each) => ('problems' in each ? each.problems : []));
  return { ...worst, problems, core: problems.some(({ inZone }) => inZone) };
}

const rankAt = (danger: PointDanger): number | null =>
  danger.level === null ? null : rankOf({ level: danger.level, sub: danger.sub ?? undefined });

/** Where nobody rates the first, it stays unknown, and no lower level takes the place of our estimate. */
function worseDanger(a: PointDanger, b: PointDanger): PointDanger {
  const known = a.status === 'no-bulletin' ? a.estimate : rankAt(a);
  const there = rankAt(b);
  return known !== null && there !== null && there > known ? b : a;
}

function dangerIn(
  region: RegionRecord,
  daily: AvalancheDayFile | null | undefined,
  at: DangerPlace,
  { period, treeline, lang = 'en' }: DangerOptions,
): PointDanger {
  const { id } = region;
  const name = regionName(region, lang);
  const bulletin = ratingBulletin(daily, id);
  const treelineM = finite(treeline) ?? treelineOf(region);
  const zM = at.elev ?? at.h ?? Number.NaN;
  const found = bulletin && levelAt(bulletin, zM, { period, treeline: treelineM });
  // Level 0 is a service's word for no rating.
  if (!found || found.level === 0) {
    const [row] = regionRows(daily, id, { period });
    const estimate = row?.src === 'estimate' ? Math.round(row.dl) : null;
    return { region: id, name, status: 'no-bulletin', level: null, estimate };
  }

  const { band } = found;
  const asked = periodKey(period);
  const problems = (bulletin.problems ?? [])
    .filter((problem) => isInPeriod(problem.per, asked) && kindOf(problem) !== 'info')
    .map((problem) => {
      const { type, lvl, asp, lo, hi } = problem;
      const inZone = inProblemZone(problem, zM, at.aspect, treelineM);
      return { type, inZone, lvl, asp, lo, hi };
    });
  const links = daily?.sources?.[bulletin.src]?.links;
  const { src, max, outlook, pub, from, to } = bulletin;
  return {
    region: id,
    name,
    status: found.level === null ? 'need-elev' : 'ok',
    level: found.level,
    sub: band?.sub ?? null,
    band: band && { lo: band.lo ?? null, hi: band.hi ?? null },
    period: found.period,
    periods: found.periods,
    treeline: found.treeline ? treelineM : null,
    core: problems.some(({ inZone }) => inZone),
    problems,
    max,
    bulletin,
    outlook: Boolean(outlook),
    pub,
    from,
    to,
    link: (links?.[lang] ?? links?.en)?.replace('{day}', daily?.day ?? '') ?? null,
    src,
  };
}
