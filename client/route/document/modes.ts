// Which modes climb, ski down or carry the person, and what becomes of the skins from one to the next.
import type { Mode } from './types.ts';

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
