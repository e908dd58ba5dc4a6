// What the network tells of each place: the ways to it, where one goes from it, and which tours pass.
import { ENCYCLOPEDIA_IDS } from '../places/gazetteer.ts';
import { type Network, placeId, recordsOf } from './connections.ts';
import { tourId, type WalkedTour } from './tour-lines.ts';
import {
  areaAround,
  endOf,
  homeward,
  type MappedTour,
  passedBy,
  placesAlong,
  shapeOf,
  startOf,
  type TourPlace,
} from './tour-map.ts';
import { photoReferences } from './tour-photos.ts';

export const roundTo = (step: number, value: number): number => step * Math.round(value / step);

/** Every place of some tours, their start areas too. */
export const placesOf = (tours: readonly Pick<WalkedTour, 'tour'>[]): TourPlace[] => [
  ...new Set(
    tours.flatMap(({ tour }) => {
      const start = startOf(tour);
      return [start, ...placesAlong(tour.up), endOf(tour), areaAround(start)];
    }),
  ),
];

export function placeEntries(tours: readonly WalkedTour[], network: Network) {
  const places = placesOf(tours);
  const idsOf = (some: readonly WalkedTour[]) => some.map(tourId);
  const leadsTo = (place: TourPlace) => tours.filter(({ tour }) => tour.top === place);
  const passes = (place: TourPlace) => tours.filter(({ tour }) => passedBy(tour).includes(place));

  const onward = (from: readonly WalkedTour[]) =>
    [...new Set(from.map(({ tour }) => tour.top))].map((dest) => {
      const there = from.filter(({ tour }) => tour.top === dest);
      const [{ highestM, upM }] = there;
      return {
        dest: placeId(dest),
        name: dest.name,
        ele: Math.round(highestM),
        asc: Math.round(upM),
        tours: idsOf(there),
      };
    });

  const describe = (place: TourPlace): object => {
    if (place.kind === 'area') {
      const starts = places.filter((start) => start.kind !== 'area' && isStart(start, tours));
      const here = starts.filter((start) => areaAround(start) === place);
      return {
        onward: onward(tours.filter(({ tour }) => here.includes(startOf(tour)))),
        also_here: here.map((start) => ({ id: placeId(start), name: start.name })),
      };
    }
    const isGoal = place.kind === 'summit' || place.kind === 'pass';
    if (!isGoal && place.kind !== 'hut') {
      const twins = places.filter(
        (other) =>
          other !== place && isStart(other, tours) && areaAround(other) === areaOf(place, tours),
      );
      return {
        onward: onward(tours.filter(({ tour }) => startOf(tour) === place)),
        also_here: twins.map(placeId),
      };
    }
    const through = [...leadsTo(place), ...passes(place)];
    const isLong = ({ tour }: WalkedTour) => shapeOf(tour) === 'multi_day';
    return {
      reach: waysTo(place, through, network),
      traverses: idsOf(through.filter(isLong)),
      ...(isGoal
        ? { descents: descentsFrom(leadsTo(place)) }
        : { onward: onward(passes(place)), passes: idsOf(passes(place)) }),
    };
  };

  return places.map((place) => {
    const { kind, name } = place;
    const wd = ENCYCLOPEDIA_IDS[name];
    const area = areaOf(place, tours);
    const top = leadsTo(place)[0];
    return [
      placeId(place),
      {
        kind,
        name,
        ...(wd && { wd }),
        ...(area && { area: placeId(area) }),
        ...(top && { ele: Math.round(top.highestM) }),
        ...describe(place),
        media: photoReferences(place, tours),
      },
    ] as const;
  });
}

const isStart = (place: TourPlace, tours: readonly WalkedTour[]) =>
  tours.some(({ tour }) => startOf(tour) === place);

/** Only places where tours start lie in an area. */
const areaOf = (place: TourPlace, tours: readonly WalkedTour[]) =>
  isStart(place, tours) ? areaAround(place) : undefined;

/** By start area, then by start. */
function waysTo(place: TourPlace, tours: readonly WalkedTour[], network: Network) {
  const starts = [...new Set(tours.map(({ tour }) => startOf(tour)))];
  return [...new Set(starts.map(areaAround))].map((area) => ({
    id: placeId(area),
    name: area.name,
    points: starts
      .filter((start) => areaAround(start) === area)
      .map((start) => ({
        id: placeId(start),
        kind: start.kind,
        name: start.name,
        ways: tours
          .filter(({ tour }) => startOf(tour) === start)
          .map((walked) => wayTo(place, walked, network)),
      })),
  }));
}

function wayTo(place: TourPlace, walked: WalkedTour, network: Network) {
  const { up } = walked.tour;
  const legs = up.slice(0, placesAlong(up).indexOf(place) + 1);
  const { upM, lengthM } = network.measure(legs);
  return {
    tour: tourId(walked),
    kind: legs.some(({ stretch }) => stretch.isLift) ? 'lift_descent' : 'skin',
    len: roundTo(100, lengthM),
    asc: roundTo(10, upM),
    nsrc: sourceCount(walked),
  };
}

export const sourceCount = ({ sources }: { readonly sources: number }): number =>
  sources.toString(2).replaceAll('0', '').length;

function descentsFrom(tours: readonly WalkedTour[]) {
  const wayDown = ({ up, down }: MappedTour) => (down.length ? down : homeward(up));
  return tours
    .filter(({ tour }) => tour.down.length)
    .map((walked) => {
      const [to] = placesAlong(wayDown(walked.tour)).slice(-1);
      const told = { records: recordsOf(walked), evidence: 'recorded' };
      return { to: placeId(to), name: to.name, ...told };
    });
}
