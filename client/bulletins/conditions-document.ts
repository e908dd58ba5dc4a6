// A region's avalanche conditions on a day in one record, as we build it from the day file and as it
// is published.
import type {
  AdviceLine,
  ConditionsRule,
  ElevationBound,
  PeriodKey,
  SubLevel,
} from './day-file.ts';

export interface VectorBand {
  readonly period: PeriodKey;
  readonly lvl: number;
  readonly sub?: SubLevel;
  readonly lo?: ElevationBound;
  readonly hi?: ElevationBound;
}

export interface VectorProblem {
  readonly type: string | null;
  readonly period?: PeriodKey;
  readonly asp?: readonly string[];
  readonly lo?: ElevationBound;
  readonly hi?: ElevationBound;
  readonly stability?: string;
  readonly frequency?: string;
  readonly size?: number;
  readonly kind?: string;
  /** The level of its core zone. */
  readonly core?: { readonly lvl: number; readonly sub?: SubLevel };
}

export interface UnplacedClause {
  /** The bulletin's words. */
  readonly quote?: string;
  /** Why no zone could be read from them. */
  readonly reason?: string;
  readonly note?: string;
}

export interface ConditionsVector {
  readonly src: string;
  readonly id: string | null;
  readonly pub: string | null;
  readonly valid: { readonly from: string | null; readonly to: string | null };
  readonly outlook?: true;
  /** The highest level, without its sub-level. */
  readonly max: number;
  readonly danger: readonly VectorBand[];
  readonly problems: readonly VectorProblem[];
  readonly tendency?: {
    readonly type: string;
    readonly from: string | null;
    readonly to: string | null;
  };
  readonly patterns?: readonly string[];
  /** The danger changes during the day. */
  readonly diurnal: boolean;
  readonly headline?: Readonly<Record<string, string>>;
  readonly notes?: readonly AdviceLine[];
  /** "text" when they were read from prose. */
  readonly notes_from?: string;
  readonly rules?: readonly ConditionsRule[];
  readonly rules_from?: string;
  readonly unresolved?: readonly UnplacedClause[];
  /** The region's treeline, metres, under either name. */
  readonly tl?: number;
  readonly treeline?: number;
}

/** Any member may be missing. */
export type PublishedVector = Partial<ConditionsVector>;

export interface ConditionsDocument {
  readonly schema?: string;
  /** Index into `vectors` by region id. */
  readonly regions?: Readonly<Record<string, number>>;
  readonly vectors?: readonly PublishedVector[];
}
