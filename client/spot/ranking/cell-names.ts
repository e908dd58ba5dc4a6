// Names a cell after the nearest town, village or ski area. Metres of the range's frame.
import { t } from '../../core/language/i18n.ts';
import { compass8 } from '../../geo/compass.ts';

export interface Anchor {
  readonly name: string;
  readonly kind: string;
  readonly x: number;
  readonly z: number;
}

const SETTLED = ['town', 'village', 'ski'];
/** Within this the name alone will do. */
const NEAR_M = 3000;

function nearest(anchors: readonly Anchor[], x: number, z: number): Anchor | undefined {
  let best: Anchor | undefined;
  let least = Infinity;
  for (const anchor of anchors) {
    const away = (anchor.x - x) ** 2 + (anchor.z - z) ** 2;
    if (away >= least) continue;
    best = anchor;
    least = away;
  }
  return best;
}

/** Undefined where there is nothing to name it after. */
export function nameOf(anchors: readonly Anchor[], x: number, z: number): string | undefined {
  const settled = anchors.filter(({ kind }) => SETTLED.includes(kind));
  const anchor = nearest(settled, x, z) ?? nearest(anchors, x, z);
  if (!anchor) return undefined;
  const [east, north] = [x - anchor.x, anchor.z - z];
  const away = Math.hypot(east, north);
  if (away <= NEAR_M) return anchor.name;
  const sector = t(compass8((Math.atan2(east, north) * 180) / Math.PI));
  const km = Math.max(1, Math.round(away / 1000));
  return t('{km} km {sector} of {name}', { km, sector, name: anchor.name });
}
