// The files of lifts and runs.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { tileBox } from '../../client/geo/overlay-tiles.ts';
import { exists, sha256, writeJson } from '../files.ts';
import { asSteps, squaresOf, touches, writeTiles } from '../overlays/tiles.ts';
import type { Stage, World } from '../stage.ts';
import { layRuns } from './groom.ts';
import { layMadeAreas, skiAreas } from './made-areas.ts';
import {
  type MappedFeature,
  type MappedPiece,
  SKI_AREA_MAPS,
  type SkiAreaMap,
} from './piste-map.ts';
import { writeResorts } from './resort-files.ts';

const FOLDER = 'places/overlays/pistes';
/** Written last. */
const LAST = `${FOLDER}/pyrenees/index.json`;

/** Areas whose lifts and runs are known by a key to those who tell what is open. */
const TOLD = ['a10000000001', 'a10000000002', 'a10000000003'];

/**
 * Goes by the piece, not the whole run or lift, so each piece of a run has a key of its own. A
 * changed `sid` or `id` gives another key.
 */
export const featureKey = (sid: string, { id }: MappedPiece) => sha256(sid, String(id)).slice(0, 8);

/** Full squares come in parts, and full parts in smaller ones. */
const PARTS: Readonly<Record<string, readonly string[]>> = {
  E0110_N0465: ['2-0-0', '2-0-1', '2-1-1', '4-2-0', '4-2-1', '4-3-0', '4-3-1'],
};
/** Listed, though nothing lies in it. */
const EMPTY = { alps: 'E0115_N0470', pyrenees: 'W0005_N0425' };

/**
 * One piece with the line it takes on the map. Pieces of one run or lift must hold the same
 * `feature` object: `layMadeAreas` tells by it which copies get one name.
 */
export interface Drawn {
  readonly area: SkiAreaMap;
  readonly sid: string;
  readonly feature: MappedFeature;
  readonly piece: MappedPiece;
  readonly line: readonly LonLat[];
}

/** In a larger world, most squares with a ski area are as full. */
const QUARTERS = ['2-0-0', '2-0-1', '2-1-0', '2-1-1'];
/**
 * Lines that touch a square; with more than this it is split into quarters.
 */
const FULL = 250;

/**
 * Writes the tiles of one range and then their index. A line that crosses several tiles is in each
 * of them.
 */
function write(world: World, range: 'alps' | 'pyrenees', lifts: Drawn[], runs: Drawn[]): void {
  const lines = [...lifts, ...runs].map(({ line }) => line);
  const isFull = (square: string) => {
    const box = tileBox(square);
    return box && lines.filter((line) => touches(line, box)).length > FULL;
  };
  // Parts set by hand go before the count, and a square with neither stays whole. `E0110_N0465`
  // becomes `E0110_N0465-2-0-0` and so on, without a tile for the square itself.
  const keys = [...squaresOf(lines), EMPTY[range]].flatMap((square) => {
    const parts = PARTS[square] ?? (isFull(square) ? QUARTERS : undefined);
    return parts?.map((part) => `${square}-${part}`) ?? [square];
  });
  // Includes the made areas, whose copies carry a `sid` that the sample's own list lacks.
  const names = new Map(skiAreas(world.size).map(({ sid, name }) => [sid, name]));
  const tiles = writeTiles(world, `${FOLDER}/${range}`, keys, (box) => {
    const isHere = ({ line }: Drawn) => touches(line, box);
    const here = { runs: runs.filter(isHere), lifts: lifts.filter(isHere) };
    // Each tile numbers its areas afresh: `a` in a record is the place in this list, and so in
    // `ar`. Both come from the same filtered lines, so an area is always found.
    const sids = [...new Set([...here.runs, ...here.lifts].map(({ area }) => area.sid))];
    const record = ({ area, feature, piece, line }: Drawn) => ({
      id: piece.id,
      line: asSteps(line),
      name: feature.name,
      a: sids.indexOf(area.sid),
      ...(TOLD.includes(area.sid) && { k: featureKey(area.sid, piece) }),
      ...(piece.inTunnel && { tunnel: 1 }),
    });
    return {
      ar: sids.map((sid) => [sid, names.get(sid)]),
      runs: here.runs.map((run) => ({
        ...record(run),
        ...(run.feature.kind && { difficulty: run.feature.kind }),
        ...(TOLD.includes(run.area.sid) && { f: run.feature.ref }),
      })),
      lifts: here.lifts.map((lift) => ({ ...record(lift), type: lift.feature.kind })),
    };
  });
  writeJson(world, `${FOLDER}/${range}/index.json`, { tiles });
}

export const pisteFiles: Stage<number, LonLat[][][]> = {
  name: 'pistes',
  // One task for each area, by its place in `SKI_AREA_MAPS`; none if the last file of an earlier
  // run is there.
  plan: (world) => (exists(world, LAST) ? [] : SKI_AREA_MAPS.map((_, at) => at)),
  // An area's runs are laid together, as they keep apart from each other on one shared terrain.
  run: (at, _, ground) => layRuns(ground, SKI_AREA_MAPS[at]),
  // `lines` must be in the order of the plan: it is read by area, run and piece, just as `layRuns`
  // nests them.
  finish(lines, world) {
    if (!lines.length) return;
    const runs = SKI_AREA_MAPS.flatMap((area, at) =>
      area.runs.flatMap((feature, run) =>
        feature.pieces.map((piece, i) => {
          const { sid } = area;
          return { area, sid, feature, piece, line: lines[at][run][i] };
        }),
      ),
    );
    const lifts = SKI_AREA_MAPS.flatMap((area) =>
      area.lifts.flatMap((feature) =>
        feature.pieces.map((piece) => {
          // Lifts go straight from station to station and need no way found for them.
          const line = piece.stations.map(({ lon, lat }): LonLat => [lon, lat]);
          return { area, sid: area.sid, feature, piece, line };
        }),
      ),
    );
    // Copies the finished lines, so it has to wait for both lists.
    const made = layMadeAreas(world.size, lifts, runs);
    // Before the tiles, so that the file `plan` looks for is still missing if this fails.
    writeResorts(world, lifts, runs, made);
    const allLifts = [...lifts, ...made.flatMap((area) => area.lifts)];
    const allRuns = [...runs, ...made.flatMap((area) => area.runs)];
    // The Pyrenees have to stay last, since their index marks the whole stage as done.
    for (const range of ['alps', 'pyrenees'] as const) {
      const isHere = ({ area }: Drawn) => area.range === range;
      write(world, range, allLifts.filter(isHere), allRuns.filter(isHere));
    }
  },
};
