// One observation of somebody on the snow, about one square of the forecast: the record that is kept and sent.
// Depths are centimetres, angles degrees; null is what nobody has told.
import type { RegionId } from '../../geo/regions.ts';
import type {
  AVY_SIZES,
  AVY_TRIGGER,
  AVY_WHEN,
  AVY_WHERE,
  FIRM_KINDS,
  FLAGS,
  METHODS,
  SCHEMA,
  SLOPE_SOURCES,
  SURFACES,
  TEST_RESULTS,
  TESTS,
  WINDS,
  WordOf,
} from './words.ts';

export interface SnowAnswer {
  /** The probe did; else the depths are the least that there is. */
  readonly reached_ground: boolean;
  /** Where the person stands. */
  readonly you_cm: number | null;
  /** The least and the greatest over the square. */
  readonly lo_cm: number | null;
  readonly hi_cm: number | null;
  /** Loose snow, above the first firm layer. */
  readonly pow_cm: number | null;
  readonly method: WordOf<typeof METHODS> | null;
  /** False while the numbers are the forecast's own. */
  readonly edited: boolean;
}

export interface SnowDetail {
  /** From 1, crust, to 5, light. */
  readonly pow_quality: number | null;
  readonly pow_on: WordOf<typeof FIRM_KINDS> | null;
  readonly surface: readonly WordOf<typeof SURFACES>[] | null;
  readonly wind: WordOf<typeof WINDS> | null;
}

export interface NoSignsAnswer {
  /** A column test was dug. */
  readonly dug: boolean;
}

export interface SlideAnswer {
  readonly size: WordOf<typeof AVY_SIZES>;
  readonly when: WordOf<typeof AVY_WHEN>;
  readonly where: WordOf<typeof AVY_WHERE>;
  readonly trigger: WordOf<typeof AVY_TRIGGER> | null;
}

export interface TestAnswer {
  /** Null for the terrain model's, which the record has anyway. */
  readonly slope_measured_deg: number | null;
  readonly slope_source: WordOf<typeof SLOPE_SOURCES>;
  readonly test: WordOf<typeof TESTS>;
  readonly result: WordOf<typeof TEST_RESULTS> | null;
  readonly taps: number | null;
  readonly weak_layer_cm: number | null;
  readonly flags: readonly WordOf<typeof FLAGS>[] | null;
}

/** The answer with its kind. */
export type Payload =
  | { readonly kind: 'snow'; readonly snow: SnowAnswer }
  | { readonly kind: 'avy_nosigns'; readonly avy: NoSignsAnswer }
  | { readonly kind: 'avy_slid'; readonly avy: SlideAnswer }
  | { readonly kind: 'avy_test'; readonly avy: TestAnswer };

/** The terrain of the square. */
export interface TerrainReading {
  readonly elev_m: number;
  readonly slope_deg: number;
  readonly aspect_deg: number;
  /** Over the circle in which the person may stand. */
  readonly slope_min_deg: number;
  readonly slope_max_deg: number;
  /** Metres to either side that the slope was measured over, and between the heights. */
  readonly step_m: number;
  readonly res_m: number;
}

export interface ReportedPoint {
  readonly lat: number;
  readonly lon: number;
  readonly acc_m: number | null;
  readonly source: 'gps' | 'map';
  /** The cross was moved off the square in which the device is. */
  readonly nudged: boolean;
  readonly alt_m: number | null;
  readonly alt_acc_m: number | null;
  readonly heading_deg: number | null;
  readonly speed_ms: number | null;
  readonly fix_at_ms: number | null;
}

/** What every report tells, whatever was seen. */
export interface ReportBase {
  readonly region: RegionId;
  readonly square: {
    readonly cell: string;
    readonly col: number;
    readonly row: number;
    readonly w_m: number;
    readonly h_m: number;
  };
  readonly observer: {
    readonly name: string | null;
    readonly ref_length_cm: number | null;
    readonly ref_declared: boolean;
  };
  readonly device: Readonly<Record<string, unknown>> | null;
  readonly session: { readonly opened_utc: string; readonly open_ms: number } | null;
  readonly gps: ReportedPoint;
  readonly dem: TerrainReading | null;
  readonly model: {
    readonly product: string | null;
    readonly date: string | null;
    readonly run: string | null;
    readonly depth_cm: number | null;
    readonly for_today: boolean;
  };
}

export type FieldReport = ReportBase &
  Payload & {
    readonly schema: typeof SCHEMA;
    readonly id: string;
    readonly t_utc: string;
    readonly t_local: string;
    readonly tz: string;
    readonly app: { readonly test: boolean; readonly build: string };
    readonly detail?: SnowDetail;
  };
