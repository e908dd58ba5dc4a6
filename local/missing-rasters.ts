// A larger world's lists name rasters that nobody has written. A cell of the sample answers for each made-up one, and
// ground is drawn when somebody first asks for it.
import type { Tile } from '../client/geo/mercator.ts';
import { exists, writeBytes } from '../sample/files.ts';
import { lookOf } from '../sample/made-up/cells.ts';
import type { World } from '../sample/stage.ts';

const GROUND = /^\/terrain\/merc\/v-\w+\/(\d|1[0-8])\/(\d+)\/(\d+)\.nq\.gz$/;
const CELL = /[EW]\d{4}_N\d{4}(?=[^/]*\.(?:gz|png|bin)$)/;

/** Tells which file to ask for instead, once that is there. */
export const findRasters =
  (world: World, draw: (tile: Tile) => Promise<Uint8Array>) =>
  async (request: Request): Promise<Request> => {
    const { pathname } = new URL(request.url);
    if (exists(world, pathname)) return request;
    const [, ...tile] = GROUND.exec(pathname) ?? [];
    if (tile.length) {
      const [z, x, y] = tile.map(Number);
      writeBytes(world, pathname, await draw([z, x, y]));
      return request;
    }
    const like = pathname.replace(CELL, lookOf);
    return like === pathname ? request : new Request(new URL(like, request.url), request);
  };
