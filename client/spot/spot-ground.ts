// How high and how steep the spot is, where it faces, and whether a cliff lies below: on the finest ground that there
// is, as tours tell it, from wherever somebody looks. Until that has been read, and without a link, the drawn ground
// answers.
import { cliffFacts, spotFallLine } from '../avalanche/route/fall-line.ts';
import { spotTerrain } from '../avalanche/terrain/spot-terrain.ts';
import type { CellStore } from '../ground/cells/cell-store.ts';
import type { FinestGround, GroundHit, SlopeAspect } from '../ground/ground-questions.ts';
import { heightOfHit } from '../ground/readouts/measured-height.ts';
import { isCoarseAt, slopeAspectAt } from '../ground/readouts/slope-readout.ts';
import type { SpotGround } from '../map/ports/avalanche.ts';
import { rowScaleAt } from '../merc/heights/height-margins.ts';
import { createLayerSlopes } from '../route/terrain/layer-slopes.ts';
import type { SpotHost } from './host.ts';
import { createSpotReads, type SpotAnswer } from './spot-reads.ts';

export interface ToldGround {
  /** Metres above the sea; NaN for unknown, as null is below. */
  readonly heightM: number;
  readonly slope: SlopeAspect | null;
  /** Both are those of far coarser ground than there is. */
  readonly isCoarse: boolean;
  readonly read: SpotGround | null;
}

/** Null where the finest ground ends. */
async function readGround(
  finest: FinestGround,
  lon: number,
  lat: number,
  lat0: number,
): Promise<SpotAnswer<SpotGround | null>> {
  const slopes = createLayerSlopes(() => finest);
  await slopes.ensure([{ lon: Float64Array.of(lon), lat: Float64Array.of(lat) }]);
  const slope = slopes.slopeAt(lon, lat);
  if (slope === undefined) throw new Error('the ground of the spot could not be read');
  if (!slope) return { value: null, isMissing: false };
  const heightM = (await slopes.follow(lon, lat, (heightAt) => heightAt(0, 0))) ?? Number.NaN;
  const cliff = await slopes.follow(lon, lat, (heightAt, dx, dz) =>
    cliffFacts(spotFallLine(heightAt, 0, 0, dx, dz)),
  );
  const terrain = await slopes.follow(lon, lat, (...ground) =>
    spotTerrain(...ground, rowScaleAt(lat, lat0)),
  );
  const isMissing = cliff === undefined || terrain === undefined;
  return { value: { heightM, slope, cliff, terrain }, isMissing };
}

export const drawnGround = (ts: CellStore | null, hit: GroundHit): ToldGround => ({
  heightM: heightOfHit(ts, hit),
  slope: ts && slopeAspectAt(ts, hit.x, hit.z),
  isCoarse: ts !== null && isCoarseAt(ts, hit.x, hit.z),
  read: null,
});

/** `landed`: there is something else to tell, or it is time to ask again. */
export function createSpotGround(
  { S, runtime }: Pick<SpotHost, 'S' | 'runtime'>,
  landed: () => void,
): (hit: GroundHit) => ToldGround {
  const reads = createSpotReads<SpotGround | null>(runtime, landed);

  return (hit) => {
    const { ts } = S;
    const finest = ts?.surface?.finest;
    if (finest) {
      const place = ts.frame.toGeo(hit.x, hit.z);
      const read = reads.want(place.join(), () => readGround(finest, ...place, ts.frame.lat0));
      if (read && typeof read !== 'string') {
        const { heightM, slope } = read;
        return { heightM, slope, isCoarse: false, read };
      }
    }
    return drawnGround(ts, hit);
  };
}
