// The ground as the map reads it from the published files: what is counted on it agrees with what the map tells.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { decodeNq1 } from '../../client/core/raster/nq1.ts';
import { Frame, rectBetween } from '../../client/geo/frame.ts';
import { tileBounds } from '../../client/geo/mercator.ts';
import { REGIONS, type RegionId } from '../../client/geo/regions.ts';
import { TerrainRelease } from '../../client/ground/cells/terrain-release.ts';
import { MercCoverage } from '../../client/merc/release/merc-coverage.ts';
import { finestGround } from '../../client/merc/scene/finest.ts';
import {
  createRouteTerrain,
  type RouteTerrainStore,
} from '../../client/route/terrain/route-terrain.ts';
import type { World } from '../stage.ts';

const ROOT = 'terrain';

export async function openMapGround(
  { folder: own, usual: folder = own }: Pick<World, 'folder' | 'usual'>,
  region: RegionId,
): Promise<RouteTerrainStore> {
  const readBytes = (path: string) => {
    try {
      return readFileSync(join(folder, path.replace(/\?.*/, '')));
    } catch (cause) {
      throw Object.assign(new Error(`no ${path}`, { cause }), { status: 404 });
    }
  };
  const text = async (path: string) => readBytes(path).toString();
  const json = async (path: string) => JSON.parse(await text(path));
  const raster = async (path: string) => ({
    ...decodeNq1(gunzipSync(readBytes(path)), 'codes'),
    decodeMs: 0,
  });
  const clock = { after: () => () => {}, ticksMs: () => 0 };
  const frame = new Frame(REGIONS[region].frame);

  const index = await json(`${ROOT}/index.json`);
  const release = new TerrainRelease({ root: ROOT, index }, { raster, text }, clock);

  const { version, codec } = await json(`${ROOT}/merc/manifest.json`);
  const heightRoot = `${ROOT}/merc/${version}`;
  const finest = finestGround({
    heightRoot,
    heightCodec: codec,
    options: { readRaster: raster },
    cov: new MercCoverage(await json(`${heightRoot}/coverage.json`)),
    liveHeights: () => undefined,
    releaseRead: Promise.resolve(),
    metricsOf(...tile) {
      const { w, s, e, n } = tileBounds(...tile);
      return { rect: rectBetween(frame, w, s, e, n) };
    },
  });
  const ground = {
    release,
    surface: { finest },
    finestHeightAt: () => Number.NaN,
    finestResAt: () => Number.NaN,
  };
  return createRouteTerrain({ ts: () => ground, frame: () => frame, after: clock.after });
}
