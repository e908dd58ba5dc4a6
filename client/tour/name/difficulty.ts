// How hard a tour is, by the angles that it holds and by its size. A short bank beside the track raises it only a
// little; the ends of the scale need more than an angle.
import { isNumber } from '../../core/foreign-json.ts';
import { t } from '../../core/language/i18n.ts';
import { SKI_DOWN } from '../../route/document/modes.ts';
import type { LegRef, Mode } from '../../route/document/types.ts';

export type TourKind = 'tour' | 'freeride' | 'piste' | 'walk' | 'route';

export interface Band {
  /** Degrees. */
  readonly below: number;
  readonly word: string;
  /** Of the SAC scale for ski tours. */
  readonly sac: string;
}

const BANDS: readonly Band[] = [
  { below: 26, word: 'easy', sac: 'L' },
  { below: 35, word: 'moderate', sac: 'WS' },
  { below: 40, word: 'difficult', sac: 'ZS' },
  { below: 45, word: 'very difficult', sac: 'S' },
  { below: Infinity, word: 'extreme', sac: 'SS or harder' },
];
const [EASY, MODERATE, VERY_DIFFICULT, EXTREME] = [0, 1, 3, 4];

/** Metres, degrees and danger levels. */
const DIFFICULTY = {
  easyMaxAscM: 800,
  easyMaxTrackDeg: 25,
  easyMaxTerrainDeg: 30,
  easyMaxAvyDanger: 2,
  terrainExcessCapDeg: 5,
  extremeTrackDeg: 43,
  extremeVert40M: 150,
  extremeMinAscM: 800,
  extremeMinSteepVertM: 250,
  extremeHugeAscM: 2200,
  extremeHugeDeg: 38,
};

/** Degrees by which a tour must leave its band before it changes. */
const BAND_MARGIN = 1.5;
/** Metres of climbing on foot that belong to a tour with lifts. */
const REAL_CLIMB_M = 60;

/** What is read of a leg. Missing numbers count as unknown. */
export interface RatedLeg {
  readonly mode: Mode;
  readonly ref?: Pick<LegRef, 'kind'> | null;
  readonly back?: boolean;
  readonly once?: number;
  readonly up?: number;
  readonly steep?: number;
  readonly lineSteep?: number;
  readonly trackSustained100?: number;
  readonly vert40?: number;
  readonly vert35?: number;
  readonly bootM?: number;
  readonly avyExposed?: boolean;
  readonly avyDanger?: number;
}

export interface DifficultyResult extends Band {
  /** In `BANDS`. */
  readonly index: number;
  /** Degrees; NaN where there is none. */
  readonly deg: number;
  readonly trackDeg: number;
  readonly terrainDeg: number;
  /** But for its dangerous slopes it would be easy. */
  readonly isRaised: boolean;
}

export interface DifficultyOptions {
  readonly kind?: TourKind;
  /** Lifts included. */
  readonly totalAsc?: number;
  /** Band of the last rating, which is kept while the angle is close. */
  readonly prevIdx?: number | undefined;
  readonly avyDanger?: number;
}

export function bandOf(deg: number, prevIdx?: number): number {
  const band = BANDS.findIndex(({ below }) => deg < below);
  if (prevIdx === undefined || prevIdx < 0 || prevIdx === band) return band;
  const from = (BANDS[prevIdx - 1]?.below ?? -Infinity) - BAND_MARGIN;
  const to = (BANDS[prevIdx]?.below ?? Infinity) + BAND_MARGIN;
  return deg > from && deg < to ? prevIdx : band;
}

/** The greatest of the numbers that are known. */
const most = (...values: (number | undefined)[]): number => {
  const known = values.filter(isNumber);
  return known.length ? Math.max(...known) : Number.NaN;
};
const known = (value: number | undefined): number => (Number.isFinite(value) ? value! : 0);

const isDescent = ({ mode }: RatedLeg) => SKI_DOWN.has(mode) || mode === 'unknown';

function isClimb({ mode, up, back }: RatedLeg, kind: TourKind): boolean {
  const canClimb = ['skin', 'boot', 'walk', 'unknown'].includes(mode);
  return canClimb && (kind === 'tour' || known(up) >= REAL_CLIMB_M || back === true);
}

function bootpackOf({ mode, bootM, up, once }: RatedLeg): number {
  if (mode !== 'boot') return Math.max(0, known(bootM));
  return Number.isFinite(bootM) ? bootM! : up || once || 0;
}

/** Follows the word: catalogues, which know nothing of the day, still call the tour easy. */
export const reasonText = (level: DifficultyResult | null): string =>
  level?.isRaised ? ` ${t('because of the slope risk')}` : '';

/** Null while no leg's ground is known. */
export function tourDifficulty(
  legs: readonly RatedLeg[],
  { kind = 'tour', totalAsc = 0, prevIdx, avyDanger = Number.NaN }: DifficultyOptions = {},
): DifficultyResult | null {
  const isTrack = ({ lineSteep }: RatedLeg) => Number.isFinite(lineSteep);
  const rated = legs.filter(
    (leg) => leg.ref?.kind !== 'road' && (isTrack(leg) || Number.isFinite(leg.steep)),
  );
  const hasTracks = rated.some(isTrack);
  const either = rated.filter((leg) => isDescent(leg) || isClimb(leg, kind));

  const terrainDeg = most(...either.map(({ steep }) => steep));
  const trackDeg = most(...either.map((leg) => (isTrack(leg) ? leg.lineSteep : leg.steep)));
  if (Number.isNaN(most(terrainDeg, trackDeg))) return null;

  const capped = Math.min(terrainDeg, trackDeg + DIFFICULTY.terrainExcessCapDeg);
  const deg = hasTracks && Number.isFinite(trackDeg) ? most(trackDeg, capped) : terrainDeg;
  const sustained = most(
    ...either.map((leg) => (isTrack(leg) ? leg.trackSustained100 : leg.steep)),
  );
  const sum = (part: 'vert40' | 'vert35') =>
    either.reduce((total, leg) => total + known(leg[part]), 0);

  const isGentle =
    totalAsc < DIFFICULTY.easyMaxAscM &&
    !(trackDeg > DIFFICULTY.easyMaxTrackDeg) &&
    !(terrainDeg >= DIFFICULTY.easyMaxTerrainDeg) &&
    !legs.some((leg) => bootpackOf(leg) > 0);
  const isDangerous =
    legs.some((leg) => leg.avyExposed) ||
    most(avyDanger, ...legs.map((leg) => leg.avyDanger)) > DIFFICULTY.easyMaxAvyDanger;

  const hasScale =
    totalAsc >= DIFFICULTY.extremeMinAscM || sum('vert35') >= DIFFICULTY.extremeMinSteepVertM;
  const isCommitting = hasTracks
    ? sustained >= DIFFICULTY.extremeTrackDeg || sum('vert40') >= DIFFICULTY.extremeVert40M
    : deg >= BANDS[VERY_DIFFICULT]!.below;
  const isHuge = totalAsc >= DIFFICULTY.extremeHugeAscM;
  const isExtreme = deg >= DIFFICULTY.extremeHugeDeg && ((isCommitting && hasScale) || isHuge);

  let index = bandOf(deg, prevIdx);
  const isRaised = index === EASY && isGentle && isDangerous;
  if (index === EASY && (isDangerous || !isGentle)) index = MODERATE;
  if (index === EXTREME && !isExtreme) index = VERY_DIFFICULT;
  if (isExtreme) index = EXTREME;
  return { ...BANDS[index]!, index, deg, trackDeg, terrainDeg, isRaised };
}
