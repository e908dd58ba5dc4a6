// What the avalanche model needs of one half of a bulletin's day: a level and its critical zone.
// The map reads a row for each problem; a tour, which has room for a single one, reads them joined.
import { ALL_ASPECTS, aspMaskOf } from '../aspects.ts';
import type { HalfRatings } from '../danger/half-ratings.ts';
import { levelOf, worse } from '../danger/level-here.ts';
import type { DangerBand, ProblemZone } from '../day-file.ts';
import { boundM, type ElevationRange, hasBound } from '../elevation-range.ts';
import { FLAG, type ModelInputs } from '../inputs-row.ts';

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

/** What a half is rated with, by who tells its levels. */
interface Told {
  /** Problems that the service rates by themselves. */
  readonly core: readonly ProblemZone[];
  /** Bands whose level no such problem in them has, and the other problems there. */
  readonly bands: readonly DangerBand[];
  readonly problems: readonly ProblemZone[];
  /** All bands of the highest level. */
  readonly highest: readonly DangerBand[];
}

const ofLevel = <Rated extends DangerBand>(all: readonly Rated[], level: number | undefined) =>
  all.filter(({ lvl }) => lvl === level);

function sortOut({ bands, problems }: HalfRatings, treelineM: number): Told {
  const rated = bands.filter(({ lvl = 0 }) => lvl > 0);
  const highest = ofLevel(rated, Math.max(...rated.map(({ lvl = 0 }) => lvl)));
  const core = problems.filter(({ lvl = 0 }) => lvl > 0);
  if (!core.length) return { core, bands: rated, problems, highest };
  const left = rated.filter(
    (band) => !ofLevel(core, band.lvl).some((problem) => overlap(problem, band, treelineM)),
  );
  const others = problems.filter((problem) => !core.includes(problem));
  const there = others.filter((problem) => left.some((band) => overlap(problem, band, treelineM)));
  return { core, bands: left, problems: there, highest };
}

/** Up to three rows, the riskiest first. */
export function rowsForPeriod(ratings: HalfRatings, treelineM: number): readonly ModelInputs[] {
  const told = sortOut(ratings, treelineM);
  const { core, bands, problems, highest } = told;
  const own = (band: DangerBand) => joinedBands({ bands: [band], problems }, treelineM);
  const isQuiet = (band: DangerBand) => !problems.some((each) => overlap(each, band, treelineM));
  // Beside problems that are rated by themselves, each other level is read, if only as a band.
  const rows = distinct([
    ...core.map((problem) => coreRow(problem, treelineM)),
    ...(problems.length > 1 && bands.length
      ? problems.map((problem) => problemRow(problem, bands, treelineM))
      : joinedBands(told, treelineM)),
    ...(core.length ? bands.filter(isQuiet).flatMap(own) : []),
  ]);
  // No other row takes the place of the highest level's.
  const kept = rows.slice(0, MAX_ROWS);
  const left = highest.filter((band) => !kept.some((row) => tells(row, band, treelineM)));
  return distinct([...left.flatMap(own), ...rows].slice(0, MAX_ROWS));
}

/** All in one row, or none when there is no level. */
export function joinedRow(ratings: HalfRatings, treelineM: number): readonly ModelInputs[] {
  const told = sortOut(ratings, treelineM);
  const { core, problems, highest } = told;
  const rows = distinct([...joinedCore(core, treelineM), ...joinedBands(told, treelineM)]);
  const kept = rows.slice(0, 1);
  const isTold = highest.some((band) => kept.some((row) => tells(row, band, treelineM)));
  return isTold || !highest.length ? kept : joinedBands({ bands: highest, problems }, treelineM);
}

/** Whether a row has the level of a band somewhere in it. */
function tells(row: ModelInputs, band: DangerBand, treelineM: number): boolean {
  const { dl, ce, flags } = row;
  if (flags & FLAG.DEFAULT_L1) return band.lvl === 1;
  const zone = flags & FLAG.BELOW ? { hi: ce } : { lo: ce };
  return dl > levelOf({ lvl: band.lvl, sub: '-' }) - SAME_LEVEL && overlap(zone, band, treelineM);
}

const wetFlag = (problems: readonly ProblemZone[]) =>
  flagIf(problems.length > 0 && problems.every(isWet), FLAG.WET);

function coreRow(problem: ProblemZone, treelineM: number): ModelInputs {
  const { ce, flags } = criticalElevation(problem, treelineM);
  const caveats = flagIf(namesTreeline(problem), FLAG.TREELINE) | wetFlag([problem]);
  return rowOf(levelOf(problem), { ce, aspMask: aspMaskOf(problem.asp), flags: flags | caveats });
}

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

/** The riskiest first. */
function distinct(rows: readonly ModelInputs[]): readonly ModelInputs[] {
  const isSame = (a: ModelInputs, b: ModelInputs) =>
    a.dl === b.dl && a.ce === b.ce && a.aspMask === b.aspMask && a.flags === b.flags;
  return [...rows]
    .sort((a, b) => scoreOf(b) - scoreOf(a))
    .filter((row, i, all) => all.findIndex((other) => isSame(row, other)) === i);
}

function joinedCore(core: readonly ProblemZone[], treelineM: number): readonly ModelInputs[] {
  if (!core.length) return [];
  const dl = Math.max(...core.map(levelOf));
  const top = core.filter((problem) => dl - levelOf(problem) < SAME_LEVEL);
  const { ce, flags } = joinedElevation(top, treelineM);
  const treeline = flagIf(top.some(namesTreeline), FLAG.TREELINE);
  return [rowOf(dl, { ce, aspMask: joinedAspects(top), flags: flags | treeline | wetFlag(top) })];
}

/** Of the highest level, with the problems that reach into it. */
function joinedBands(
  { bands, problems }: Pick<Told, 'bands' | 'problems'>,
  treelineM: number,
): readonly ModelInputs[] {
  if (!bands.length) return [];
  const worst = bands.reduce(worse);
  const top = ofLevel(bands, worst.lvl);
  const here = problems.filter((each) => top.some((band) => overlap(each, band, treelineM)));
  const wet = wetFlag(here);
  if (worst.lvl === 1) {
    return [rowOf(levelOf(worst), { ...LEVEL_1_ZONE, flags: LEVEL_1_ZONE.flags | wet })];
  }
  const isOpen = !top.every(hasBound);
  const zone = joinedElevation(isOpen ? here : top, treelineM);
  // A band of all heights does not end where its problems do.
  const { ce, flags } = isOpen && zone.flags & FLAG.BELOW ? { ce: 0, flags: 0 } : zone;
  const isTreeline = isOpen ? here.some(({ lo }) => lo === 'treeline') : top.some(namesTreeline);
  const caveats = flagIf(isTreeline, FLAG.TREELINE) | wet;
  return [rowOf(levelOf(worst), { ce, aspMask: joinedAspects(here), flags: flags | caveats })];
}

/** A problem that names no aspect has them all. */
const joinedAspects = (problems: readonly ProblemZone[]) =>
  problems.reduce((mask, { asp }) => mask | aspMaskOf(asp), 0) || ALL_ASPECTS;

/** From the lowest start of a zone up, or else down from the highest end. Zones that meet lie at every height. */
function joinedElevation(zones: readonly ElevationRange[], treelineM: number) {
  const starts = zones.map(({ lo }) => boundM(lo, treelineM)).filter((m) => m !== undefined);
  const lowest = Math.min(...starts);
  const ends = zones
    .filter(({ lo }) => lo == null)
    .map(({ hi }) => boundM(hi, treelineM) ?? Number.POSITIVE_INFINITY);
  const highest = Math.max(...ends);
  if (!zones.length || highest >= lowest || highest === Number.POSITIVE_INFINITY) {
    return { ce: 0, flags: 0 };
  }
  return starts.length ? { ce: lowest, flags: 0 } : { ce: highest, flags: FLAG.BELOW };
}
