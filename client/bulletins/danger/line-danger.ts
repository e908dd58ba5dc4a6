// How much of a sampled line lies at each danger level.

import { greatCircleM } from '../../geo/great-circle.ts';
import { ASPECTS, octantOf } from '../aspects.ts';
import type { AvalancheDayFile, SubLevel } from '../day-file.ts';
import { LEVEL_NAMES } from './danger-scale.ts';
import { levelOf, rankOf } from './level-here.ts';
import { type DangerOptions, dangerAt, type RatedPoint } from './point-danger.ts';
import { type RegionIndex, type RegionRecord, regionAt } from './region-index.ts';

type Column = ArrayLike<number | null | undefined>;

/** One list for each quantity, sample by sample. */
export interface LineSamples {
  readonly lon: ArrayLike<number>;
  readonly lat: ArrayLike<number>;
  /** Metres above the sea. */
  readonly h?: Column | null;
  /** The way the slope faces, degrees clockwise from north. */
  readonly aspect?: Column | null;
  /** The regions that may hold each sample, for whoever asks about the same line more than once. */
  readonly near?: readonly (readonly RegionRecord[])[];
  /** Metres along the line; without them the way over ground is worked out. */
  readonly s?: ArrayLike<number> | null;
}

export interface LineOptions extends DangerOptions {
  /** Whether the step from sample i - 1 to sample i counts. */
  keep?(i: number): boolean;
  /** The share of the rated line from which a level can be the dominant one. */
  readonly minShare?: number;
}

export interface Part {
  readonly m: number;
  readonly share: number;
}

export interface DominantLevel {
  readonly level: number;
  readonly share: number;
  /** The lowest and the highest place at this level, metres. */
  readonly lo: number | null;
  readonly hi: number | null;
}

/** Lengths are metres. */
export interface LineDanger {
  readonly total: number;
  readonly rated: number;
  /** By danger level, 0 to 5. */
  readonly byLevel: readonly number[];
  readonly share: readonly number[];
  readonly unrated: {
    readonly outside: number;
    readonly noBulletin: number;
    readonly needElev: number;
  };
  /** Some of it lies where there is neither a service's level nor our estimate. */
  readonly isPartUnrated: boolean;
  /** The highest that a service gives. */
  readonly maxLevel: number | null;
  /** By danger level: its highest sub-level that the line meets. */
  readonly subs: readonly (SubLevel | undefined)[];
  /** Our own, where no service rates the line: null unless it is higher than `maxLevel`. */
  readonly estimate: number | null;
  /** Inside the zone of any problem, and what its places face. None where a preview has levels alone for some of it. */
  readonly core: Part & { readonly aspects: readonly string[] };
  readonly problems: Readonly<Record<string, Part>>;
  readonly regions: readonly string[];
  /** The highest level with a fair share of the line. */
  readonly dominant: DominantLevel | null;
}

const UNRATED = {
  outside: 'outside',
  'no-bulletin': 'noBulletin',
  'need-elev': 'needElev',
} as const;

interface LevelTally {
  m: number;
  lo: number;
  hi: number;
}

export function lineDanger(
  daily: AvalancheDayFile | null | undefined,
  index: RegionIndex,
  samples: LineSamples,
  options: LineOptions = {},
): LineDanger {
  const weights = weightsM(samples, options.keep);
  const levels = LEVEL_NAMES.map(
    (): LevelTally => ({
      m: 0,
      lo: Number.POSITIVE_INFINITY,
      hi: Number.NEGATIVE_INFINITY,
    }),
  );
  const unrated = { outside: 0, noBulletin: 0, needElev: 0 };
  const problemsM = new Map<string, number>();
  const regions = new Set<string>();
  let maxLevel: number | null = null;
  const subs: (SubLevel | undefined)[] = [];
  let estimate = 0;
  let isPartUnrated = false;
  let coreM = 0;
  let areZonesMissing = false;
  let facing = 0;

  weights.forEach((weightM, i) => {
    const aspect = samples.aspect?.[i];
    const elev = samples.h?.[i];
    const near = samples.near?.[i];
    const at = { lon: samples.lon[i], lat: samples.lat[i], elev, aspect, near };
    const danger = dangerAt(daily, index, at, options);
    // Beside a border, the level may be that of the region beyond.
    for (const id of [regionAt(index, at.lon, at.lat)?.id, danger.region]) if (id) regions.add(id);
    if (danger.status === 'no-bulletin') {
      estimate = Math.max(estimate, danger.estimate ?? 0);
      isPartUnrated ||= !danger.estimate;
    }
    if (danger.status !== 'ok') {
      unrated[UNRATED[danger.status]] += weightM;
      return;
    }
    const level = Number(danger.level);
    maxLevel = Math.max(level, maxLevel ?? 0);
    const sub = danger.sub ?? undefined;
    if (!(level in subs) || levelOf({ sub }) > levelOf({ sub: subs[level] })) subs[level] = sub;
    if (!weightM) return; // of a way down, say, where the climb alone counts
    tally(levels[level], weightM, elev);
    areZonesMissing ||= danger.outlook && !danger.problems.length;
    if (danger.core) {
      coreM += weightM;
      facing |= octantOf(aspect)?.bit ?? 0;
    }
    for (const type of zonesHere(danger)) {
      problemsM.set(type, (problemsM.get(type) ?? 0) + weightM);
    }
  });

  const level = maxLevel ?? 0;
  const ratedM = sum(levels.map(({ m }) => m));
  const shareOf = (m: number) => (ratedM > 0 ? m / ratedM : 0);
  const part = (m: number): Part => ({ m, share: shareOf(m) });
  return {
    total: sum(weights),
    rated: ratedM,
    byLevel: levels.map(({ m }) => m),
    share: levels.map(({ m }) => shareOf(m)),
    unrated,
    isPartUnrated,
    maxLevel,
    subs,
    estimate: estimate > rankOf({ level, sub: subs[level] }) ? estimate : null,
    core: {
      ...part(areZonesMissing ? 0 : coreM),
      aspects: ASPECTS.filter((_, i) => facing & (1 << i)),
    },
    problems: Object.fromEntries([...problemsM].map(([type, m]) => [type, part(m)])),
    regions: [...regions],
    dominant: dominantOf(levels, ratedM, options.minShare),
  };
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

/** Every problem counts once, though a bulletin may list it for each half of the day. */
const zonesHere = ({ problems }: RatedPoint) =>
  new Set(problems.filter(({ inZone }) => inZone).map(({ type }) => type ?? 'unspecified'));

/** Half of each step that counts belongs to each of its ends. */
function weightsM({ lon, lat, s }: LineSamples, keep: LineOptions['keep']): number[] {
  const weights = new Array<number>(lon.length).fill(0);
  for (let i = 1; i < lon.length; i++) {
    if (keep && !keep(i)) continue;
    const stepM = s ? s[i] - s[i - 1] : greatCircleM(lon[i - 1], lat[i - 1], lon[i], lat[i]);
    weights[i - 1] += Math.max(0, stepM) / 2;
    weights[i] += Math.max(0, stepM) / 2;
  }
  return weights;
}

function tally(level: LevelTally, weightM: number, elevM: number | null | undefined): void {
  level.m += weightM;
  if (typeof elevM === 'number' && Number.isFinite(elevM)) {
    level.lo = Math.min(level.lo, elevM);
    level.hi = Math.max(level.hi, elevM);
  }
}

function dominantOf(
  levels: readonly LevelTally[],
  ratedM: number,
  minShare = 0.1,
): DominantLevel | null {
  if (!(ratedM > 0)) return null;
  const level = levels.findLastIndex(({ m }) => m / ratedM >= minShare);
  if (level < 0) return null;
  const { m, lo, hi } = levels[level];
  return {
    level,
    share: m / ratedM,
    lo: Number.isFinite(lo) ? lo : null,
    hi: Number.isFinite(hi) ? hi : null,
  };
}

/** The steps of `lineDanger` that climb, or with `dir` -1 descend. */
export const climbMask =
  (h: Column, dir: 1 | -1 = 1) =>
  (i: number): boolean =>
    (Number(h[i] ?? Number.NaN) - Number(h[i - 1] ?? Number.NaN)) * dir > 0;
