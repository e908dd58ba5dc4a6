// One statement of a bulletin, the place that it is asked about, and what came of it.
import type { AdviceLine, ConditionsRule, PeriodKey, ProblemZone } from './day-file.ts';

/**
 * From a problem zone, a line of advice or a rule. The newer names (`above_m`, `aspects`,
 * `terrain_any`) stand beside the older ones (`lo`, `asp`, `terrain`) and go before them.
 */
export interface BulletinStatement
  extends Omit<ProblemZone, 'type'>,
    Omit<AdviceLine, keyof ProblemZone>,
    Omit<ConditionsRule, keyof ProblemZone | keyof AdviceLine> {
  readonly type?: string;
  /** It is one of the service's own problem zones. */
  readonly structure?: boolean;
  /** Of the quote, where the prose that it was read from tells. */
  readonly lang?: string;
}

export type MatchState = 'applies' | 'outside' | 'unresolved';

export type SunSide = 'sunny' | 'shady';

export interface TreelineEstimate {
  readonly z: number;
  readonly source: 'forest' | 'regional' | 'given';
  /** Metres to either side that count as near it. */
  readonly band: number | null;
  readonly n?: number;
  /** Metres around the place that were looked at. */
  readonly r?: number | null;
  readonly low?: number | null;
  readonly high?: number | null;
  readonly seen?: number;
  readonly radius?: number;
}

export interface SiteLandCover {
  readonly code: number;
  readonly name: string;
  readonly forest?: boolean;
}

/** A place in the form in which statements are asked about it. NaN: not measured. */
export interface EvaluatorSite {
  readonly region: string | null;
  /** Metres above the sea. */
  readonly z: number;
  /** Degrees. */
  readonly msa: number;
  /** Read from heights 30 m apart, on which slopes come out too flat. */
  readonly isCoarse: boolean;
  /** Octants that steep ground faces, a bit each from north; null where nobody looked. */
  readonly mask: number | null;
  /** That steep ground lies around the very spot, which may face another way. */
  readonly isAround: boolean;
  /** Going by the aspects; null where they face both sides, or neither. */
  readonly sun: SunSide | null;
  readonly landcover: SiteLandCover | null;
  readonly treeline: TreelineEstimate | null;
  /** Terrain tags found here; null where nobody looked. */
  readonly terrain: ReadonlySet<string> | null;
  readonly period: PeriodKey | null;
  readonly day: string | null;
}

/** What a caller knows of a place, before it is put in order. */
export interface LooseSite
  extends Partial<Omit<EvaluatorSite, 'z' | 'msa' | 'treeline' | 'period'>> {
  readonly z?: number | null;
  readonly msa?: number | null;
  /** Null where nobody knows it: statements that speak of it then stay open. */
  readonly treeline: TreelineEstimate | null;
  readonly period?: string | null;
}

/** By what a statement can narrow down where and when it holds, in the order in which it is told. */
export const DIMENSIONS = [
  'period',
  'time',
  'elevation',
  'altitude',
  'aspect',
  'sun',
  'slope',
  'terrain',
  'also',
] as const;

export type Dimension = (typeof DIMENSIONS)[number];

/** What would have to be known to decide an open dimension. */
export type Missing =
  'clock' | 'elevation' | 'treeline' | 'metres' | 'aspect' | 'sunSide' | 'steepness' | 'terrain';

export interface DimensionAnswer {
  readonly dim: Dimension;
  readonly state: MatchState;
  readonly why: string;
  readonly missing?: Missing;
  /** Of the terrain that the statement names: what was found here. */
  readonly tags?: readonly string[];
  readonly via?: 'detector' | 'landcover';
}

export interface StatementEvaluation {
  readonly state: MatchState;
  /** One for each dimension that the statement names. */
  readonly dims: readonly DimensionAnswer[];
  /** What decided it. */
  readonly why: readonly string[];
  readonly site: EvaluatorSite;
}

export interface DimensionSentence {
  readonly dim: Dimension;
  readonly text: string;
}

/** One statement at one place in plain words, its parts kept apart so that a card can set them. */
export interface StatementExplanation extends StatementEvaluation {
  readonly rule: BulletinStatement;
  readonly kind: string;
  /** What the bulletin says, as a sentence that names it as the speaker. */
  readonly service: string;
  /** The service's own words. */
  readonly quote: string | null;
  /** What was measured here and fits. */
  readonly matched: readonly DimensionSentence[];
  /** What only somebody on the spot can tell. */
  readonly check: readonly DimensionSentence[];
  /** All of it. */
  readonly line: string;
  /** In about a dozen words. */
  readonly brief: string;
}

export interface AllExplanations {
  /** Without those that lie outside the place; what counts most comes first. */
  readonly items: readonly StatementExplanation[];
  /** In the order of the statements. */
  readonly all: readonly StatementExplanation[];
  readonly applies: number;
  readonly unresolved: number;
  readonly site: EvaluatorSite;
}
