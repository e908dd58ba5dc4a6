// Reads from the paint of a variant where it leaves the main line, where it joins it again, and whether
// it is another way up or down.
import { isOneOf } from '../../core/foreign-json.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { projectOnRoute, type RouteProfile } from '../bends/route-profile.ts';
import { isPosition } from '../document/position.ts';
import type { VariantFit } from '../document/types.ts';
import { distM } from '../line/distance.ts';
import type { PaintedCorridor } from '../strokes/corridor.ts';
import { atStation, findJoin, findSplit, fits } from './attachment.ts';
import { highestPlace, type RoutePlace } from './main-line.ts';
import { endReach, ownPart, shapeOf } from './own-part.ts';
import type { PaintedEnd } from './passes.ts';
import { VAR, type VariantNumbers } from './variant-rules.ts';

const KINDS = ['approach', 'descent'] as const;
export type VariantKind = (typeof KINDS)[number];

/** What the person settled, as the tour stores it; the rest is read from the paint. */
export interface VariantChoices {
  readonly kind?: VariantKind;
  /** Where a descent leaves the main line, or an approach joins it. */
  readonly split?: LonLat;
  readonly returns?: boolean;
  /** The ends that were on the main line, which may have been dragged away from under their paint. */
  readonly held?: { readonly from: boolean; readonly to: boolean };
  /** Held ends that were also on the way up or down that they belong to stay on it. */
  readonly fits?: VariantFit;
  /** 1 for each sample that is the variant's own whatever lies near it. */
  readonly own?: Uint8Array;
  readonly V?: Partial<VariantNumbers>;
}

/** What the reading saw. */
export interface VariantGuess {
  /** The paint begins and ends on the main line. */
  readonly startsOn: boolean;
  readonly endsOn: boolean;
  /** The variant's own part: metres between its ends, and climbed and descended in all. */
  readonly climbs: boolean;
  readonly net: number;
  readonly up: number;
  readonly down: number;
  /** It leaves from a top of the main line. */
  readonly top: boolean;
  /** What the person settled. */
  readonly hand: readonly ('kind' | 'split' | 'returns')[];
}

export interface AttachedVariant {
  readonly ok: true;
  /** First and last sample of its own part. */
  readonly i0: number;
  readonly i1: number;
  /** Null where it starts or ends on its own. */
  readonly from: RoutePlace | null;
  readonly to: RoutePlace | null;
  readonly kind: VariantKind;
  readonly fits: VariantFit;
  /** The sample farthest from the main line. */
  readonly apex: number;
  /** The sample up to which the route keeps away from the main line. */
  readonly avoidUntil: number;
  readonly guess: VariantGuess;
}

export type VariantPlan =
  AttachedVariant | { readonly ok: false; readonly why: 'empty' | 'on-main' };

const END_SLACK_M = 5;

/** `heights`: metres at the corridor's samples, NaN where unknown. */
export function variantPlan(
  corridor: PaintedCorridor,
  heights: Float64Array | null,
  main: RouteProfile | null,
  choices: VariantChoices = {},
): VariantPlan {
  if (corridor.n < 2) return { ok: false, why: 'empty' };
  const rules: VariantNumbers = { ...VAR, ...choices.V };
  const hand = settled(choices);
  if (main && main.n > 1) return attached(corridor, heights, main, rules, hand, choices);

  const last = corridor.n - 1;
  const { isFlat: _, ...shape } = shapeOf(heights, 0, last, rules);
  return {
    ok: true,
    i0: 0,
    i1: last,
    from: null,
    to: null,
    kind: hand.kind ?? (shape.climbs ? 'approach' : 'descent'),
    fits: { from: null, to: null },
    apex: 0,
    avoidUntil: 0,
    guess: { startsOn: false, endsOn: false, ...shape, top: false, hand: hand.names },
  };
}

/** Files hold anything: what is no choice was not made. */
function settled({ kind, split, returns }: VariantChoices) {
  const made = {
    ...(isOneOf(KINDS, kind) && { kind }),
    ...(isPosition(split) && { split }),
    ...(typeof returns === 'boolean' && { returns }),
  };
  return { ...made, names: (['kind', 'split', 'returns'] as const).filter((key) => key in made) };
}

function attached(
  corridor: PaintedCorridor,
  heights: Float64Array | null,
  main: RouteProfile,
  rules: VariantNumbers,
  hand: ReturnType<typeof settled>,
  { own, held, fits: fitted }: VariantChoices,
): VariantPlan {
  const part = ownPart(corridor, main, rules, own);
  if (!part) return { ok: false, why: 'on-main' };
  const { a, b, startsOn, endsOn, distances } = part;
  const { n, lon, lat, s, rad } = corridor;
  const last = n - 1;
  const at = (i: number): LonLat => [lon[i]!, lat[i]!];
  const isHeld = (side: 'from' | 'to', tip: number) =>
    held?.[side] === true && distances[tip]! <= rules.JOIN_MAX_M;

  const { isFlat, ...shape } = shapeOf(heights, a, b, rules);
  const topS = highestPlace(main);
  const touching = startsOn ? a - 1 : b + 1;
  const isBeforeTop =
    (startsOn || endsOn) && projectOnRoute(main, at(touching))!.s < topS - rules.PASS_M;
  const isClimb = shape.climbs || (isFlat && isBeforeTop);
  const kind = hand.kind ?? (isClimb ? 'approach' : 'descent');
  const attaching = (side: 'from' | 'to', as: VariantKind) => ({
    main,
    rules,
    isDescent: as === 'descent',
    topS,
    slackM: held?.[side] && fitted?.[side] === as ? rules.JOIN_MAX_M : rules.PASS_M,
    byHand: hand.split,
  });

  const endOf = (tip: number, edge: number): PaintedEnd => {
    const reach = endReach(corridor, tip, rules) + END_SLACK_M;
    return { tip: at(tip), edge: at(edge), reach, span: Math.abs(s[edge]! - s[tip]!) + 2 * reach };
  };
  const nearStart = heights?.filter(
    (h, i) => Number.isFinite(h) && i <= b && Math.abs(s[i]! - s[a]!) <= rules.SPLIT_LOOK_M,
  );
  const splitting = attaching('from', kind);
  const split = findSplit(splitting, {
    first: at(0),
    radius: rad[0]!,
    end: startsOn ? endOf(0, a - 1) : null,
    height: Math.max(...(nearStart ?? [])),
    isHeld: isHeld('from', 0),
  });
  let from = split.place;
  /** Whoever comes from elsewhere goes up with the tour, even if the way there leads down. */
  const joinsAs = from || hand.kind ? kind : 'approach';
  const joining = attaching('to', joinsAs);
  let to = findJoin(joining, from, {
    last: at(last),
    end: endsOn ? endOf(last, b + 1) : null,
    returns: hand.returns,
    isHeld: isHeld('to', last),
  });

  let i0 = startsOn ? a - 1 : 0;
  let i1 = endsOn && to ? b + 1 : last;
  if (from && !split.isTop) {
    const station = atStation(main, from, 'from', endReach(corridor, i0, rules));
    from = station.place;
    if (station.isOther && startsOn) i0 = nearestSample(corridor, from.ll, 0, i0);
  }
  if (to) {
    const station = atStation(main, to, 'to', endReach(corridor, i1, rules));
    to = from && station.place.s <= from.s ? null : station.place;
    if (to && station.isOther && endsOn) i1 = nearestSample(corridor, to.ll, i1, last);
  }

  let apex = i0;
  for (let i = i0; i <= i1; i++) if (distances[i]! > distances[apex]!) apex = i;
  return {
    ok: true,
    i0,
    i1,
    from: from && { s: from.s, ll: from.ll },
    to: to && { s: to.s, ll: to.ll },
    kind: to ? joinsAs : kind,
    fits: {
      from: from && fits(splitting, from) ? kind : null,
      to: to && fits(joining, to) ? joinsAs : null,
    },
    apex,
    avoidUntil: !from ? i0 : to ? apex : Infinity,
    guess: { startsOn, endsOn, ...shape, top: split.isTop, hand: hand.names },
  };
}

function nearestSample({ lon, lat }: PaintedCorridor, to: LonLat, first: number, last: number) {
  const distances = Array.from(lon.subarray(first, last + 1), (each, i) =>
    distM(each, lat[first + i]!, ...to),
  );
  return first + distances.indexOf(Math.min(...distances));
}
