// The published files of the avalanche bulletins. Any member may be missing: missing reads as empty.

/** A number of metres, or the treeline without a number. */
export type ElevationBound = number | 'treeline';

/** Which half of the day: `earlier` is the morning, `later` the afternoon. */
export type PeriodKey = 'all_day' | 'earlier' | 'later';

export type SubLevel = '+' | '=' | '-';

/** Holds elevations from `lo` up to, but not at, `hi`. */
export interface DangerBand {
  readonly lvl?: number;
  readonly sub?: SubLevel;
  readonly lo?: ElevationBound;
  readonly hi?: ElevationBound;
}

export interface ProblemZone {
  readonly type?: string;
  readonly per?: PeriodKey;
  /** The level of the problem's core zone, from services that rate one. */
  readonly lvl?: number;
  readonly sub?: SubLevel;
  /** Names of octants; none or all eight mean every aspect. */
  readonly asp?: readonly string[];
  readonly lo?: ElevationBound;
  readonly hi?: ElevationBound;
  readonly stab?: string;
  readonly freq?: string;
  readonly size?: number;
  readonly kind?: string;
}

/** Times are ISO date-times, each with the offset of its service: compare instants, never texts. */
export interface Bulletin {
  readonly src: string;
  readonly id?: string;
  readonly pub?: string;
  readonly from?: string;
  readonly to?: string;
  readonly max?: number;
  /** A preview of the day before, which has the level only. */
  readonly outlook?: true;
  readonly hl?: Readonly<Record<string, string>>;
  readonly danger?: Readonly<Partial<Record<PeriodKey, readonly DangerBand[]>>>;
  readonly problems?: readonly ProblemZone[];
  readonly tend?: { readonly type?: string; readonly from?: string; readonly to?: string };
}

/** What a service answered for the day; anything but "ok" gives no danger levels. */
export interface ServiceCoverage {
  readonly status?: string;
  readonly from?: string;
  readonly to?: string;
  readonly published?: string;
}

/** `links` are addresses by language, in which "{day}" stands for the file's day. */
export interface BulletinSource {
  readonly name?: string;
  readonly links?: Readonly<Record<string, string>>;
}

/** Our own estimate from the forecast's new snow, where no bulletin rates a region. */
export interface DangerEstimate {
  readonly dl?: number;
  readonly ce?: number;
  readonly asp?: readonly string[];
}

export interface AvalancheDayFile {
  readonly day?: string;
  readonly bulletins?: readonly Bulletin[];
  /** Index into `bulletins` by region id. */
  readonly regions?: Readonly<Record<string, number>>;
  readonly coverage?: Readonly<Record<string, ServiceCoverage>>;
  readonly sources?: Readonly<Record<string, BulletinSource>>;
  readonly estimates?: Readonly<Record<string, DangerEstimate>>;
}

/** One located statement, read from a bulletin's prose. */
export interface AdviceLine {
  readonly text?: string;
  readonly kind?: string;
  /** The service's own words. */
  readonly quote?: string;
  readonly problem?: string;
  readonly asp?: readonly string[];
  readonly lo?: ElevationBound;
  readonly hi?: ElevationBound;
  /** Degrees: slopes at least this steep. */
  readonly slope?: number;
  readonly time?: string;
  readonly terrain?: readonly string[];
}

/** Speaks for a region only when `src` and the instant `pub` are those of the region's bulletin. */
export interface AdviceItem {
  readonly src?: string;
  readonly pub?: string;
  readonly lang?: string;
  readonly summary?: string;
  readonly patterns?: readonly string[];
  readonly advice?: readonly AdviceLine[];
}

export interface AdviceFile {
  readonly schema?: string;
  readonly regions?: Readonly<Record<string, number>>;
  readonly items?: readonly AdviceItem[];
}

/** One structured statement, read from a bulletin's own language. */
export interface ConditionsRule {
  readonly event?: string;
  readonly problem?: string;
  readonly polarity?: string;
  readonly scope?: string;
  readonly example?: boolean;
  readonly modality?: string;
  readonly uncertainty?: boolean;
  readonly trigger?: string;
  readonly size?: number;
  readonly size_min?: number;
  readonly frequency?: string;
  readonly above_m?: ElevationBound;
  readonly below_m?: ElevationBound;
  readonly bounds_wording?: string;
  readonly aspects?: readonly string[];
  readonly aspect_scope?: string;
  readonly sun?: string;
  readonly slope_min_deg?: number;
  readonly terrain_any?: readonly string[];
  readonly also_requires?: string;
  readonly altitude?: string;
  readonly period?: string;
  readonly time?: string;
  readonly quote?: string;
  /** A finished sentence, in place of an event. */
  readonly text?: string;
  readonly kind?: string;
}
