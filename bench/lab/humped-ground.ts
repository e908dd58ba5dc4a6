// Loaded terrain with humps, and a camera over it.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { levelAlps, levelTile } from '../../client/merc/fake-scene.ts';

function humps() {
  const tile = levelTile(1500);
  const [heights] = tile.frames;
  for (let i = 0; i < heights.length; i++) heights[i] += 200 * Math.sin(i / 3) + 200;
  return tile;
}

/** The camera looks north and down at `middle`. */
export async function groundAround(middle: LonLat) {
  const alps = levelAlps({ readRaster: async () => humps() });
  const [x, z] = alps.frame.toWorld(...middle);
  alps.camera.position.set(x, 6500, z + 6000);
  alps.camera.lookAt(x, 1500, z);
  alps.camera.updateMatrixWorld();
  for (let i = 0; i < 200; i++) {
    alps.draw(false);
    await alps.runtime.advance(50);
  }
  return alps;
}
