// How each leg looks on the map: its colour by how one travels, or by what it is to the tour, and its pattern.
import type { DrapedPoly } from '../../ground/draped-line.ts';
import { HUMAN_UP, isRide, SKI_DOWN } from '../../route/document/modes.ts';
import type { TourLeg } from '../../route/document/types.ts';
import { densify, densifyPoints } from '../../route/line/densify.ts';
import { lonsAndLats } from '../../route/line/polyline.ts';
import { MODE_COLORS } from '../../route/profile/colours.ts';
import { partColor } from '../../tour/parts/part.ts';
import { densifyCoords } from '../../tour/parts/resample.ts';
import type { UpOrDown } from '../../tour/parts/side-by-side.ts';
import type { MapLine } from '../rooms.ts';

/** Numbers that the drawn lines' shader knows. */
const DASH = { solid: 0, dashed: 1, ticks: 2, dots: 4, road: 8, roadDots: 9 };

export type LegPoly = Omit<DrapedPoly, 'offsets'> & Pick<UpOrDown, 'dir' | 'offsets'>;

export const hex = (colour: string): number => Number.parseInt(colour.slice(1), 16);

const isRoad = ({ properties }: TourLeg) => properties.ref?.kind === 'road';

/** `byPart`: a tour on show is drawn by its parts. */
export function colourOf(leg: TourLeg, isDown: boolean, byPart: boolean): number {
  const { mode } = leg.properties;
  if (byPart) return hex(partColor(leg, isDown ? { down: 1 } : { up: 1 }));
  const onFoot = mode === 'walk' || mode === 'boot';
  if (isRoad(leg) && (mode === 'ski' || (onFoot && isDown))) return hex(MODE_COLORS.road);
  return hex(MODE_COLORS[onFoot && isDown ? 'ski' : mode]);
}

export function dashOf(leg: TourLeg, isOnWay: boolean): number {
  const { mode } = leg.properties;
  if (!isOnWay || isRide(leg.properties)) return DASH.dashed;
  if (mode === 'walk') return isRoad(leg) ? DASH.roadDots : DASH.dots;
  if (mode === 'boot') return DASH.ticks;
  return isRoad(leg) ? DASH.road : DASH.solid;
}

export function dirOf({ properties: { mode } }: TourLeg): UpOrDown['dir'] {
  if (SKI_DOWN.has(mode)) return 'down';
  return HUMAN_UP.has(mode) ? 'up' : undefined;
}

const STEP_M = 25;
const ROAD_STEP_M = 30;
const MOST_POINTS = 3000;

/** Close enough to lie on the ground. A road keeps every bend that was surveyed. */
export function pointsOf(leg: TourLeg): Pick<DrapedPoly, 'lon' | 'lat'> {
  const line = leg.geometry.coordinates;
  if (!isRoad(leg)) return densifyPoints(line, STEP_M, MOST_POINTS);
  return lonsAndLats(densifyCoords(line, ROAD_STEP_M).points);
}

/** What a drag would put the route on: wide, white and with a light rim. */
export const litLine = ({ lon, lat }: MapLine): LegPoly => ({
  ...densify(lon, lat, STEP_M, MOST_POINTS),
  color: 0xffffff,
  wmul: 1.7,
  halo: true,
});

/** Towards black. */
export const dim = (colour: number, share: number): number =>
  [16, 8, 0].reduce((all, bits) => all | (Math.round(((colour >> bits) & 255) * share) << bits), 0);
