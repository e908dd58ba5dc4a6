// The colours of a mast's error in centimetres: on the map, and as words on a dark panel.
import { residColor } from '../look/format.ts';
import { niceCeil } from '../look/round-steps.ts';
import type { StationRecord } from '../map/ports/stations.ts';
import type { Rgba } from '../shading/colour.ts';

const USUAL_SCALE_CM = 30;
const LEAST_SCALE_CM = 10;
/** The worst masts of a day may exceed the scale. */
const SHARE_WITHIN = 0.9;
const UNGRADED: Rgba = [0.6, 0.6, 0.6, 0.85];
/** How much of the colour stays in words; the rest is white. */
const WORD_SHARE = 0.62;

/** Centimetres of error at full colour. */
export function errorScale(stations: readonly StationRecord[]): number {
  const sizes = stations
    .flatMap(({ err_converted_cm: error }) => (error == null ? [] : Math.abs(error)))
    .sort((a, b) => a - b);
  if (!sizes.length) return USUAL_SCALE_CM;
  const most = sizes[Math.floor(SHARE_WITHIN * (sizes.length - 1))];
  return Math.max(LEAST_SCALE_CM, Math.round(100 * niceCeil(most / 100)));
}

export const markColour = (error: number | null | undefined, scale: number): Rgba =>
  error == null ? UNGRADED : residColor(error, scale);

export function wordColour(error: number, scale: number): string {
  const [r, g, b] = residColor(error, scale);
  const lifted = [r, g, b].map((part) => Math.round(255 * (part * WORD_SHARE + 1 - WORD_SHARE)));
  return `rgb(${lifted.join(',')})`;
}
