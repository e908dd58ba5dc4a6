// Runs in the page: the forecast's cells over the sample world.
import { browserRuntime } from '../../client/core/runtime.ts';
import { Frame } from '../../client/geo/frame.ts';
import { REGIONS } from '../../client/geo/regions.ts';
import { CellStore } from '../../client/ground/cells/cell-store.ts';
import { publishedGround as reads } from '../../client/ground/cells/published-ground.ts';
import type { TerrainIndex } from '../../client/ground/cells/terrain-index.ts';

/** Metres and the land-cover class at each place, once its cell has read both. */
export async function ground(places: [lon: number, lat: number][]) {
  const index = (await reads.json('/terrain/index.json')) as TerrainIndex;
  const frame = new Frame(REGIONS.alps.frame);
  const store = new CellStore(frame, { root: '/terrain', index }, { reads, clock: browserRuntime });
  await Promise.all(Object.keys(index.coarse).map((cell) => store.tile(cell).setTier('coarse')));
  return Promise.all(
    places.map(async ([lon, lat]) => {
      const point = frame.toWorld(lon, lat);
      await new Promise<void>((loaded) => store.landcoverAtAny(...point, loaded));
      return [store.heightAt(...point), store.landcoverAtAny(...point)];
    }),
  );
}
