// Whether a place lies in the zone of a problem or of a line of advice, as far as it was measured.
import { ALL_ASPECTS, aspMaskOf } from '../aspects.ts';
import { TREELINE } from '../danger/danger-scale.ts';
import { type ElevationRange, hasBound, holdsElevation } from '../elevation-range.ts';

export interface Zone extends ElevationRange {
  readonly asp?: readonly string[];
  /** Degrees: slopes at least this steep. */
  readonly slope?: number;
}

export interface ZonePlace {
  /** Metres above the sea. */
  readonly z?: number | null;
  /** Octants that steep ground faces. */
  readonly mask?: number | null;
  /** Degrees. */
  readonly msa?: number | null;
  /** The treeline, metres. */
  readonly tl?: number | null;
}

/** It names heights or aspects, and does not speak of the whole region. */
export const isZone = (zone: Zone) => hasBound(zone) || aspMaskOf(zone.asp) !== ALL_ASPECTS;

/** What was not measured lies outside a zone that asks for it. */
export function inZone(zone: Zone, { z, mask, msa, tl }: ZonePlace): boolean {
  if (!holdsElevation(zone, z ?? Number.NaN, tl ?? TREELINE)) return false;
  const critical = aspMaskOf(zone.asp);
  if (critical !== ALL_ASPECTS && !(critical & (mask ?? 0))) return false;
  return !Number.isFinite(zone.slope) || (msa ?? Number.NaN) >= Number(zone.slope);
}
