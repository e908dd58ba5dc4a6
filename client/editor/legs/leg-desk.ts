// Where legs are written. Readings of the paint and the person's own clicks write through the same builders: a
// reading into a copy of the tour, which it may have to throw away, a click into the tour itself.
import type { RouteHazards } from '../../avalanche/route/hazards.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { TourDocument } from '../../route/document/types.ts';
import type { SampledLine } from '../../route/line/sample-line.ts';
import type { LegStatsRecord, SampledLeg } from '../../route/stats/leg-stats.ts';
import type { RouteRequest } from '../../route/worker/route-client.ts';
import type { LegDanger } from '../checks/danger-checks.ts';

/** Thrown by what a newer reading has replaced. Nobody tells the person. */
export const STALE = Symbol('stale');

/** A leg read along the ground, every ten metres. */
export interface SampledRoute extends SampledLine, Omit<SampledLeg, keyof SampledLine> {
  readonly id: string;
  /** Changes with the leg's line, its mode and whether it is travelled there and back. */
  readonly geomSig: string;
  /** The same with the generation of what lies on the ground. */
  readonly sig: string;
  stats: LegStatsRecord;
  /** How far its avalanche danger is known. Not there for a lift or a bus. */
  readonly danger?: LegDanger;
  /** What the search for it has found so far; `avyEstimated` where no bulletin was published. */
  readonly hazards?: RouteHazards;
  readonly avyEstimated?: boolean;
  /** Metres between the heights that were searched, where they are farthest apart. */
  readonly groundM?: number;
}

export interface LegDesk {
  readonly doc: TourDocument;
  /** The variant that is written, "main" for the main line. */
  readonly vid: string;
  readonly samples: Map<string, SampledRoute>;
  /** Where a tour without legs begins. */
  start: LonLat | null;
  /** Null where a person adds legs. */
  readonly reading: {
    /** Goes into each leg: how many legs of the main line are the person's own. */
    readonly after: number;
    /** The node where a variant leaves the main line, once it is known. */
    from: string | null;
    /** Which heights the searches had, in words. */
    readonly terrain: Set<string>;
  } | null;
  /** Throws `STALE` once a newer reading has begun. */
  alive(): void;
  /** Lets the page work when this has held it for some milliseconds; then as `alive`. */
  slice(): Promise<void>;
  /** Waits for a search, which a newer reading cancels; then as `alive`. */
  wait<Answer>(request: RouteRequest<Answer>): Promise<Answer>;
}
