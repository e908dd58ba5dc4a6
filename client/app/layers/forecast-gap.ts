// What the map lacks of the snow that it is to show.
import { isChange } from '../../core/map-layers.ts';
import { hasForecast } from '../../forecast/calendar.ts';
import { cellOf } from '../../geo/frame.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import type { ShellContext } from '../shell-context.ts';
import { createViewRays } from '../view-rays.ts';

/** Share of the ground in view from which on it is worth a line of the legend. */
const LEAST_SHARE = 0.04;
/** Metres under a pixel from which on the picture of the whole range stands in for missing snow. */
const PICTURE_FROM_M = 23;

type Context = Pick<ShellContext, 'S' | 'env' | 'map'>;

/** Whether the picture of the whole range has the layer, or may have it in a moment. */
export function isPictured({ S }: Pick<Context, 'S'>): boolean {
  const { hasDay = false, hasBase = false } = S.ov?.image ?? {};
  return isChange(S.layer) ? hasBase : hasDay;
}

/** Whether there is snow that a change can be counted from: near by, that of some cell that has the shown day's. */
export function hasBase({ S, env, map }: Context): boolean {
  if (!isChange(S.layer)) return true;
  const isPublished = hasForecast(env.prevRowOf(), S);
  if (map.ovShowing()) return isPublished || isPictured({ S });
  if (!isPublished) return false;
  const cells = [...(S.ts?.tiles.values() ?? [])].filter(({ fieldA }) => fieldA);
  return cells.length === 0 || cells.some(({ fieldWish }) => fieldWish?.[1] !== null);
}

/**
 * Whether ground in view has the colour that stands for no forecast.
 *
 * The last answer stands while the camera moves, since rays are dear and nobody reads the legend then. It also does
 * while ground, indexes or pictures are on their way: through a gap in the ground a ray meets what is hidden later.
 */
export function createForecastGap(ctx: Context): () => boolean {
  const { S, env, map } = ctx;
  const lookAround = createViewRays(ctx);
  let isSeen = false;

  /** The day's indexes tell: a cell that the map holds no snow of may only be farther than it has planned. */
  function isLacking({ x, z }: GroundHit): boolean {
    const { ts, ix } = S;
    if (!ts || !(ix?.fine || ix?.coarse)) return false;
    const cell = cellOf(...ts.frame.toGeo(x, z));
    const isListed = env.hasField(ix.fine, cell) || env.hasField(ix.coarse, cell);
    if (!isListed || !isChange(S.layer)) return !isListed;
    return !env.hasField(ix.pfine, cell) && !env.hasField(ix.pcoarse, cell);
  }

  return () => {
    if (S.layer === 'off' || !S.ts || map.ovShowing()) return false;
    const isComing = S.firstPass || S.lodBusy > 0 || !S.ix || S.ov?.coming;
    if (isComing || map.camMoving()) return isSeen;
    const { topoMpp, fogFar } = S.ts.shared;
    const hasPicture = isPictured(ctx);
    const { rays, distancesM } = lookAround();
    const hits = rays.filter((hit) => hit !== null);
    const bare = hits.filter((hit, i) => {
      const distanceM = distancesM[i]!;
      const pixelM = topoMpp.value * Math.max(1, distanceM / map.viewDistance());
      const isPictured = hasPicture && pixelM >= PICTURE_FROM_M;
      return distanceM < fogFar.value && !isPictured && isLacking(hit);
    });
    isSeen = bare.length > LEAST_SHARE * hits.length;
    return isSeen;
  };
}
