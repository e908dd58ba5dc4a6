// A tour's page may name its way up by connections alone. Most of them end at mere forks, so a step leads from one
// place that people know to the next. Pure.

import { lengthM } from '../../route/line/distance.ts';
import type { ChainStretch } from '../../tour/chain/tour-chain.ts';

/** In the form in which other pages list their steps themselves. */
export interface WayUpStep {
  readonly kind: 'lift' | 'tour';
  readonly a_n: string;
  readonly b_n: string;
  /** Metres. */
  readonly len: number;
}

export const isLift = ({ mode }: ChainStretch) => mode.startsWith('lift');

const metresOf = ({ coords }: ChainStretch): number =>
  lengthM({ lon: coords.map(([lon]) => lon), lat: coords.map(([, lat]) => lat) });

export function stepsOf(
  way: readonly ChainStretch[],
  start: string | undefined,
  {
    nameOf,
    kindOf,
  }: {
    /** Empty for a place that nobody has named. */
    readonly nameOf: (placeId: string) => string;
    /** What such a place is. */
    readonly kindOf: (placeId: string) => string;
  },
): WayUpStep[] {
  const steps: WayUpStep[] = [];
  const labelOf = (placeId: string) => nameOf(placeId) || kindOf(placeId);
  let at = start ?? way[0]?.a ?? '';
  let from = at;
  let len = 0;
  way.forEach((stretch, i) => {
    at = stretch.b === at ? stretch.a : stretch.b;
    len += metresOf(stretch);
    const next = way[i + 1];
    const goesOn = next && isLift(next) === isLift(stretch) && !nameOf(at);
    if (goesOn) return;
    const kind = isLift(stretch) ? 'lift' : 'tour';
    steps.push({ kind, a_n: labelOf(from), b_n: labelOf(at), len: Math.round(len) });
    from = at;
    len = 0;
  });
  return steps;
}
