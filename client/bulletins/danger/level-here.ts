// Which danger level a service gives at a height. Every card, sentence and colour asks here, so that none of
// them tells a place safer than another does.
import type { DangerBand, SubLevel } from '../day-file.ts';
import { hasBound, holdsElevation, mayHold, treelinesAround } from '../elevation-range.ts';

const SUB_LEVEL: Readonly<Record<SubLevel, number>> = { '+': 1 / 3, '=': 0, '-': -1 / 3 };

/** With a third more or less for its sub-level. */
export const levelOf = ({ lvl = 0, sub }: Pick<DangerBand, 'lvl' | 'sub'>) =>
  lvl + (SUB_LEVEL[sub ?? '='] ?? 0);

/** As it is written: "=" reads as the bare level. */
export const subText = (sub: SubLevel | undefined) => (!sub || sub === '=' ? '' : sub);

/** A danger level as the services write it: "3-" lies below 3. */
export interface SignedLevel {
  readonly level: number;
  readonly sub?: SubLevel;
}

export const signed = ({ level, sub }: SignedLevel) => `${level}${subText(sub)}`;

/** For comparing: "3+" lies above 3. */
export const rankOf = ({ level, sub }: SignedLevel) => levelOf({ lvl: level, sub });

export const worse = <Band extends DangerBand>(a: Band, b: Band): Band =>
  levelOf(b) > levelOf(a) ? b : a;

/**
 * The highest of the bands that hold the height, wherever the forest ends. Where none does, the region's highest counts:
 * a gap between bands is no safe ground. Null without bands, and where an unknown height (NaN) could tell them apart.
 * `problems` that a service rates by themselves count where they may reach.
 */
export function bandHere<Band extends DangerBand>(
  bands: readonly Band[],
  problems: readonly Band[],
  zM: number,
  treelineM: number,
): Band | null {
  if (!Number.isFinite(zM) && bands.some(hasBound)) return null;
  const here = treelinesAround(treelineM).flatMap((edgeM) => {
    const holding = bands.filter((band) => holdsElevation(band, zM, edgeM));
    return holding.length ? holding : bands;
  });
  const all = [...here, ...problems.filter((problem) => mayHold(problem, zM, treelineM))];
  return all.length ? all.reduce(worse) : null;
}
