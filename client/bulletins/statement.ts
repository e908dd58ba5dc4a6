// One statement of a bulletin, the place that it is asked about, and what came of it.
import type { AdviceLine, ConditionsRule, ProblemZone } from './day-file.ts';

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
  readonly __site: true;
  readonly region: string | null;
  /** Metres above the sea. */
  readonly z: number;
  /** Degrees. */
  readonly msa: number;
  /** Octants that steep ground faces, a bit each from north; null where nobody looked. */
  readonly mask: number | null;
  readonly sun: SunSide | null;
  readonly sunBasis: string | null;
  readonly landcover: SiteLandCover | null;
  readonly treeline: TreelineEstimate | null;
  /** Terrain tags found here; null where nobody looked. */
  readonly terrain: ReadonlySet<string> | readonly string[] | null;
  readonly period: 'all_day' | 'earlier' | 'later' | null;
  readonly day: string | null;
}

/**
 * What a caller knows of a place, before it is put in order. A `treeline` of null says that nobody
 * knows it; one left out stands for the regional one.
 */
export interface LooseSite {
  readonly region?: string | null;
  readonly z?: number | null;
  readonly msa?: number | null;
  readonly mask?: number | null;
  readonly sun?: SunSide | null;
  readonly sunBasis?: string | null;
  readonly landcover?: SiteLandCover | null;
  readonly treeline?: TreelineEstimate | null;
  /** The treeline as a plain number of metres. */
  readonly tl?: number | null;
  readonly terrain?: EvaluatorSite['terrain'];
  readonly period?: string | null;
  readonly day?: string | null;
}

export type Dimension =
  'period' | 'time' | 'elevation' | 'altitude' | 'aspect' | 'sun' | 'slope' | 'terrain' | 'also';

export interface DimensionAnswer {
  readonly dim: Dimension;
  readonly state: MatchState;
  readonly why: string;
  readonly tags?: readonly string[];
  readonly via?: 'detector' | 'landcover';
}

export interface StatementEvaluation {
  readonly state: MatchState;
  readonly dims: readonly DimensionAnswer[];
  readonly why: readonly string[];
  readonly site: EvaluatorSite;
  readonly period: EvaluatorSite['period'];
}

export interface BriefReading {
  readonly text: string;
  readonly hazard: string;
  readonly where: string;
  readonly here: string;
  readonly conditional: boolean;
}

export interface DimensionSentence {
  readonly dim: Dimension;
  readonly text: string;
}

/** One statement at one place in plain words, its parts kept apart so that a card can set them. */
export interface StatementExplanation {
  readonly state: MatchState;
  readonly kind: string;
  readonly service: string;
  readonly quote: string | null;
  readonly matched: readonly DimensionSentence[];
  readonly check: readonly DimensionSentence[];
  readonly terrain: readonly string[];
  readonly line: string;
  readonly short: string;
  readonly brief: string;
  readonly briefParts: BriefReading;
  readonly briefKind: string;
  readonly terrainHit: boolean;
  readonly dims: readonly DimensionAnswer[];
  readonly site: EvaluatorSite;
  readonly rule: BulletinStatement;
  readonly problem: string | undefined;
  readonly event: string | undefined;
}

export interface AllExplanations {
  readonly items: readonly StatementExplanation[];
  readonly all: readonly StatementExplanation[];
  readonly applies: number;
  readonly unresolved: number;
  readonly site: EvaluatorSite;
}
