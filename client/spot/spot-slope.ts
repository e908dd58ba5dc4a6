// How steep the spot is, and where it faces, as tours tell it: on the finest ground that there is, from wherever
// somebody looks. Until that has been read, and without a link, the drawn ground answers.
import type { FinestGround, GroundHit, SlopeAspect } from '../ground/ground-questions.ts';
import { isCoarseAt, slopeAspectAt } from '../ground/readouts/slope-readout.ts';
import { createLayerSlopes } from '../route/terrain/layer-slopes.ts';
import type { SpotHost } from './host.ts';
import { createSpotReads } from './spot-reads.ts';

export interface SpotSlope {
  /** Null where nothing is known of the ground. */
  readonly slope: SlopeAspect | null;
  /** It is that of far coarser ground than there is. */
  readonly isCoarse: boolean;
}

/** Null where the finest ground ends. */
async function readSlope(
  finest: FinestGround,
  lon: number,
  lat: number,
): Promise<SlopeAspect | null> {
  const slopes = createLayerSlopes(() => finest);
  await slopes.ensure([{ lon: Float64Array.of(lon), lat: Float64Array.of(lat) }]);
  const slope = slopes.slopeAt(lon, lat);
  if (slope === undefined) throw new Error('the ground of the spot could not be read');
  return slope;
}

/** `landed`: there is something else to tell, or it is time to ask again. */
export function createSpotSlope(
  { S, runtime }: Pick<SpotHost, 'S' | 'runtime'>,
  landed: () => void,
): (hit: GroundHit) => SpotSlope {
  const reads = createSpotReads<SlopeAspect | null>(runtime, landed);

  return ({ x, z }) => {
    const { ts } = S;
    if (!ts) return { slope: null, isCoarse: false };
    const finest = ts.surface?.finest;
    if (finest) {
      const place = ts.frame.toGeo(x, z);
      const slope = reads.want(place.join(), async () => ({
        value: await readSlope(finest, ...place),
        isMissing: false,
      }));
      if (slope && typeof slope !== 'string') return { slope, isCoarse: false };
    }
    return { slope: slopeAspectAt(ts, x, z), isCoarse: isCoarseAt(ts, x, z) };
  };
}
