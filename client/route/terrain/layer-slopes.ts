// How steep the ground is as the map's slope layer paints it, on the finest heights that the map has there.
import {
  gridResM,
  key,
  lat2v,
  lon2u,
  MAX_Z,
  nid,
  parseKey,
  SEG,
  sourceResM,
} from '../../geo/mercator.ts';
import type {
  FinestGround,
  HeightFunction,
  HeightTile,
  SlopeAspect,
} from '../../ground/ground-questions.ts';
import { slopeAspect } from '../../ground/readouts/slope-readout.ts';
import { sampleNodeHeight } from '../../merc/heights/row-polynomial.ts';
import { type SlopeSpan, slopeSpan } from '../../shading/slope.ts';
import type { DenseLine } from '../line/densify.ts';
import { type HeldTile, TileStore } from './tile-store.ts';

export type Places = Pick<DenseLine, 'lon' | 'lat'>;

export interface LayerSlopes {
  /** Null where the map has no ground, undefined where it has not been read: see `ensure`. */
  slopeAt(lon: number, lat: number): SlopeAspect | null | undefined;
  /** Reads what the slopes along these lines need, and answers whether it could. Never rejects. */
  ensure(lines: readonly Places[]): Promise<boolean>;
  /**
   * What `rule` finds on the same heights, by metres east and south of a place, however far it follows them: each tile
   * that it comes to is read. Null and undefined as above.
   */
  follow<Found>(
    lon: number,
    lat: number,
    rule: GroundRule<Found>,
  ): Promise<Found | null | undefined>;
  /** Moves whenever slopes may have become others. */
  readonly revision: number;
  forget(): void;
}

/** `dx` and `dz` are the metres between the heights, among which the place lies at (`column`, `row`) of its tile. */
type GroundRule<Found> = (
  heightAt: HeightFunction,
  dx: number,
  dz: number,
  column: number,
  row: number,
) => Found;

interface GroundAround {
  readonly under: MeasuredTile;
  /** Where the place lies among that tile's samples. */
  readonly at: readonly [column: number, row: number];
  readonly heightAt: HeightFunction;
  /** The first tile that a height was asked of in vain. */
  unread?: string;
}

interface MeasuredTile extends HeightTile {
  /** Metres across a tile of the level that was asked for, which a coarser one may stand in for. */
  readonly sizeM: readonly [eastWest: number, northSouth: number];
  readonly span: SlopeSpan;
}

/** Tiles held, 40 MB. A tour that needs more has its last slopes from the route's own heights. */
const MOST = 600;
const WHOLE = [0, 0, 1, 1] as const;

export function createLayerSlopes(finest: () => FinestGround | null | undefined): LayerSlopes {
  const tiles = new TileStore<MeasuredTile>({ epoch: finest, read }, MOST);

  async function read(id: string): Promise<HeldTile<MeasuredTile> | null> {
    const [z, x, y] = parseKey(id);
    const tile = await finest()?.read(z, x, y);
    if (!tile) return null;
    const parts = 2 ** (z - tile.z);
    const texelM = Math.max(...tile.texelM);
    const meshM = texelM / parts;
    const heights: MeasuredTile = {
      ...tile,
      sizeM: [(SEG * tile.texelM[0]) / parts, (SEG * tile.texelM[1]) / parts],
      span: slopeSpan(sourceResM(z, meshM), meshM, texelM),
    };
    return { heights, step: 360 / (SEG * 2 ** tile.z) };
  }

  /** The tiles last read. A slope is measured within four at most: each has its own place. */
  const memo = {
    revision: -1,
    ids: [0, 0, 0, 0],
    found: Array<MeasuredTile | null | undefined>(4),
  };

  /** Null where there is none, undefined for one that was not read. */
  function tileAt(z: number, x: number, y: number): MeasuredTile | null | undefined {
    if (memo.revision !== tiles.revision) {
      memo.revision = tiles.revision;
      memo.ids.fill(0);
    }
    const slot = (x & 1) + 2 * (y & 1);
    const id = nid(z, x, y);
    if (memo.ids[slot] !== id) {
      const tileKey = key(z, x, y);
      memo.ids[slot] = id;
      memo.found[slot] =
        tiles.peek(tileKey)?.heights ?? (tiles.isSettled(tileKey) ? null : undefined);
    }
    return memo.found[slot];
  }

  /** At the very place, so that the finest ground counts however small it is. */
  function levelAt(u: number, v: number): number {
    const side = 2 ** MAX_Z;
    return finest()?.levelAt(MAX_Z, Math.floor(u * side), Math.floor(v * side)) ?? -1;
  }

  /** Null where there is none, undefined where its own tile was not read. */
  function groundAt(lon: number, lat: number): GroundAround | null | undefined {
    const [u, v] = [lon2u(lon), lat2v(lat)];
    const z = levelAt(u, v);
    if (Number.isNaN(z)) return undefined;
    if (z < 0) return null;
    const side = 2 ** z;
    const [atX, atY] = [u * side, v * side];
    const under = tileAt(z, Math.floor(atX), Math.floor(atY));
    if (!under) return under;
    const { sizeM } = under;
    const across = 2 ** (z - under.z);
    const ground: GroundAround = {
      under,
      at: [SEG * (atX / across - under.x), SEG * (atY / across - under.y)],
      heightAt(east, south) {
        const [x, y] = [atX + east / sizeM[0], atY + south / sizeM[1]];
        const tile = tileAt(z, Math.floor(x), Math.floor(y));
        if (tile === undefined) ground.unread ??= key(z, Math.floor(x), Math.floor(y));
        if (!tile) return Number.NaN;
        const parts = 2 ** (z - tile.z);
        return sampleNodeHeight(tile.h, SEG, WHOLE, x / parts - tile.x, y / parts - tile.y);
      },
    };
    return ground;
  }

  return {
    slopeAt(lon, lat) {
      const ground = groundAt(lon, lat);
      if (!ground) return ground;
      const { span } = ground.under;
      const slope = slopeAspect(ground.heightAt, 0, 0, span.reach, span);
      return ground.unread ? undefined : slope;
    },

    async follow(lon, lat, rule) {
      let ground = groundAt(lon, lat);
      while (ground) {
        const found = rule(ground.heightAt, ...ground.under.texelM, ...ground.at);
        const { unread } = ground;
        if (!unread) return found;
        await tiles.load(unread);
        if (!tiles.isSettled(unread)) return undefined;
        ground = groundAt(lon, lat);
      }
      return ground;
    },

    async ensure(lines) {
      await finest()?.ready;
      const wanted = new Map<number, string>();
      for (const { lon, lat } of lines) {
        for (let i = 0; i < lon.length; i++) {
          const [u, v] = [lon2u(lon[i]!), lat2v(lat[i]!)];
          const z = levelAt(u, v);
          if (!(z >= 0)) continue;
          const gridM = gridResM(z, lat[i]!);
          const { reach, skiReach } = slopeSpan(sourceResM(z, gridM), gridM, gridM);
          // The range's frame is off by some hundredths.
          const around = (Math.max(reach, skiReach) / gridM + 1) / SEG;
          for (const x of [u * 2 ** z - around, u * 2 ** z + around]) {
            for (const y of [v * 2 ** z - around, v * 2 ** z + around]) {
              const at = [z, Math.floor(x), Math.floor(y)] as const;
              const id = nid(...at);
              if (!wanted.has(id)) wanted.set(id, key(...at));
            }
          }
        }
      }
      const held = [...wanted.values()].slice(0, MOST);
      await Promise.all(held.map((tile) => tiles.load(tile)));
      return held.every((tile) => tiles.isSettled(tile));
    },

    get revision() {
      return tiles.revision;
    },

    forget: () => tiles.clear(),
  };
}
