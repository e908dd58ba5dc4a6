// Whether the map shows ground in the colour that stands for no forecast.
import type { GroundHit } from '../../ground/ground-questions.ts';
import type { ShellContext } from '../shell-context.ts';
import { createViewRays } from '../view-rays.ts';

/** Share of the ground in view from which on it is worth a line of the legend. */
const LEAST_SHARE = 0.04;
/** Metres under a pixel from which on the picture of the whole range stands in for missing snow. */
const PICTURE_FROM_M = 23;

/** The last answer stands while the camera moves: rays are dear, and nobody reads the legend then. */
export function createForecastGap(ctx: Pick<ShellContext, 'S' | 'map'>): () => boolean {
  const { S, map } = ctx;
  const lookAround = createViewRays(ctx);
  let isSeen = false;

  /** Snow that is still on its way is none. */
  function isLacking({ x, z }: GroundHit): boolean {
    const tile = S.ts?.tileAt(x, z);
    if (!tile) return true;
    const { fieldWish } = tile;
    return fieldWish === null || (S.layer === 'powder' && fieldWish?.[1] === null);
  }

  return () => {
    if (S.layer === 'off' || !S.ts || map.ovShowing()) return false;
    if (map.camMoving()) return isSeen;
    const { ovOn, ovOnB, topoMpp, fogFar } = S.ts.shared;
    const hasPicture = (S.layer === 'powder' ? ovOnB : ovOn).value > 0;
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
