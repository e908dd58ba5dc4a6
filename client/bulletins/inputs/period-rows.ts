// What the avalanche model needs of one half of a bulletin's day: a level and its critical zone.
// The map reads a row for each problem; a tour, which has room for a single one, reads them joined.
import { ALL_ASPECTS, aspMaskOf } from '../aspects.ts';
import { levelOf, worse } from '../danger/level-here.ts';
import type { DangerBand, ProblemZone } from '../day-file.ts';
import { boundM, type ElevationRange, hasBound } from '../elevation-range.ts';
import { FLAG, type ModelInputs } from '../inputs-row.ts';

/** The bands and problems of one period. */
export interface PeriodReading {
  readonly bands: readonly DangerBand[];
  readonly problems: readonly ProblemZone[];
}

export const MAX_ROWS = 3;
const SAME_LEVEL = 1e-9;

/** Where level 1 has no zone of its own: from west over north to south-east, above 2000 m. */
const LEVEL_1_ZONE = { ce: 2000, aspMask: 207, flags: FLAG.DEFAULT_L1 };

const isWet = ({ type }: ProblemZone) => type === 'wet_snow' || type === 'gliding_snow';
const namesTreeline = ({ lo, hi }: ElevationRange) => lo === 'treeline' || hi === 'treeline';
const flagIf = (isSet: boolean, flag: number) => (isSet ? flag : 0);

/** The riskier a row, the higher: at one level, the more ground it takes in. */
export function scoreOf(row: ModelInputs | undefined): number {
  if (!row) return Number.NEGATIVE_INFINITY;
  const groundM = row.flags & FLAG.BELOW ? row.ce : -row.ce;
  return row.dl * 1000 + groundM * 0.001;
}

function rowOf(dl: number, zone: Omit<ModelInputs, 'dl'>): ModelInputs {
  const ce = Number.isFinite(zone.ce) ? zone.ce : 0;
  return { dl, ce, aspMask: zone.aspMask, flags: zone.flags | flagIf(dl >= 5, FLAG.LEVEL5) };
}

/** The lower bound, or else the upper one, which the danger lies below. */
function criticalElevation({ lo, hi }: ElevationRange, treelineM: number) {
  const ce = boundM(lo, treelineM);
  if (ce !== undefined) return { ce, flags: 0 };
  return { ce: boundM(hi, treelineM) ?? 0, flags: flagIf(hi != null, FLAG.BELOW) };
}

/** Up to three rows, the riskiest first. */
export function rowsForPeriod(reading: PeriodReading, treelineM: number): readonly ModelInputs[] {
  const { bands, problems } = reading;
  const core = withCoreZone(problems);
  if (core.length) {
    return distinct(
      core
        .filter((problem) => levelOf(problem) > 0)
        .map((problem) => {
          const { ce, flags } = criticalElevation(problem, treelineM);
          const caveats = flagIf(namesTreeline(problem), FLAG.TREELINE) | wetFlag([problem]);
          const aspMask = aspMaskOf(problem.asp);
          return rowOf(levelOf(problem), { ce, aspMask, flags: flags | caveats });
        }),
    );
  }
  if (problems.length < 2) return joinedRow(reading, treelineM);
  const rated = bands.filter(({ lvl = 0 }) => lvl > 0);
  if (!rated.length) return [];
  return distinct(problems.map((problem) => problemRow(problem, rated, treelineM)));
}

const withCoreZone = (problems: readonly ProblemZone[]) =>
  problems.filter(({ lvl }) => Number.isFinite(lvl));

const wetFlag = (problems: readonly ProblemZone[]) =>
  flagIf(problems.length > 0 && problems.every(isWet), FLAG.WET);

/** A problem without a level of its own has that of the worst band that it reaches into. */
function problemRow(
  problem: ProblemZone,
  rated: readonly DangerBand[],
  treelineM: number,
): ModelInputs {
  const near = rated.filter((band) => overlap(band, problem, treelineM));
  const band = (near.length ? near : rated).reduce(worse);
  const wet = wetFlag([problem]);
  if (band.lvl === 1 && !hasBound(problem) && !problem.asp?.length) {
    return rowOf(levelOf(band), { ...LEVEL_1_ZONE, flags: LEVEL_1_ZONE.flags | wet });
  }
  const range = hasBound(problem) ? problem : band;
  const { ce, flags } = criticalElevation(range, treelineM);
  const treeline = flagIf((range.lo ?? range.hi) === 'treeline', FLAG.TREELINE);
  const aspMask = aspMaskOf(problem.asp);
  return rowOf(levelOf(band), { ce, aspMask, flags: flags | treeline | wet });
}

function overlap(a: ElevationRange, b: ElevationRange, treelineM: number): boolean {
  const low = ({ lo }: ElevationRange) => boundM(lo, treelineM) ?? Number.NEGATIVE_INFINITY;
  const high = ({ hi }: ElevationRange) => boundM(hi, treelineM) ?? Number.POSITIVE_INFINITY;
  return low(a) < high(b) && low(b) < high(a);
}

function distinct(rows: readonly ModelInputs[]): readonly ModelInputs[] {
  const isSame = (a: ModelInputs, b: ModelInputs) =>
    a.dl === b.dl && a.ce === b.ce && a.aspMask === b.aspMask && a.flags === b.flags;
  return [...rows]
    .sort((a, b) => scoreOf(b) - scoreOf(a))
    .filter((row, i, all) => all.findIndex((other) => isSame(row, other)) === i)
    .slice(0, MAX_ROWS);
}

/** All problems in one row, or none when there is no level. */
export function joinedRow(reading: PeriodReading, treelineM: number): readonly ModelInputs[] {
  const core = withCoreZone(reading.problems);
  const row = core.length ? joinedCore(core, treelineM) : joinedBands(reading, treelineM);
  return row && row.dl > 0 ? [row] : [];
}

function joinedCore(core: readonly ProblemZone[], treelineM: number): ModelInputs {
  const dl = Math.max(...core.map(levelOf));
  const top = core.filter((problem) => dl - levelOf(problem) < SAME_LEVEL);
  const { ce, flags } = joinedElevation(top, treelineM);
  const treeline = flagIf(top.some(namesTreeline), FLAG.TREELINE);
  return rowOf(dl, { ce, aspMask: joinedAspects(top), flags: flags | treeline | wetFlag(top) });
}

function joinedBands({ bands, problems }: PeriodReading, treelineM: number): ModelInputs | null {
  const level = Math.max(0, ...bands.map(({ lvl = 0 }) => lvl));
  const band = bands.find(({ lvl }) => lvl === level);
  if (!level || !band) return null;
  const wet = wetFlag(problems);
  if (level === 1) {
    return rowOf(levelOf(band), { ...LEVEL_1_ZONE, flags: LEVEL_1_ZONE.flags | wet });
  }
  const isOpen = !hasBound(band);
  const zone = isOpen ? joinedElevation(problems, treelineM) : criticalElevation(band, treelineM);
  // A band of all heights does not end where its problems do.
  const { ce, flags } = isOpen && zone.flags & FLAG.BELOW ? { ce: 0, flags: 0 } : zone;
  const isTreeline = isOpen ? problems.some(({ lo }) => lo === 'treeline') : namesTreeline(band);
  const caveats = flagIf(isTreeline, FLAG.TREELINE) | wet;
  return rowOf(levelOf(band), { ce, aspMask: joinedAspects(problems), flags: flags | caveats });
}

/** A problem that names no aspect has them all. */
const joinedAspects = (problems: readonly ProblemZone[]) =>
  problems.reduce((mask, { asp }) => mask | aspMaskOf(asp), 0) || ALL_ASPECTS;

/** The lowest start of a zone, or else the highest end. A zone without bounds lies at every height. */
function joinedElevation(zones: readonly ElevationRange[], treelineM: number) {
  if (!zones.length || !zones.every(hasBound)) return { ce: 0, flags: 0 };
  const starts = zones.map(({ lo }) => boundM(lo, treelineM)).filter((m) => m !== undefined);
  if (starts.length) return { ce: Math.min(...starts), flags: 0 };
  const ends = zones.map(({ hi }) => boundM(hi, treelineM) ?? 0);
  return { ce: Math.max(...ends), flags: FLAG.BELOW };
}
