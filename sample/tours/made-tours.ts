// The tours that a larger world has beside the sample's: its valleys lie elsewhere too, under other names.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import { isDense } from '../made-up/cells.ts';
import type { Size } from '../made-up/size.ts';
import { diceOf, type Move, madeName, moveBetween, type Spot, spots } from '../made-up/spots.ts';
import {
  areaAround,
  type Leg,
  MAPPED_TOURS,
  type MappedTour,
  type Stretch,
  startOf,
  type TourPlace,
} from './tour-map.ts';

interface MadeTour {
  readonly tour: MappedTour;
  readonly id: number;
  /** The place in the list of the tour that it is a copy of, and the way from there. */
  readonly model: number;
  readonly move: Move;
}

/** Of the sample's tours, by the areas that they start in. */
const VALLEYS = new Map<TourPlace, number[]>();
for (const [at, tour] of MAPPED_TOURS.entries()) {
  const area = areaAround(startOf(tour));
  VALLEYS.set(area, [...(VALLEYS.get(area) ?? []), at]);
}

const FIRST_ID = 1_000_000;
const FIRST_NODE = 5_000_000;

let last: { readonly size: Size; readonly tours: readonly MadeTour[] } | undefined;

export function madeTours(size: Size): readonly MadeTour[] {
  if (last?.size === size) return last.tours;
  const dice = diceOf(41);
  let node = FIRST_NODE;

  function copy([from, models]: readonly [TourPlace, readonly number[]], { at, name }: Spot) {
    const move = moveBetween([from.lon, from.lat], at);
    const valley = node++;
    const area: TourPlace = { ...from, name, lon: at[0], lat: at[1], node: `n${valley}` };
    const known = new Map<TourPlace, TourPlace>([[from, area]]);
    const placeOf = (place: TourPlace): TourPlace => {
      const made = known.get(place);
      if (made) return made;
      const [lon, lat] = move([place.lon, place.lat]).map((deg) => Number(deg.toFixed(5)));
      const { kind } = place;
      const other = { kind, name: madeName(dice), lon, lat, node: `n${node++}`, area };
      known.set(place, other);
      return other;
    };
    const stretches = new Map<Stretch, Stretch>();
    const legOf = ({ stretch, isBack }: Leg): Leg => {
      const made = stretches.get(stretch) ?? {
        ...stretch,
        from: placeOf(stretch.from),
        to: placeOf(stretch.to),
        move,
      };
      stretches.set(stretch, made);
      return { stretch: made, isBack };
    };
    return models.map((model) => {
      const { name, top, up, down, isSorted } = MAPPED_TOURS[model];
      const goal = placeOf(top);
      const tour: MappedTour = {
        name: name === top.name ? goal.name : `${goal.name} über ${madeName(dice)}`,
        range: regionOfLon(goal.lon),
        top: goal,
        up: up.map(legOf),
        down: down.map(legOf),
        isSorted,
        valley,
      };
      return { tour, model, move };
    });
  }

  const inValleys = (count: number, seed: number, isHere: (at: LonLat) => boolean) => {
    const valleys = [...VALLEYS];
    const needed = Math.round((count * valleys.length) / MAPPED_TOURS.length);
    return spots(size, needed, seed, isHere).flatMap((spot, i) =>
      copy(valleys[i % valleys.length], spot),
    );
  };
  const tours = [
    ...inValleys(size.denseTours, 42, isDense),
    ...inValleys(size.tours, 43, (at) => !isDense(at)),
  ].map((made, i) => ({ ...made, id: FIRST_ID + i }));
  last = { size, tours };
  return tours;
}

/** All that is known of the sample's tours, in their order, for the made-up ones. */
export const copiesOf = <Tour extends { readonly line: readonly LonLat[] }>(
  models: readonly Tour[],
  size: Size,
) =>
  madeTours(size).map(({ tour, id, model, move }) => ({
    ...models[model],
    tour,
    id,
    line: models[model].line.map(move),
  }));
