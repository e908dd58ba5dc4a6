// Which stretches of the paint follow lifts, runs and roads. Pure.
import type { LonLat } from '../../geo/lon-lat.ts';
import type { UnsnappedRoad } from '../../route/document/types.ts';
import { metresApart, project } from '../../route/line/polyline.ts';
import {
  type ClaimRun,
  type LineFit,
  liftRuns,
  MISS,
  mergeSeamClaims,
} from '../../route/strokes/claim-run.ts';
import type { PaintedCorridor } from '../../route/strokes/corridor.ts';
import { freeClaim, trimLiftClaim, trimToPaint } from '../../route/strokes/narrow-claim.ts';
import { type MappedLine, placeOf, reachM } from './mapped-line.ts';
import { jointsIn } from './tour-ends.ts';

/** The paint as a reading knows it. */
export interface ReadPaint {
  readonly corridor: PaintedCorridor;
  /** The ground under each sample, metres. */
  readonly h: Float64Array;
  /** Samples nearest to the named peaks in the paint. */
  readonly peaks: ReadonlySet<number>;
  heightAt(lon: number, lat: number): number;
  /** Metres of snow; NaN for unknown. */
  depthAt(at: LonLat): number;
  /** Roads that a person has taken the route off. */
  readonly leftRoads: readonly UnsnappedRoad[];
}

export interface ClaimCandidate {
  readonly ft: MappedLine;
  i0: number;
  readonly i1: number;
  /** Metres of paint, and the mean distance to the line. */
  readonly len: number;
  readonly mean: number;
  /** Followed for its own sake; other roads only go on from one. */
  readonly standalone: boolean;
  /** The lowest is placed first. */
  readonly rank: number;
}

const RANK = { lift: 0, bridgedLift: 0.25, roadUp: 0.5, run: 1, roadDown: 2 };
/** Metres that a road must fall to count as a descent, and a lift must rise. */
const FALL_M = -10;
const LIFT_RISE_M = 15;
/**
 * Of a lift's rise, the least that must lie beside the paint. Who joins the cable higher up, or leaves it lower down,
 * is on skins: nobody skis down to a lift to be back where the paint already was.
 */
const PAINTED_RISE = 2 / 3;
/**
 * Of a lift's length, the farthest that paint along it strays. From far away the brush is as wide as a lift is long, and
 * covers also those that only stand beside the way.
 */
const CABLE_STRAY = 1 / 6;
const GAP_SAMPLES = 3;
/** Less snow than this is none. */
const BARE_M = 0.05;
/** Roads this near to each other's ends go on from one to the next. */
const ROAD_JOINT_M = 25;
const ROAD_GAP_M = 150;
/** Of paint that goes on from the tour's end, the least that its run or road must lead on. */
const ALONG = 1 / 2;
/** Around the place where the route was taken off a road. */
const LEFT_M = 400;

export function meanRadius({ rad }: PaintedCorridor, i0: number, i1: number): number {
  let sum = 0;
  for (let i = i0; i <= i1; i++) sum += rad[i];
  return sum / (i1 - i0 + 1);
}

export function createClaimRules(read: ReadPaint) {
  const { corridor, h, peaks, heightAt, depthAt, leftRoads } = read;
  const { lon, lat, s, rad, paint } = corridor;
  const joints = jointsIn(corridor);

  const span = (ft: MappedLine, a: number, b: number) =>
    metresApart(placeOf(ft, a), placeOf(ft, b));

  /** A marked path is followed where hardly any snow lies on it. */
  function isBare({ mapped }: MappedLine, a: number, b: number): boolean {
    if (mapped.type !== 'road' || mapped.feature.group !== 'path') return true;
    const depths: number[] = [];
    for (let i = a; i <= b; i += 2) {
      const depth = depthAt([lon[i], lat[i]]);
      if (Number.isFinite(depth)) depths.push(depth);
    }
    return depths.length > 0 && depths.reduce((sum, d) => sum + d, 0) / depths.length < BARE_M;
  }

  function isLeft({ f }: MappedLine, a: number, b: number): boolean {
    return leftRoads.some(({ id, at }) => {
      if (f.type !== 'road' || id !== f.id) return false;
      for (let i = a; at && i <= b; i++) {
        if (metresApart(at, [lon[i], lat[i]]) <= LEFT_M) return true;
      }
      return !at;
    });
  }

  function isRoad(ft: MappedLine, a: number, b: number, standalone = true): boolean {
    const len = s[b] - s[a];
    const radius = meanRadius(corridor, a, b);
    const isDown = h[b] - h[a] < FALL_M;
    const isLong = standalone
      ? span(ft, a, b) >= 100 &&
        len >= (isDown ? Math.max(400, 5 * radius) : Math.max(200, 3 * radius))
      : len >= 80 && Math.abs(ft.pos[b] - ft.pos[a]) >= Math.max(80, 0.5 * ft.L);
    if (!isLong) return false;
    for (let i = a; i <= b; i++) if (peaks.has(i)) return false;
    return isBare(ft, a, b);
  }

  function isRun(ft: MappedLine, a: number, b: number): boolean {
    if (s[b] - s[a] < 150 || !(h[b] - h[a] < FALL_M) || span(ft, a, b) < 100) return false;
    return heightAt(...placeOf(ft, b)) < heightAt(...placeOf(ft, a)) - 2;
  }

  function isLift(ft: MappedLine, a: number, b: number): boolean {
    if (!(h[b] - h[a] > LIFT_RISE_M) || span(ft, a, b) < 0.5 * ft.L) return false;
    const whole = heightAt(...ft.line[0]) - heightAt(...ft.line[ft.line.length - 1]);
    const painted = heightAt(...placeOf(ft, b)) - heightAt(...placeOf(ft, a));
    return painted >= PAINTED_RISE * Math.abs(whole);
  }

  /** Unbroken stretches under the brush; one of some few samples beside it goes on. */
  function runsUnderBrush({ d }: MappedLine): LineFit[] {
    const runs: { i0: number; i1: number; sum: number; cnt: number }[] = [];
    let open: (typeof runs)[number] | null = null;
    for (let i = 0; i < d.length; i++) {
      if (d[i] > rad[i]) continue;
      if (!open || i - open.i1 > GAP_SAMPLES + 1 || joints.includes(i - 1)) {
        open = { i0: i, i1: i, sum: 0, cnt: 0 };
        runs.push(open);
      }
      open.i1 = i;
      open.sum += d[i];
      open.cnt++;
    }
    return runs.filter(({ i0, i1 }) => i1 > i0);
  }

  const trimmed = (ft: MappedLine, fits: readonly LineFit[]): ClaimRun<MappedLine>[] =>
    fits.flatMap((fit) => {
      const ends = trimToPaint(fit.i0, fit.i1, paint);
      return ends ? [{ ...fit, ft, i0: ends[0], i1: ends[1] }] : [];
    });

  /** Who skis down beside the cable is under it all the time, and still rides up only: once for each way down. */
  function ridesIn(run: ClaimRun<MappedLine>): ClaimRun<MappedLine>[] {
    const { ft, i0, i1, missM = 0 } = run;
    const { line, pos, L } = ft;
    const isUpwards = heightAt(...line[line.length - 1]) > heightAt(...line[0]);
    const gone = (from: number, to: number) => (isUpwards ? 1 : -1) * (pos[to] - pos[from]);
    const rides: ClaimRun<MappedLine>[] = [];
    let [low, top] = [i0, i0];
    function end(): void {
      if (gone(low, top) < 0.5 * L) return;
      const share = (s[top] - s[low]) / (s[i1] - s[i0]);
      rides.push({ ...run, i0: low, i1: top, missM: share * missM });
    }
    for (let i = i0 + 1; i <= i1; i++) {
      if (gone(top, i) > 0) top = i;
      else if (gone(low, i) < 0 || gone(top, i) < -0.5 * L) {
        end();
        low = i;
        top = i;
      }
    }
    end();
    return rides;
  }

  function runsOf(ft: MappedLine): ClaimRun<MappedLine>[] {
    if (ft.f.type !== 'lift') return trimmed(ft, runsUnderBrush(ft));
    const reach = rad.map((radius) => Math.min(radius, CABLE_STRAY * ft.L));
    return trimmed(ft, liftRuns(ft.d, reach, s));
  }

  function candidate(run: ClaimRun<MappedLine>): ClaimCandidate | null {
    const { ft, sum, cnt, missM = 0 } = run;
    const { type } = ft.f;
    let [a, b] = [run.i0, run.i1];
    if (type !== 'run') {
      const [i0, i1] = trimLiftClaim(a, b, ft.pos, ft.L);
      [a, b] = trimToPaint(i0, i1, paint) ?? [a, b];
    }
    const len = s[b] - s[a];
    if (type === 'lift' && missM > MISS.MAX_FRAC * len) return null;
    if (isLeft(ft, a, b)) return null;
    const isUp = h[b] - h[a] >= FALL_M;
    const standalone =
      type === 'lift' ? isLift(ft, a, b) : type === 'road' ? isRoad(ft, a, b) : isRun(ft, a, b);
    if (!standalone && !(type === 'road' && isRoad(ft, a, b, false))) return null;
    const ranks = {
      lift: missM ? RANK.bridgedLift : RANK.lift,
      run: RANK.run,
      road: isUp ? RANK.roadUp : RANK.roadDown,
    };
    return { ft, i0: a, i1: b, len, mean: sum / cnt, standalone, rank: ranks[type] };
  }

  /** A run or a road that begins right after a pause of the brush bridges the pause too. */
  function takePause(claim: ClaimCandidate): void {
    const { ft, i0, i1, standalone } = claim;
    if (ft.f.type === 'lift' || !standalone || i0 === 0 || paint[i0 - 1]) return;
    let j = i0 - 1;
    while (j >= 0 && !paint[j]) j--;
    if (j < 0) return;
    const isBeside = ft.d[j] <= reachM(meanRadius(corridor, i0, i1));
    if (isBeside && h[j] > h[i0] - 5) claim.i0 = j;
  }

  /** Further paint puts nothing on a run or a road that was drawn beside it, but goes on along them. */
  function isOne({ ft, i0, i1 }: ClaimRun<MappedLine>, next: ClaimRun<MappedLine>): boolean {
    if (ft.f.type === 'lift' || !joints.includes(i1)) return true;
    const isDrawn = ft.f.type === 'road' ? isRoad(ft, i0, i1) : isRun(ft, i0, i1);
    const along = Math.sign(ft.pos[i1] - ft.pos[i0]);
    const onM = along * (ft.pos[next.i1] - ft.pos[next.i0]);
    return isDrawn && onM >= ALONG * (s[next.i1] - s[next.i0]);
  }

  return {
    isRoad,
    isRun,

    /** In the order in which they are placed. */
    candidates(lines: readonly MappedLine[]): ClaimCandidate[] {
      const runs = mergeSeamClaims(lines.flatMap(runsOf), paint, isOne).flatMap((run) =>
        run.ft.f.type === 'lift' ? ridesIn(run) : [run],
      );
      const found = runs.map(candidate).filter((claim) => claim !== null);
      for (const claim of found) takePause(claim);
      const misfit = ({ mean, len }: ClaimCandidate) => mean / (len || 1);
      return found.sort((a, b) => a.rank - b.rank || misfit(a) - misfit(b));
    },
  };
}

export type ClaimRules = ReturnType<typeof createClaimRules>;

/** For each sample the line that it follows. Those of `labels` stay. */
export function placeClaims(
  candidates: readonly ClaimCandidate[],
  labels: (MappedLine | null)[],
  { corridor }: Pick<ReadPaint, 'corridor'>,
  rules: Pick<ClaimRules, 'isRoad' | 'isRun'>,
): void {
  const { s, paint } = corridor;
  const isTaken = (i: number) => labels[i] !== null;
  const forced = new Set(labels.map((label) => label?.f.id));

  function place(ft: MappedLine, a: number, b: number): void {
    for (let i = a; i <= b; i++) labels[i] ??= ft;
  }

  /** What is left of a claim between others, if it is one piece. */
  function rest({ i0, i1 }: ClaimCandidate): readonly [number, number] | null {
    const free = freeClaim(i0, i1, isTaken, { share: 1, trim: true });
    return free && trimToPaint(...free, paint);
  }

  const ranks = [...new Set(candidates.map(({ rank }) => rank))];
  for (const rank of ranks) {
    const ofRank = candidates.filter((claim) => claim.rank === rank && !forced.has(claim.ft.f.id));
    const leftovers: ClaimCandidate[] = [];
    for (const claim of ofRank.filter(({ standalone }) => standalone)) {
      if (freeClaim(claim.i0, claim.i1, isTaken)) place(claim.ft, claim.i0, claim.i1);
      else if (claim.ft.f.type === 'run') leftovers.push(claim);
    }
    for (const claim of leftovers) {
      const free = rest(claim);
      if (free && rules.isRun(claim.ft, ...free)) place(claim.ft, ...free);
    }
    placeShortRoads(ofRank.filter(({ standalone }) => !standalone));
  }

  function placeShortRoads(roads: readonly ClaimCandidate[]): void {
    let waiting = roads;
    for (let hasGrown = true; hasGrown; ) {
      hasGrown = false;
      const placed = [...new Set(labels)].filter((label) => label?.f.type === 'road');
      const next: ClaimCandidate[] = [];
      for (const claim of waiting) {
        const free = rest(claim);
        if (!free || !rules.isRoad(claim.ft, ...free, false)) continue;
        if (goesOn(claim.ft, free, placed as MappedLine[])) {
          place(claim.ft, ...free);
          hasGrown = true;
        } else next.push(claim);
      }
      waiting = next;
    }
  }

  /** From a road before it to one after it, or far along its own from one of them. */
  function goesOn(
    ft: MappedLine,
    [a, b]: readonly [number, number],
    placed: MappedLine[],
  ): boolean {
    const touching = new Set(placed.filter((road) => road !== ft && touches(road.line, ft.line)));
    const has = (from: number, to: number) => {
      for (let i = Math.max(0, from); i <= Math.min(to, labels.length - 1); i++) {
        const label = labels[i];
        const gapM = i < a ? s[a] - s[i] : s[i] - s[b];
        if (label && touching.has(label) && gapM <= ROAD_GAP_M) return true;
      }
      return false;
    };
    const [isBefore, isAfter] = [has(0, a - 1), has(b + 1, labels.length - 1)];
    if (isBefore && isAfter) return true;
    const covered = Math.abs(ft.pos[b] - ft.pos[a]);
    return (isBefore || isAfter) && covered >= Math.max(ROAD_GAP_M, 0.65 * ft.L);
  }
}

function touches(a: readonly LonLat[], b: readonly LonLat[]): boolean {
  const reaches = (line: readonly LonLat[], other: readonly LonLat[]) =>
    [line[0], line[line.length - 1]].some(
      (end) => (project(other, end)?.d ?? Infinity) <= ROAD_JOINT_M,
    );
  return reaches(a, b) || reaches(b, a);
}

export interface PaintPiece {
  /** Null on open ground. */
  readonly ft: MappedLine | null;
  readonly i0: number;
  i1: number;
  /** Open ground that leads to a lift ends at its lower station. */
  base?: LonLat;
  /** A stroke ends with it, and the next one goes on from there. */
  readonly isDrawn?: boolean;
}

/** A shorter claim is a sliver between two others. */
const LEAST_CLAIM_M = 60;

export function piecesOf(
  labels: readonly (MappedLine | null)[],
  { corridor, heightAt }: Pick<ReadPaint, 'corridor' | 'heightAt'>,
): PaintPiece[] {
  const { lon, lat, s, rad } = corridor;
  const joints = jointsIn(corridor);
  const claimed: PaintPiece[] = [];
  for (const [i, ft] of labels.entries()) {
    const last = claimed.at(-1);
    if (last && last.ft === ft) last.i1 = i;
    else claimed.push({ ft, i0: i, i1: i });
  }
  const merged: PaintPiece[] = [];
  for (const { ft, i0, i1 } of claimed) {
    const kept = ft && s[i1] - s[i0] >= LEAST_CLAIM_M ? ft : null;
    const last = merged.at(-1);
    if (last && !kept && !last.ft) last.i1 = i1;
    else merged.push({ ft: kept, i0, i1 });
  }
  const pieces = merged.flatMap((piece): PaintPiece[] => {
    const { ft, i0, i1 } = piece;
    const drawn = ft ? [] : joints.filter((i) => i > i0 && s[i1] - s[i] >= LEAST_CLAIM_M);
    const parts = drawn.map((i, k) => ({ ft, i0: k ? drawn[k - 1] : i0, i1: i, isDrawn: true }));
    return [...parts, { ft, i0: drawn.at(-1) ?? i0, i1 }];
  });
  for (const [k, piece] of pieces.entries()) {
    const lift = pieces[k + 1]?.ft;
    if (piece.ft || lift?.f.type !== 'lift') continue;
    const base = lowerEnd(lift.line, heightAt);
    const awayM = (i: number) => metresApart([lon[i], lat[i]], base);
    // Where the paint comes to it last: many a tour begins there too.
    let nearest = piece.i1;
    for (let i = piece.i1; i >= piece.i0; i--) {
      if (awayM(i) <= awayM(nearest)) nearest = i;
      else if (awayM(i) > awayM(nearest) + reachM(rad[i])) break;
    }
    piece.i1 = nearest;
    piece.base = base;
  }
  return pieces;
}

export function lowerEnd(line: readonly LonLat[], heightAt: ReadPaint['heightAt']): LonLat {
  const [first, last] = [line[0], line[line.length - 1]];
  return heightAt(...first) > heightAt(...last) ? last : first;
}
