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
import { hasBound, holdsElevation } from '../elevation-range.ts';
import { isInPeriod, periodKey } from '../issue/period.ts';
import { ratingBulletin } from '../region-bulletin.ts';
import { TREELINE } from './danger-scale.ts';
import { type RegionIndex, regionAt, regionName } from './region-index.ts';

/** `zM` is NaN where no elevation is known: then only a band without bounds answers. */
export function bandAt(
  bands: readonly DangerBand[] | null | undefined,
  zM: number,
  treelineM: number,
): DangerBand | null {
  if (bands?.length === 1 && !hasBound(bands[0])) return bands[0];
  if (!Number.isFinite(zM)) return null;
  return bands?.find((band) => holdsElevation(band, zM, treelineM)) ?? null;
}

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

const answer = (band: DangerBand | null, period: PeriodKey | null, periods: boolean) => ({
  level: band && (band.lvl ?? 0),
  band,
  period,
  periods,
  treeline: band?.lo === 'treeline' || band?.hi === 'treeline',
});

/** `period` is the page's word or the file's key; `treeline` is metres, NaN for not known. */
export function levelAt(
  { danger = {} }: Bulletin,
  zM: number,
  { period, treeline }: { readonly period?: string | null; readonly treeline: number },
): LevelAnswer {
  const asked = periodKey(period);
  for (const key of [asked, 'all_day'] as const) {
    if (key && danger[key]) return answer(bandAt(danger[key], zM, treeline), key, false);
  }
  const halves = (['earlier', 'later'] as const)
    .filter((key) => danger[key])
    .map((key) => answer(bandAt(danger[key], zM, treeline), key, true));
  if (!halves.length) return answer(null, null, false);
  // One half without a level could be the worse one.
  if (halves.some(({ level }) => level === null)) return answer(null, null, true);
  return halves.reduce((worse, half) => (Number(half.level) > Number(worse.level) ? half : worse));
}

/** `aspectDeg` is the way the slope faces; without it the elevation alone decides. */
export function inProblemZone(
  problem: ProblemZone,
  zM: number,
  aspectDeg: number | null | undefined,
  treelineM: number,
): boolean {
  if (!holdsElevation(problem, zM, treelineM)) return false;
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
}

export interface DangerOptions {
  readonly period?: string | null;
  /** Metres. Without it the region's own treeline counts. */
  readonly treeline?: number | null;
  readonly lang?: string;
}

const finite = (value: number | null | undefined) => (Number.isFinite(value) ? value : undefined);

export function dangerAt(
  daily: AvalancheDayFile | null | undefined,
  index: RegionIndex,
  at: DangerPlace,
  { period, treeline, lang = 'en' }: DangerOptions = {},
): PointDanger {
  const region = regionAt(index, at.lon, at.lat);
  if (!region) return { region: null, status: 'outside', level: null };
  const named = { region: region.id, name: regionName(region, lang) };
  const bulletin = ratingBulletin(daily, region.id);
  if (!bulletin) return { ...named, status: 'no-bulletin', level: null };

  const treelineM = finite(treeline) ?? finite(region.props.tl) ?? TREELINE;
  const zM = at.elev ?? at.h ?? Number.NaN;
  const found = levelAt(bulletin, zM, { period, treeline: treelineM });
  const { band } = found;
  const asked = periodKey(period);
  const problems = (bulletin.problems ?? [])
    .filter(({ per }) => isInPeriod(per, asked))
    .map((problem) => {
      const { type, lvl, asp, lo, hi } = problem;
      const inZone = inProblemZone(problem, zM, at.aspect, treelineM);
      return { type, inZone, lvl, asp, lo, hi };
    });
  const links = daily?.sources?.[bulletin.src]?.links;
  const { src, max, outlook, pub, from, to } = bulletin;
  return {
    ...named,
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
