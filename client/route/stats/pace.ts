// How fast people travel in each mode, and what becomes of their skins.
import type { Mode } from '../document/types.ts';

/** Whether the climbing skins are on; the other modes leave them as they are. */
const SKINS: Readonly<Partial<Record<Mode, boolean>>> = {
  skin: true,
  ski: false,
  piste: false,
};

/** Modes in which the person climbs, and those that go down on skis. */
export const HUMAN_UP: ReadonlySet<Mode> = new Set<Mode>(['skin', 'boot', 'walk']);
export const SKI_DOWN: ReadonlySet<Mode> = new Set<Mode>(['ski', 'piste']);

/** A lift, a bus or a train carries the person. */
export const isRide = ({ mode }: { readonly mode?: Mode }): boolean =>
  mode === 'lift' || mode === 'transit';

export interface Pace {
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

export interface SkinChange {
  /** The leg that it leads into. */
  readonly before: number;
  readonly on: boolean;
}

export function transitions(modes: readonly Mode[]): { count: number; at: SkinChange[] } {
  const at: SkinChange[] = [];
  let worn: boolean | undefined;
  for (const [before, mode] of modes.entries()) {
    const on = SKINS[mode];
    if (on === undefined) continue;
    if (worn !== undefined && worn !== on) at.push({ before, on });
    worn = on;
  }
  return { count: at.length, at };
}

export function fmtDuration(sec: number): string {
  if (!Number.isFinite(sec)) return '–';
  const minutes = Math.round(sec / 60);
  if (minutes < 60) return `${minutes} min`;
  return `${Math.floor(minutes / 60)} h ${String(minutes % 60).padStart(2, '0')}`;
}
