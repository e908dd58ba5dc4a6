// What the avalanche model needs of one half of a bulletin's day: its levels, each with a critical zone. The worst of
// them counts for a slope, on the map and along tours alike.
import { aspMaskOf } from '../aspects.ts';
import type { HalfRatings } from '../danger/half-ratings.ts';
import { levelOf, worse } from '../danger/level-here.ts';
import type { DangerBand, ProblemZone } from '../day-file.ts';
import { boundM, type ElevationRange, hasBound, overlap } from '../elevation-range.ts';
import { FLAG, type ModelInputs } from '../inputs-row.ts';

/** Where level 1 has no zone of its own: from west over north to south-east, above 2000 m. */
const LEVEL_1_ZONE = { ce: 2000, aspMask: 207, flags: FLAG.DEFAULT_L1 };

/** Such a band has rows of its own beside a higher one. */
const isGrave = ({ lvl = 0 }: DangerBand) => lvl >= 3;

const flagIf = (isSet: boolean, flag: number) => (isSet ? flag : 0);

/** The riskier a row, the higher: at one level, the more ground it takes in. */
export function scoreOf(row: ModelInputs | undefined): number {
  if (!row) return Number.NEGATIVE_INFINITY;
  const groundM = row.flags & FLAG.BELOW ? row.ce : -row.ce;
  return row.dl * 1000 + groundM * 0.001;
}

/** The riskiest first. */
export function rowsForPeriod(
  { bands, problems }: HalfRatings,
  treelineM: number,
): readonly ModelInputs[] {
  const reach = (a: ElevationRange) => (b: ElevationRange) => overlap(a, b, treelineM);
  const meetsAt = (level: number | undefined, range: ElevationRange, all: readonly DangerBand[]) =>
    all.some((each) => each.lvl === level && overlap(each, range, treelineM));
  const rated = bands.filter(({ lvl = 0 }) => lvl > 0);
  const highest = Math.max(...rated.map(({ lvl = 0 }) => lvl));
  // Some services rate problems by themselves. The bands are read for the levels that no such problem in them has.
  const core = problems.filter(({ lvl = 0 }) => lvl > 0);
  const open = core.length ? rated.filter((band) => !meetsAt(band.lvl, band, core)) : rated;
  const others = core.length
    ? problems.filter((problem) => !core.includes(problem) && open.some(reach(problem)))
    : problems;
  // A problem that is alone reaches as far as the highest level does, where it reaches that at all.
  const isOne = problems.length === 1 && meetsAt(highest, problems[0], open);
  const zones = isOne || !open.length ? [] : others;
  const alone = open.filter(
    (band) => (band.lvl === highest || core.some(reach(band))) && !zones.some(reach(band)),
  );
  const rows = core.map((problem) => rowOf(problem, problem, problem, treelineM));
  for (const problem of zones) rows.push(...problemRows(problem, open, treelineM));
  for (const band of alone) rows.push(bandRow(band, others.find(reach(band)), treelineM));
  // Lower levels count too where a lone problem reaches them, or where none is named, as in previews.
  const [one = {}] = problems;
  const lesser = open.filter((band) => band.lvl !== highest && isGrave(band) && reach(band)(one));
  for (const band of core.length || zones.length ? [] : lesser) {
    rows.push(rowOf(band, hasBound(one) ? one : band, one, treelineM));
  }
  return distinct(rows);
}

function rowOf(
  level: DangerBand,
  range: ElevationRange,
  { asp, type }: ProblemZone,
  treelineM: number,
): ModelInputs {
  const dl = levelOf(level);
  const lowM = boundM(range.lo, treelineM);
  const caveats =
    flagIf(range.lo === 'treeline' || range.hi === 'treeline', FLAG.TREELINE) |
    flagIf(type === 'wet_snow' || type === 'gliding_snow', FLAG.WET) |
    flagIf(dl >= 5, FLAG.LEVEL5);
  // The lower bound, or else the upper one, which the danger lies below.
  return {
    dl,
    ce: lowM ?? boundM(range.hi, treelineM) ?? 0,
    aspMask: aspMaskOf(asp),
    flags: caveats | flagIf(lowM === undefined && range.hi != null, FLAG.BELOW),
  };
}

/** A problem without a level of its own has that of the worst bands that it reaches into. */
function problemRows(
  problem: ProblemZone,
  rated: readonly DangerBand[],
  treelineM: number,
): readonly ModelInputs[] {
  const near = rated.filter((band) => overlap(band, problem, treelineM));
  const reached = near.length ? near : rated;
  const worst = reached.reduce(worse);
  if (hasBound(problem)) return [rowOf(worst, problem, problem, treelineM)];
  return reached
    .filter((band) => band.lvl === worst.lvl || isGrave(band))
    .map((band) =>
      problem.asp?.length
        ? rowOf(band, band, problem, treelineM)
        : bandRow(band, problem, treelineM),
    );
}

function bandRow(band: DangerBand, problem: ProblemZone = {}, treelineM: number): ModelInputs {
  // A band of all heights begins where its problem does, but doesn't end there.
  const row = rowOf(band, hasBound(band) ? band : { lo: problem.lo }, problem, treelineM);
  const wet = row.flags & FLAG.WET;
  return band.lvl === 1 ? { ...row, ...LEVEL_1_ZONE, flags: LEVEL_1_ZONE.flags | wet } : row;
}

function distinct(rows: readonly ModelInputs[]): readonly ModelInputs[] {
  if (rows.length < 2) return rows;
  const isSame = (a: ModelInputs, b: ModelInputs) =>
    a.dl === b.dl && a.ce === b.ce && a.aspMask === b.aspMask && a.flags === b.flags;
  return [...rows]
    .sort((a, b) => scoreOf(b) - scoreOf(a))
    .filter((row, i, all) => all.findIndex((other) => isSame(row, other)) === i);
}
