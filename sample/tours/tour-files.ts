// The files of ski tours: whole lines square by square, and the network of what they share.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import { exists, writeJson } from '../files.ts';
import type { Stage } from '../stage.ts';
import { lengthM, thin } from '../ways/smooth.ts';
import { writeGraph } from './graph-files.ts';
import { copiesOf } from './made-tours.ts';
import { openMapGround } from './map-ground.ts';
import { writePublishedTours } from './published-tours.ts';
import { skin } from './skin.ts';
import { FINEST_M, type RatedTrack, type WalkedTour, walk, writeTourLines } from './tour-lines.ts';
import { MAPPED_TOURS, STRETCHES, type Stretch } from './tour-map.ts';
import { trackFacts } from './whole-tour.ts';

/**
 * Finds one skin track per stretch, then turns the tracks into the files of the ski tours. The
 * plan hands out positions in STRETCHES, run finds a track and the facts of the ground along it,
 * and finish walks the mapped tours over these tracks, adds copies of them, and writes the graph,
 * the published tours and the tiles. The index at LAST marks the stage as done, so a run that
 * broke off before it starts over.
 */
const FOLDER = 'places/overlays/tours';
/** Written last. */
const LAST = `${FOLDER}/pyrenees/index.json`;

/** Such a tour is a traverse of several days. */
const LONG_KM = 50;
/** Where so many tours go, a second way runs beside the first. */
const CROWDED = 4;

/**
 * A tour without its own way down adds nothing for the way home, so returns along the way up don't
 * count towards CROWDED.
 */
const legs = MAPPED_TOURS.flatMap(({ up, down }) => [...up, ...down]);
const isCrowded = (stretch: Stretch) =>
  legs.filter((leg) => leg.stretch === stretch).length >= CROWDED;

/** Somebody drew a line across the map where no tour goes; the index says so. */
function misdrawn(tours: readonly WalkedTour[]): WalkedTour {
  const [first, second] = tours;
  // Joins the first points of two lines straight across the ground. The first tour has id 70_001,
  // so this one gets 70_000, which no mapped tour has.
  const line: LonLat[] = [first.line[0], second.line[0]];
  return { ...first, id: first.id - 1, line };
}

export const tourFiles: Stage<number, RatedTrack, Promise<RatedTrack>> = {
  name: 'ski tours',
  plan: (world) => (exists(world, LAST) ? [] : STRETCHES.map((_, at) => at)),
  async run(at, world, ground) {
    const stretch = STRETCHES[at];
    const { from, to } = stretch;
    const track = skin(ground, [from.lon, from.lat], [to.lon, to.lat], isCrowded(stretch) ? 2 : 1);
    const terrain = await openMapGround(world, regionOfLon(from.lon));
    // The facts come from the first line alone, also where a second was asked for.
    return { ...track, facts: await trackFacts(track.lines[0], terrain) };
  },
  finish(tracks, world) {
    if (!tracks.length) return;
    const own = MAPPED_TOURS.map((tour, at) => walk(tour, at, tracks));
    // Copies are made from lines thinned to 3 m, while the mapped tours themselves keep the points
    // they were walked with.
    const thinned = own.map((tour) => ({ ...tour, line: thin(tour.line, FINEST_M) }));
    const tours = [...own, ...copiesOf(thinned, world.size)];
    const isLong = ({ line }: WalkedTour) => lengthM(line) > 1000 * LONG_KM;
    writeGraph(
      world,
      tours.filter((tour) => !isLong(tour)),
      tracks,
    );
    writePublishedTours(world, tracks);
    const wrong = misdrawn(tours);
    const isAlpine = ({ tour }: WalkedTour) => tour.range === 'alps';
    // The misdrawn tour joins only here, so neither the graph nor the list of traverses contains
    // it.
    const alps = [...tours.filter(isAlpine), wrong];
    writeJson(world, `${FOLDER}/alps/index.json`, {
      tiles: writeTourLines(world, `${FOLDER}/alps`, alps),
      traverses: { over_km: LONG_KM, ids: tours.filter(isLong).map(({ id }) => id) },
      denied: { ids: [wrong.id] },
    });
    const pyrenees = tours.filter((tour) => !isAlpine(tour));
    writeJson(world, LAST, { tiles: writeTourLines(world, `${FOLDER}/pyrenees`, pyrenees) });
  },
};
