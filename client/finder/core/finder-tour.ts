// A ski tour as the finder lists it, in one shape for the newer and the older tables.

export type TourId = string | number;

/** How one gets to a tour's start. */
export type StartKind = 'parking' | 'bus' | 'train' | 'lift_top' | 'lift_bottom';

/**
 * Made once a load and never changed. A value is null where the table has none, and absent where that kind of table
 * never has it. Further columns stay on the tour under their own names.
 */
export interface FinderTour {
  /** The old ranking's letter: Pyrenees or all else. */
  readonly r: 'a' | 'p';
  readonly region: string;
  readonly graph: boolean;
  /** What newer rankings know the tour by. */
  readonly tid: TourId;
  /** What the old ranking knows the tour by. */
  readonly id: TourId;
  /** Its own over all ranges. */
  readonly key: string;
  readonly title: string;
  /** Folded, for the search. */
  readonly terms: string;
  readonly name: string;
  readonly sname: string;
  /** The start. */
  readonly lon: number;
  readonly lat: number;
  readonly tlon?: number | null;
  readonly tlat?: number | null;
  readonly zmax?: number | null;
  /** Climb and length, in metres. */
  readonly asc: number | null;
  readonly len: number | null;
  /** The steepest ground on the line, in degrees. */
  readonly smax?: number | null;
  /** 1 to 4; null or 0 for none. */
  readonly d?: number | null;
  readonly dl?: string | null;
  readonly dsrc?: unknown;
  /** One bit a source; 0 means the first one alone. */
  readonly s?: number | null;
  readonly c?: TourId | null;
  readonly av?: TourId | null;
  readonly nsrc?: number | null;
  readonly nphoto?: number | null;
  readonly ntext?: number | null;
  readonly rep?: number | null;
  /** Day of the latest trip report, YYYY-MM-DD. */
  readonly last?: string | null;
  /** Words, or the bits of an older table. */
  readonly flags?: readonly string[] | number | null;
  /** Shares of the descent worth skiing by its aspect: 8, from north clockwise, that sum to 1. */
  readonly fun_asp?: readonly number[] | null;
  /** Metres of that descent, and the heights between which most of it lies. */
  readonly fun_m?: number | null;
  readonly fun_lo?: number | null;
  readonly fun_hi?: number | null;
  readonly effort_h?: number | null;
  readonly effort_flat_h?: number | null;
  readonly effort_skin_h?: number | null;
  readonly effort_boot_h?: number | null;
  readonly slog_km?: number | null;
  readonly boot_m?: number | null;
  /** By month, January first, 0 to 15. */
  readonly season12?: readonly number[] | null;
  readonly season_guess?: unknown;
  readonly climb_cls?: unknown;
  readonly shape?: string | null;
  /** The `tid` of the tour that this one is another approach of; empty for none. */
  readonly main?: TourId | null;
  readonly start?: TourId | null;
  readonly start_n?: string | null;
  readonly start_kind?: StartKind | null;
  readonly area: TourId | null;
  readonly area_n: string | null;
  readonly hut?: TourId | null;
  readonly hut_n?: string | null;
  readonly dest: TourId | null;
  readonly dest_n: string | null;
  readonly via: readonly TourId[];
  /** Start area and goal by their older names, 0 for none. */
  readonly g: TourId;
  readonly v: TourId;
  readonly from: string | null;
  readonly to: string | null;
}
