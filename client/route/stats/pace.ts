// How fast people travel in each mode. These paces share a tour's time out among its legs. How long
// the whole takes, `tour-time.ts` says.

interface Pace {
  /** Units an hour, one unit being a kilometre or 100 m of height. */
  readonly skin: number;
  readonly boot: number;
  readonly walk: number;
  readonly ski: number;
  readonly piste: number;
  readonly liftWaitMin: number;
  /** Degrees of a comfortable skin track. */
  readonly skinIdeal: number;
  /** Extra share of a winding track for its kick turns. */
  readonly kick: number;
  /** Metres a second of each type of lift. */
  readonly lift: Readonly<Record<string, number>>;
}

export const PACE: Pace = {
  skin: 4,
  boot: 3,
  walk: 4,
  ski: 10,
  piste: 12,
  liftWaitMin: 4,
  skinIdeal: 20,
  kick: 0.12,
  lift: {
    gondola: 6,
    cable_car: 8,
    chair_lift: 4,
    mixed_lift: 5,
    funicular: 8,
    railway: 6,
    't-bar': 3,
    platter: 3,
    drag_lift: 3,
    'j-bar': 3,
    rope_tow: 2,
    magic_carpet: 0.7,
  },
};
