// The numbers of a whole way: its main line, or one variant.
import { HUMAN_UP, isRide, SKI_DOWN, type SkinChange, transitions } from '../document/modes.ts';
import type { LegRef, Mode } from '../document/types.ts';
import { greatest, type LegStatsRecord } from './leg-stats.ts';
import { groundShare, isGroundKnown, legTimes } from './tour-time.ts';

/**
 * Metres, degrees and seconds; NaN where no leg knows. Own climbs, descents, the highest and lowest point and the time
 * need nearly all ground.
 */
export interface PathStatsRecord {
  readonly length: number;
  /**
   * The sum of `legTimes`, not of the legs' own `seconds`.
   */
  readonly seconds: number;
  /** Climbed by the person, and by lift. */
  readonly humanUp: number;
  readonly liftUp: number;
  readonly skinUp: number;
  readonly bootUp: number;
  readonly skiDown: number;
  readonly pisteDown: number;
  readonly offPisteDown: number;
  /**
   * Lost on the way during legs that climb.
   */
  readonly otherDown: number;
  readonly hmax: number;
  readonly hmin: number;
  readonly steepTerrain: number;
  readonly avyOn: number;
  readonly avyUnder: number;
  readonly skinLength: number;
  readonly switchbackLength: number;
  readonly roadLength: number;
  /** In order of travel. */
  readonly lifts: readonly (LegRef | Record<string, never>)[];
  /**
   * Each area once, in the order in which its first lift is taken.
   */
  readonly areas: readonly (readonly [id: string, name: string])[];
  /** Share of the length whose heights are known, rides aside. */
  readonly coverage: number;
  readonly transitions: number;
  readonly transitionsAt: readonly SkinChange[];
  /**
   * Counts legs, so two boot legs in a row are two.
   */
  readonly bootpacks: number;
  /** Snow of the descents off the pistes. */
  readonly descentDepth: number;
  readonly descentPowder: number;
}

export function pathStats(legs: readonly LegStatsRecord[]): PathStatsRecord {
  const sum = (from: readonly LegStatsRecord[], value: (leg: LegStatsRecord) => number) =>
    from.reduce((total, leg) => total + value(leg), 0);
  // `greatest` passes over NaN, so a leg without a value does not hide the others; NaN comes out
  // only where no leg has one.
  const most = (from: readonly LegStatsRecord[], value: (leg: LegStatsRecord) => number) =>
    greatest(from.map(value));
  const of = (...modes: Mode[]) => legs.filter(({ mode }) => modes.includes(mode));

  // `humanUp` adds the climbs of both groups, so a mode in both sets would count twice.
  const climbs = legs.filter(({ mode }) => HUMAN_UP.has(mode));
  const descents = legs.filter(({ mode }) => SKI_DOWN.has(mode));
  const skinned = of('skin');
  const lifted = of('lift');
  const areas = new Map<string, readonly [string, string]>();
  for (const { ref } of lifted) {
    if (ref && 'area' in ref && ref.area && !areas.has(ref.area[0]))
      areas.set(ref.area[0], ref.area);
  }
  const offPiste = of('ski');
  // Legs without a known depth leave both the sum and the length it is divided by. With 1 m over
  // 1000 m and 0.5 m over 3000 m the mean is 2500 / 4000 = 0.625 m. Without such legs, 0 / 0 gives
  // NaN.
  const withSnow = offPiste.filter(({ depth }) => Number.isFinite(depth));
  const withNewSnow = withSnow.filter(({ powder }) => Number.isFinite(powder));
  const metresOf = (from: readonly LegStatsRecord[]) => sum(from, (leg) => leg.length);
  const changes = transitions(legs.map(({ mode }) => mode));
  const length = metresOf(legs);
  const coverage = groundShare(legs.filter((leg) => !isRide(leg)));
  const isKnown = isGroundKnown(coverage);
  // One NaN makes a whole sum NaN, so too little known ground shows as unknown and not as a small
  // climb. A sum over no legs stays 0: `bootUp` is 0 without boot legs, whatever the coverage.
  // `liftUp` bypasses this, as rides need no ground.
  const up = (leg: LegStatsRecord) => (isKnown ? leg.up : Number.NaN);
  const down = (leg: LegStatsRecord) => (isKnown ? leg.down : Number.NaN);

  // `hmin` borrows `most` by turning signs: lows of 900 and 1200 become -900 and -1200, the
  // greater is -900, and turned back it is 900.
  return {
    length,
    seconds: legTimes(legs).reduce((total, seconds) => total + seconds, 0),
    humanUp: sum(climbs, up) + sum(descents, up),
    liftUp: sum(lifted, (leg) => leg.up),
    skinUp: sum(skinned, up),
    bootUp: sum(of('boot'), up),
    skiDown: sum(descents, down),
    pisteDown: sum(of('piste'), down),
    offPisteDown: sum(offPiste, down),
    otherDown: sum(climbs, down),
    hmax: isKnown ? most(legs, ({ hmax }) => hmax) : Number.NaN,
    hmin: isKnown ? -most(legs, ({ hmin }) => -hmin) : Number.NaN,
    steepTerrain: most(legs, (leg) => (isRide(leg) ? Number.NaN : leg.steepTerrain)),
    avyOn: most(legs, ({ avyOn }) => avyOn),
    avyUnder: most(legs, ({ avyUnder }) => avyUnder),
    skinLength: sum(skinned, (leg) => leg.length),
    switchbackLength: sum(skinned, (leg) => leg.switchbacks * leg.length),
    roadLength: sum(legs, (leg) => (leg.ref?.kind === 'road' ? leg.length : 0)),
    lifts: lifted.map(({ ref }) => ref ?? {}),
    areas: [...areas.values()],
    coverage,
    transitions: changes.count,
    transitionsAt: changes.at,
    bootpacks: of('boot').length,
    descentDepth: sum(withSnow, (leg) => leg.depth * leg.length) / metresOf(withSnow),
    descentPowder: sum(withNewSnow, (leg) => leg.powder * leg.length) / metresOf(withNewSnow),
  };
}

/** Seconds after the tour's start at which each leg begins. */
export function legStarts(legs: readonly LegStatsRecord[]): number[] {
  // Read before each leg's time is added, so legs of 60, 120 and 30 seconds start at 0, 60 and
  // 180. The times come from `legTimes`, as in `pathStats`, so the starts agree with its total.
  let clock = 0;
  return legTimes(legs).map((seconds) => {
    const start = clock;
    clock += seconds;
    return start;
  });
}
