// The numbers of a loaded tour.
import { isRide } from '../route/document/modes.ts';
import type { Mode } from '../route/document/types.ts';
import type { LegStatsRecord, SampledLeg } from '../route/stats/leg-stats.ts';
import type { PathStatsRecord } from '../route/stats/path-stats.ts';
import { groundShare, isGroundKnown } from '../route/stats/tour-time.ts';
import { AVY_CLASSES } from '../shading/avy-classes.ts';

const LEG_KINDS = ['skin', 'ski', 'boot', 'walk', 'lift'] as const;
type LegKind = (typeof LEG_KINDS)[number];

const KIND_OF: Readonly<Partial<Record<Mode, LegKind>>> = {
  skin: 'skin',
  ski: 'ski',
  piste: 'ski',
  boot: 'boot',
  walk: 'walk',
  lift: 'lift',
  transit: 'lift',
};
const STEEP_DEG = [30, 35, 40];

export type SummedLeg = Pick<SampledLeg, 'mode' | 's' | 'slope' | 'back'> & {
  readonly stats?: LegStatsRecord;
};

/** Shares of the known length on ground at least so steep. */
function slopeShares(legs: readonly Omit<SummedLeg, 'stats'>[]): Map<number, number> {
  let known = 0;
  const steep = new Map(STEEP_DEG.map((deg) => [deg, 0]));
  for (const leg of legs) {
    const { s, slope, back } = leg;
    if (isRide(leg) || !slope) continue;
    for (let i = 1; i < s.length; i++) {
      if (!Number.isFinite(slope[i])) continue;
      const metres = (s[i]! - s[i - 1]!) * (back ? 2 : 1);
      known += metres;
      for (const [deg, sum] of steep) if (slope[i]! >= deg) steep.set(deg, sum + metres);
    }
  }
  return new Map([...steep].map(([deg, sum]) => [deg, sum / known]));
}

/** Metres of it whose snow the forecast does not know, rides aside. */
export function noSnowDataM(
  legs: readonly (Pick<SummedLeg, 'mode' | 's' | 'back'> & Pick<SampledLeg, 'depth'>)[],
): number {
  let metres = 0;
  for (const leg of legs) {
    const { s, depth, back } = leg;
    if (isRide(leg) || !depth) continue;
    for (let i = 1; i < s.length; i++) {
      if (!Number.isFinite(depth[i])) metres += (s[i]! - s[i - 1]!) * (back ? 2 : 1);
    }
  }
  return metres;
}

export interface LegRow {
  readonly kind: LegKind;
  /** Where another way leaves, a climb or descent goes on. Each lift is a ride of its own. */
  readonly n: number;
  readonly up: number;
  readonly down: number;
  readonly length: number;
}

function legBreakdown(stats: readonly LegStatsRecord[]): LegRow[] {
  const kinds = stats.map(({ mode }) => KIND_OF[mode]);
  return LEG_KINDS.flatMap((kind) => {
    const legs = stats.filter((_, i) => kinds[i] === kind);
    if (!legs.length) return [];
    const begun = kinds.filter((each, i) => each === kind && kinds[i - 1] !== kind);
    const isKnown = isGroundKnown(groundShare(legs));
    const sum = (part: 'up' | 'down' | 'length') =>
      legs.reduce((total, leg) => total + leg[part], 0);
    const height = (part: 'up' | 'down') => (isKnown ? sum(part) : Number.NaN);
    return [
      {
        kind,
        n: kind === 'lift' ? legs.length : begun.length,
        up: height('up'),
        down: height('down'),
        length: sum('length'),
      },
    ];
  });
}

export interface WorstAvalanche {
  /** On the slope itself; null when unknown. */
  readonly on: { readonly key: string; readonly label: string } | null;
  /** Of release areas above. */
  readonly under: 'elevated' | 'high' | null;
  readonly read: boolean;
}

/** Classes come as thirds of one, in single precision. */
export function avyWorst({
  avyOn,
  avyUnder,
}: Pick<PathStatsRecord, 'avyOn' | 'avyUnder'>): WorstAvalanche {
  const isKnown = Number.isFinite(avyOn);
  const { key, label } = AVY_CLASSES[Math.max(0, Math.min(3, Math.round(3 * avyOn) || 0))]!;
  return {
    on: isKnown ? { key, label } : null,
    under: avyUnder >= 0.99 ? 'high' : avyUnder >= 0.6 ? 'elevated' : null,
    read: isKnown || Number.isFinite(avyUnder),
  };
}

export interface TourSummaryRecord {
  readonly length: number;
  /** On one's own legs, and by lift. */
  readonly up: number;
  readonly liftUp: number;
  readonly down: number;
  readonly hmax: number;
  readonly hmin: number;
  readonly seconds: number;
  readonly legs: readonly LegRow[];
  /** Degrees that the ground holds over 20 m. */
  readonly steepest: number;
  readonly over: ReadonlyMap<number, number>;
  readonly avy: WorstAvalanche;
}

/** `path` is of the same legs. NaN where unknown. */
export function tourSummary(legs: readonly SummedLeg[], path: PathStatsRecord): TourSummaryRecord {
  const { skiDown = 0, otherDown = 0 } = path;
  return {
    length: path.length,
    up: path.humanUp,
    liftUp: path.liftUp,
    down: skiDown + otherDown,
    hmax: path.hmax,
    hmin: path.hmin,
    seconds: legs.length ? path.seconds : Number.NaN,
    legs: legBreakdown(legs.flatMap((leg) => leg.stats ?? [])),
    steepest: path.steepTerrain,
    over: slopeShares(legs),
    avy: avyWorst(path),
  };
}
