// Tours as whole lines, square by square, with what their sources tell.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { tourDifficulty } from '../../client/tour/name/difficulty.ts';
import type { LegFacts } from '../../client/tour/name/leg-facts.ts';
import type { Size } from '../made-up/size.ts';
import { asSteps, squaresOf, type TileEntry, touches, writeTiles } from '../overlays/tiles.ts';
import type { World } from '../stage.ts';
import { thin } from '../ways/smooth.ts';
import { madeTours } from './made-tours.ts';
import { type Track, trackOf } from './skin.ts';
import { homeward, MAPPED_TOURS, type MappedTour } from './tour-map.ts';

/** Where mapped tours come from, as bits of `s`. */
export const VOLUNTEERS = 1;
export const SURVEY = 2;
export const TOUR_SITE = 4;
export const CLUB_SITE = 8;
export const CLUBS = 16;
const SOURCES = [
  TOUR_SITE,
  TOUR_SITE | CLUB_SITE,
  VOLUNTEERS,
  CLUB_SITE,
  TOUR_SITE | CLUBS,
  SURVEY,
  CLUBS,
];
const FIRST_ID = 70_001;
/** The tour site's own number of a tour. */
const routeId = (id: number) => 5 * id;
/** Of all mapped tours in their order, and of those that the tour site has. */
export const tourNumber = (at: number) => FIRST_ID + at;
export const siteRoutes = (size: Size) =>
  [
    ...MAPPED_TOURS.map((tour, at) => ({ tour, id: tourNumber(at), model: at })),
    ...madeTours(size),
  ].flatMap(({ tour, id, model }) =>
    SOURCES[model % SOURCES.length] & TOUR_SITE ? [{ tour, id, routeId: routeId(id) }] : [],
  );
/** What the network knows a tour by. */
export const tourId = ({ id }: { readonly id: number }): string => `t-${id}`;
const LABELS = ['L', 'WS', 'ZS', 'S', 'SS'];
const HARDEST = 4;
/** The open map and the clubs grade nothing. */
export const isGraded = (sources: number) => sources !== VOLUNTEERS && sources !== CLUBS;

/** From 1, easy, to 4; and in the sources' own words. */
export interface Grade {
  readonly d: number;
  readonly dl?: string;
}

/** How hard the ground is, from 0, with which the sources agree. */
export function gradeBy(level: number, sources: number): Grade {
  const own = level < HARDEST ? undefined : 'extreme';
  return { d: Math.min(HARDEST, level + 1), dl: isGraded(sources) ? LABELS[level] : own };
}

/** With the ground along it. */
export interface RatedTrack extends Track {
  readonly facts: LegFacts;
}

export interface WalkedTour {
  readonly tour: MappedTour;
  readonly id: number;
  readonly sources: number;
  readonly line: readonly LonLat[];
  readonly upM: number;
  readonly highestM: number;
  readonly aspects: number;
  readonly grade: Grade;
}

function levelOf(legs: readonly LegFacts[], totalAsc: number): number {
  const rated = legs.map((leg) => ({ mode: 'skin' as const, ...leg }));
  return tourDifficulty(rated, { totalAsc })?.index ?? 0;
}

/** Follows a tour over what was found for its legs. It begins where its lift ends, and leads down again. */
export function walk(tour: MappedTour, at: number, tracks: readonly RatedTrack[]): WalkedTour {
  const line: LonLat[] = [];
  const legs: LegFacts[] = [];
  let upM = 0;
  let liftM = 0;
  let aspects = 0;
  let highestM = 0;
  const down = tour.down.length ? tour.down : homeward(tour.up);
  for (const { stretch, isBack } of [...tour.up, ...down]) {
    const track = trackOf(stretch, tracks);
    if (stretch.isLift) {
      liftM += isBack ? 0 : track.facts.up;
      continue;
    }
    legs.push(track.facts);
    const points = isBack ? track.lines[0].toReversed() : track.lines[0];
    line.push(...(line.length ? points.slice(1) : points));
    upM += isBack ? track.facts.down : track.facts.up;
    aspects |= track.aspects;
    highestM = Math.max(highestM, track.highestM);
  }
  const sources = SOURCES[at % SOURCES.length];
  const grade = gradeBy(levelOf(legs, upM + liftM), sources);
  return { tour, id: tourNumber(at), sources, line, upM, highestM, aspects, grade };
}

const record = ({ tour, id, sources, line, upM, aspects, grade }: WalkedTour, tolM: number) => ({
  id,
  line: asSteps(thin(line, tolM)),
  name: tour.name,
  ...(sources !== VOLUNTEERS && { s: sources }),
  ...(sources & TOUR_SITE && { c: routeId(id) }),
  ...(sources & CLUB_SITE && { av: 11 * id }),
  ...(sources & SURVEY && { sw: 1 + (id % 3) }),
  ...(isGraded(sources) && grade),
  o: aspects,
  h: Math.round(upM),
});

export const FINEST_M = 3;

/** Tells what the index lists. */
export function writeTourLines(
  world: World,
  folder: string,
  tours: readonly WalkedTour[],
): Record<string, TileEntry> {
  const keys = squaresOf(tours.map(({ line }) => line));
  const fill = (box: GeoBox, key: string) => {
    // Each square thins its lines for itself, so copies of a tour differ.
    const tolM = FINEST_M * (1 + (keys.indexOf(key) % 3));
    const here = tours.filter(({ line }) => touches(line, box));
    return { ar: [], runs: here.map((tour) => record(tour, tolM)), lifts: [] };
  };
  return writeTiles(world, folder, keys, fill);
}
