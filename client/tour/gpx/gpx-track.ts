// A loaded file as a line on the ground, as fine as the ground that has loaded under it.
import { lineStep, spacingsUnder } from '../../ground/readouts/line-of-sight.ts';
import { type DenseLine, densify } from '../../route/line/densify.ts';
import type { MapGround } from './gpx-host.ts';
import type { GpxOutline } from './gpx-outline.ts';

export interface GpxTrack extends GpxOutline {
  /** One for each stretch. */
  readonly dense: readonly DenseLine[];
  /** Metres between its points. */
  readonly step: number;
}

/** Metres between the heights under it, of all that has loaded. */
export function trackSpacings({ probes }: GpxOutline, { ts, frame }: MapGround): number[] {
  if (!ts || !frame) return [];
  return spacingsUnder(
    ts,
    probes.map((at) => frame.toWorld(...at)),
  );
}

export const trackStep = (outline: GpxOutline, ground: MapGround): number =>
  lineStep(trackSpacings(outline, ground));

export const makeTrack = (outline: GpxOutline, step: number): GpxTrack => ({
  ...outline,
  step,
  dense: outline.stretches.map(({ lon, lat, most }) => densify(lon, lat, step, most)),
});
