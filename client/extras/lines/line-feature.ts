// Lines as the map's extras keep them once their tile has come.

/** What any layer of lines draws. One line may lie in several tiles, under the same id. */
export interface DrawnLine {
  readonly id: string;
  /** Degrees, two points at least. Share these lists, never copy them: what is laid out once is known by them. */
  readonly lon: Float64Array;
  readonly lat: Float64Array;
}

/** A piste, a lift or a mapped tour. Texts are empty where nothing is known, and hold whatever was mapped. */
export interface LineFeature extends DrawnLine {
  /** Tours are runs. */
  readonly type: 'run' | 'lift';
  readonly name: string;
  /** A key of `DIFFICULTY`; empty for lifts. */
  readonly difficulty: string;
  /** A key of `LIFT_LABEL`; empty for runs. */
  readonly lift: string;
  /** Short id and name of the ski area. Compare the id as it stands. */
  readonly sid: string;
  readonly area: string;
  /** What live status and lists of passes know it by. */
  readonly k: string;
  /** The number on the piste's signs. */
  readonly ref: string;
  readonly tunnel: boolean;
}

/** What the sources of a mapped tour say of it, 0 or empty where they don't. */
export interface TourFeature extends LineFeature {
  /** Bits of `SRC`. */
  readonly s: number;
  /** Its ids at two of them. */
  readonly c: number;
  readonly av: number;
  /** Difficulty from 1 to 4, and in the source's own words. */
  readonly d: number;
  readonly dl: string;
  /** Which of the Swiss lists it comes from. */
  readonly sw: number;
  /** Its id in the tours' network. */
  readonly gid: string;
}
