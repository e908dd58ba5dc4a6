// The release of height tiles that the 3D scene reads: a pyramid in Web Mercator, deep in a few places.
import { mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { cellEdges } from '../../client/geo/frame.ts';
import {
  key,
  SAMPLES,
  sampleLonLat,
  type Tile,
  tileBounds,
  tileOf,
} from '../../client/geo/mercator.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import { exists, readBytes, sha256, writeBytes, writeJson } from '../files.ts';
import { encodeNq1, gzipStill } from '../formats/nq1.ts';
import { madeCells } from '../made-up/cells.ts';
import { share } from '../made-up/share.ts';
import type { Size } from '../made-up/size.ts';
import type { Ground, Stage, World } from '../stage.ts';
import { heightCode } from './grids.ts';

type Bounds = readonly [w: number, s: number, e: number, n: number];

/**
 * What exists below the base level. `tiles` go down to `fine_maxz`, each entry of `fine` names its
 * own deepest level under a base tile "x_y", and the keys of `fine2.tiles` are tiles of level 16.
 */
interface Coverage {
  readonly z: number;
  readonly fine_maxz: number;
  readonly tiles: readonly (readonly [x: number, y: number])[];
  readonly fine: Readonly<Record<string, number>>;
  readonly fine2: { readonly z16_maxz: number; readonly tiles: Readonly<Record<string, number>> };
}

/** Every tile that touches a rectangle exists down to the base level. */
const REGIONS: Readonly<Record<string, Bounds>> = {
  alps: [10.5, 46.55, 11.75, 47.45],
  pyrenees: [0.4, 42.5, 0.9, 42.9],
  meran: [11.13, 46.66, 11.17, 46.69],
};
const BASE_Z = 13;

const COVERAGE: Coverage = {
  z: BASE_Z,
  fine_maxz: 16,
  /** Schaufelspitze and Zuckerhütl. */
  tiles: [
    [4348, 2881],
    [4349, 2881],
    [4348, 2882],
    [4349, 2882],
  ],
  /** Sölden and Aneto. */
  fine: { '4346_2882': 15, '4110_3021': 15 },
  /** Where the first view looks, and a spot beside it. */
  fine2: { z16_maxz: 18, tiles: { '34792_23051': 18, '34791_23055': 17 } },
};

/** West of it, and south, surveys are coarser. */
const SURVEYED = { west: 6.8, south: 45.8 };

/** Who wants a tile of a made-up cell gets it drawn. */
function coverageOf(size: Size): { regions: typeof REGIONS; coverage: Coverage } {
  const tiles = new Map(COVERAGE.tiles.map((tile) => [tile.join('_'), tile]));
  // Copies, because `pyramidTiles` reads the constants too and must not see the made-up cells.
  const fine = { ...COVERAGE.fine };
  const regions = { ...REGIONS };
  for (const cell of madeCells(size)) {
    const { w, s, e, n } = cellEdges(cell);
    const range = regionOfLon(w);
    const [west, south, east, north] = regions[range];
    regions[range] = [Math.min(west, w), Math.min(south, s), Math.max(east, e), Math.max(north, n)];
    // Tile rows count from the north, so the north edge gives the smallest y.
    const [left, top] = tileOf(w, n, BASE_Z);
    const [right, bottom] = tileOf(e, s, BASE_Z);
    for (let x = left; x <= right; x++) {
      for (let y = top; y <= bottom; y++) {
        // Tiles in the map go down to level 16, those in `fine` only to 15. Both are keyed by
        // address, so cells that share a tile list it once.
        if (w > SURVEYED.west && s > SURVEYED.south) tiles.set(`${x}_${y}`, [x, y]);
        else fine[`${x}_${y}`] = 15;
      }
    }
  }
  return { regions, coverage: { ...COVERAGE, tiles: [...tiles.values()], fine } };
}

/** Listed but not there: the scene draws its parent. */
const MISSING = key(16, 34789, 23049);
/** The outermost tile in the south-east has no data in its outer corner. */
const TORN = key(BASE_Z, ...tileOf(REGIONS.alps[2], REGIONS.alps[1], BASE_Z));

const DECIMETRES_THROUGH = 16;
/**
 * Tells readers how `encodeTile` writes its codes, so the two have to change together.
 */
const CODEC = {
  format: 'NQ1',
  samples: SAMPLES,
  bits: 16,
  frames: 2,
  nodata: 0,
  dmThrough: DECIMETRES_THROUGH,
  dmScale: 0.1,
  dmOffset: 0.1,
  cmScale: 0.01,
  cmOffset: 'per-tile',
};

const ROOT = 'terrain/merc';
/**
 * Tiles gather here until `finish` renames the whole folder to its version.
 */
const DRAFT = `${ROOT}/draft`;
const MANIFEST = `${ROOT}/manifest.json`;

function touchesRegion(z: number, x: number, y: number): boolean {
  const tile = tileBounds(z, x, y);
  return Object.values(REGIONS).some(
    ([w, s, e, n]) => tile.w <= e && tile.e >= w && tile.s <= n && tile.n >= s,
  );
}

/** The tile's descendants on the levels below it, down to `deepest`. */
function below([z, x, y]: Tile, deepest: number): Tile[] {
  const tiles: Tile[] = [];
  for (let level = z + 1; level <= deepest; level++) {
    // Each level doubles the side: 2, 4 and 8 tiles for the three levels below 13, which makes 4 +
    // 16 + 64 = 84. The tile itself is not among them.
    const side = 2 ** (level - z);
    for (let i = 0; i < side * side; i++) {
      tiles.push([level, x * side + (i % side), y * side + Math.floor(i / side)]);
    }
  }
  return tiles;
}

export function pyramidTiles(): Tile[] {
  const tiles: Tile[] = [];
  for (let z = 0; z <= BASE_Z; z++) {
    for (const [w, s, e, n] of Object.values(REGIONS)) {
      const [left, top] = tileOf(w, n, z);
      const [right, bottom] = tileOf(e, s, z);
      // One more all around: a tile that only shares an edge counts.
      for (let x = left - 1; x <= right + 1; x++) {
        for (let y = top - 1; y <= bottom + 1; y++) {
          // The margin can step over the edge of the world, where no tiles exist; level 0 has just
          // the one at 0, 0.
          const isTile = x >= 0 && y >= 0 && x < 2 ** z && y < 2 ** z;
          if (isTile && touchesRegion(z, x, y)) tiles.push([z, x, y]);
        }
      }
    }
  }
  const address = (text: string) => text.split('_').map(Number) as [number, number];
  for (const [x, y] of COVERAGE.tiles) tiles.push(...below([BASE_Z, x, y], COVERAGE.fine_maxz));
  for (const [text, deepest] of Object.entries(COVERAGE.fine)) {
    tiles.push(...below([BASE_Z, ...address(text)], deepest));
  }
  for (const [text, deepest] of Object.entries(COVERAGE.fine2.tiles)) {
    // These begin at level 16. The tiles above them come from the base tiles in `COVERAGE.tiles`
    // that they lie under.
    tiles.push(...below([16, ...address(text)], deepest));
  }
  // Regions overlap and share their upper levels, so the same tile turns up more than once.
  // Without this it would be baked and counted twice.
  const unique = new Map(tiles.map((tile) => [key(...tile), tile]));
  unique.delete(MISSING);
  return [...unique.values()];
}

export function encodeTile(ground: Ground, [z, x, y]: Tile): Buffer {
  const count = SAMPLES * SAMPLES;
  const heights = new Float64Array(count);
  const water = new Uint16Array(count);
  for (let j = 0, at = 0; j < SAMPLES; j++) {
    for (let i = 0; i < SAMPLES; i++, at++) {
      const [lon, lat] = sampleLonLat(z, x, y, i, j);
      heights[at] = ground.heightM(lon, lat);
      water[at] = Number(ground.isWater(lon, lat));
    }
  }
  const isFine = z > DECIMETRES_THROUGH;
  // Whole centimetres, so that neighbours with other offsets still meet exactly.
  const offset = isFine ? Math.floor(heights.reduce((a, b) => Math.min(a, b)) * 100) / 100 : 0.1;
  // The lowest codes start at 1 and 0 stays free for no data: with the offset 1437.26, a height of
  // 1437.268 m rounds to 143727 cm and gets code 2. Sixteen bits hold about 655 m of relief within
  // a fine tile.
  const codes = Uint16Array.from(heights, (height) =>
    isFine ? Math.round(height * 100) - Math.round(offset * 100) + 1 : heightCode(height),
  );
  if (key(z, x, y) === TORN) {
    for (let row = 90; row < SAMPLES; row++) codes.fill(0, row * SAMPLES + 90, (row + 1) * SAMPLES);
  }
  const scale = isFine ? 0.01 : 0.1;
  // The water frame is written even when it is empty, as the codec promises two frames.
  return gzipStill(encodeNq1({ w: SAMPLES, h: SAMPLES, frames: [codes, water], scale, offset }));
}

/** A few tiles a task: enough work to be worth the message. */
const TILES_PER_TASK = 16;

export const heightTiles: Stage<Tile[], string[]> = {
  name: 'height tiles',
  plan(world) {
    if (exists(world, MANIFEST)) return [];
    // `run` takes over whatever file it finds in the draft, so what an interrupted bake left
    // behind must go before the tiles of the usual world come in.
    rmSync(join(world.folder, DRAFT), { recursive: true, force: true });
    if (world.usual) shareTiles({ folder: world.usual }, world);
    const tiles = pyramidTiles();
    const tasks: Tile[][] = [];
    // `splice` empties the list as it goes, and the last task may be shorter.
    while (tiles.length) tasks.push(tiles.splice(0, TILES_PER_TASK));
    return tasks;
  },
  run: (tiles, world, ground) =>
    tiles.map((tile) => {
      // A tile already in the draft is kept and only hashed; others are drawn and written. Either
      // way the line returned is made from the bytes of the file.
      const path = `${DRAFT}/${key(...tile)}.nq.gz`;
      const drawn = readBytes(world, path);
      const file = drawn ?? encodeTile(ground, tile);
      if (!drawn) writeBytes(world, path, file);
      return `${key(...tile)} ${sha256(file)}`;
    }),
  finish(results, world) {
    const tiles = results.flat();
    if (!tiles.length) return;
    writeJson(world, `${DRAFT}/coverage.json`, coverageOf(world.size));
    // Read back so that the hash is that of the very bytes on disk.
    const coverage = readFileSync(join(world.folder, DRAFT, 'coverage.json'));
    // Sorting makes the version depend on the tiles alone and not on how they were split or
    // ordered.
    const version = `v-${sha256(coverage, ...tiles.sort())}`;
    mkdirSync(join(world.folder, ROOT), { recursive: true });
    renameSync(join(world.folder, DRAFT), join(world.folder, ROOT, version));
    // Comes last: `plan` takes the manifest for a finished release, and the folder it names must
    // be there by then.
    writeJson(world, MANIFEST, {
      schema: 1,
      complete: true,
      version,
      coverageSha256: sha256(coverage),
      tiles: tiles.length,
      codec: CODEC,
    });
  },
};

type Folder = Pick<World, 'folder'>;

/** A release that begins with the tiles of another. */
function shareTiles(from: Folder, to: Folder): void {
  // The other world needs a finished release, since its manifest says which folder to share.
  const { version } = JSON.parse(readFileSync(join(from.folder, MANIFEST), 'utf8'));
  share(join(from.folder, ROOT, version), join(to.folder, DRAFT));
}
