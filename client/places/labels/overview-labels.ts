// Which names the far view of a whole range draws. Distances are metres from the camera to the look point.

/** From here the big range groups take over from the finer range names. */
export const OV_RANGE_FROM = 300_000;
/** Below it, names of the second tier compete for room too. */
const OV_T2_BELOW = 500_000;

export interface OverviewLabel {
  readonly kind?: string;
  /** The name of a range group. */
  readonly ovr?: boolean;
  /** Tier among the names chosen by hand; 0 for a place that is not. */
  readonly cur?: number;
}

export function ovLabelShows({ kind, ovr, cur = 0 }: OverviewLabel, viewD: number): boolean {
  const isDrawnAtDistance = cur === 1 || viewD < OV_T2_BELOW;
  if (ovr) return viewD >= OV_RANGE_FROM && isDrawnAtDistance;
  return cur > 0 && kind !== 'valley' && isDrawnAtDistance;
}
