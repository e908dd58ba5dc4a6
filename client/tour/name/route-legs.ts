// The main line's legs as the namer judges them, and what they add up to.
import type { LonLat } from '../../geo/lon-lat.ts';
import { HUMAN_UP, isRide, SKI_DOWN } from '../../route/document/modes.ts';
import type { TourLeg } from '../../route/document/types.ts';
import { metresAlong } from '../../route/line/distance.ts';
import { isGroundKnown } from '../../route/stats/tour-time.ts';
import type { TourTotals } from './explain.ts';
import type { LegFacts } from './leg-facts.ts';
import type { TitleParts } from './title.ts';

/** Metres of height a metre of line, where no ground has loaded. */
const RATES: Readonly<Record<string, number>> = {
  lift: 0.3,
  skin: 0.22,
  boot: 0.5,
  walk: 0.1,
  ski: 0.22,
  piste: 0.18,
};

/**
 * Facts may be missing altogether, so those taken over stay optional. The four left out are
 * declared again below as plain numbers, with NaN for unknown heights.
 */
export interface NamerLeg extends Partial<Omit<LegFacts, 'coverage' | 'up' | 'down' | 'length'>> {
  readonly mode: TourLeg['properties']['mode'];
  readonly ref: TourLeg['properties']['ref'];
  readonly back: boolean;
  readonly line: readonly LonLat[];
  readonly from: string;
  readonly to: string;
  /** Metres of line, and of travel. */
  readonly once: number;
  readonly length: number;
  readonly coverage: number;
  /**
   * Writable because estimate fills both in place.
   */
  up: number;
  down: number;
}

export const sum = <Item>(items: readonly Item[], value: (item: Item) => number): number =>
  items.reduce((total, item) => total + value(item), 0);

/**
 * The facts are spread first, so the leg's own fields win over them. Without facts the coverage is
 * 0, which is what makes estimate step in. A leg there and back over a line of 3000 m has a length
 * of 6000.
 */
export function readLeg({ properties, geometry }: TourLeg, facts: LegFacts | undefined): NamerLeg {
  const { mode, ref, back = false, from, to } = properties;
  const line = geometry.coordinates;
  const once = metresAlong(line).at(-1)!;
  return {
    ...facts,
    mode,
    ref,
    back,
    line,
    from,
    to,
    once,
    length: Number.isFinite(facts?.length) ? facts!.length : once * (back ? 2 : 1),
    coverage: facts?.coverage ?? 0,
    up: facts?.up ?? Number.NaN,
    down: facts?.down ?? Number.NaN,
  };
}

/** Climbs and drops of unknown ground, from lengths alone. True where that was needed. */
export function estimate(legs: readonly NamerLeg[]): boolean {
  // Transit is never estimated; heights it lacks count as 0 in the totals.
  const unknown = legs.filter(
    ({ mode, coverage }) => mode !== 'transit' && !isGroundKnown(coverage),
  );
  for (const leg of unknown) {
    // Taken from `once`, not `length`, since the height is gained one way. A skin leg there and
    // back over 1000 m gets 220 up and 220 down. A mode without a rate gets 0.
    const metres = leg.once * (RATES[leg.mode] ?? 0);
    const climbs = leg.mode === 'lift' || HUMAN_UP.has(leg.mode);
    leg.up = climbs ? metres : 0;
    leg.down = SKI_DOWN.has(leg.mode) || (leg.back && HUMAN_UP.has(leg.mode)) ? metres : 0;
  }
  return unknown.length > 0;
}

export interface Totals extends TourTotals {
  readonly length: number;
  readonly areas: TitleParts['areas'];
  readonly hTop: number;
  readonly top: LonLat | null;
}

/**
 * Call it after estimate: a climb that is still NaN adds nothing here, and the kind of tour would
 * be judged without it.
 */
export function totalsOf(legs: readonly NamerLeg[]): Totals {
  const areas = new Map<string, readonly [string, string]>();
  const runs = new Map<string, { name: string; difficulty: string }>();
  let [hTop, top]: [number, LonLat | null] = [Number.NaN, null];
  for (const { ref, hTop: height = Number.NaN, top: at = null } of legs) {
    // The first leg in an area or on a run decides its entry and its place in the order.
    if (ref && 'area' in ref && ref.area && !areas.has(ref.area[0]))
      areas.set(ref.area[0], ref.area);
    if (ref?.kind === 'run' && ref.name && !runs.has(ref.name)) {
      const difficulty = ('difficulty' in ref && ref.difficulty) || '';
      runs.set(ref.name, { name: ref.name, difficulty });
    }
    // Nothing compares as greater than NaN, so the first known height needs its own test. Of equal
    // heights the earlier one stays.
    if (height > hTop || (Number.isNaN(hTop) && Number.isFinite(height)))
      [hTop, top] = [height, at];
  }
  const own = legs.filter((leg) => !isRide(leg));
  // The way back of a climb is a descent off piste too, though its mode is one for going up.
  const offPiste = own.filter(
    ({ mode, back }) => mode === 'ski' || mode === 'unknown' || (HUMAN_UP.has(mode) && back),
  );
  const up = (leg: NamerLeg) => leg.up || 0;
  const down = (leg: NamerLeg) => leg.down || 0;
  return {
    own: sum(own, up),
    lift: sum(
      legs.filter(({ mode }) => mode === 'lift'),
      up,
    ),
    piste: sum(
      legs.filter(({ mode }) => mode === 'piste'),
      down,
    ),
    off: sum(offPiste, down),
    length: sum(legs, ({ length }) => length),
    areas: [...areas.values()],
    runs: [...runs.values()],
    hTop,
    top,
  };
}
