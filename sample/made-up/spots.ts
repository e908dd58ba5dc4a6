// Where made-up things stand, and what they are called. All of it is the same at every start.
import { cellSW } from '../../client/geo/frame.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import { grain } from '../ground/noise.ts';
import { madeCells } from './cells.ts';
import type { Size } from './size.ts';

/** From 0 to 1. */
export type Dice = () => number;

export function diceOf(seed: number): Dice {
  let throws = 0;
  return () => grain(throws++, 0, seed);
}

export const pick = <T>(list: readonly T[], dice: Dice): T =>
  list[Math.floor(list.length * dice())];

export const wholeBetween = (low: number, high: number, dice: Dice) =>
  Math.round(low + (high - low) * dice());

const words = (text: string) => text.split(' ');
const BEFORE = words(
  'Hoher Großer Kleiner Hinterer Vorderer Äußerer Roter Schwarzer Weißer Sankt Obere Untere Piz Monte Cima Pointe Col Mont',
);
const STEMS = words(
  'Wild Hoch Stein Gams Ross Fern Schnee Grau Rofen Venter Stubai Ziller Pitz Kauner Ötz Rotten Bären Adler Falken Murmel Lech Arl Sil Ver Val Cor Mar Tof Lag Brent',
);
const ENDS = words(
  'spitze kogel kopf alm joch see ferner wand kar tal egg berg horn bach boden wald moos au',
);

export function madeName(dice: Dice): string {
  const name = pick(STEMS, dice) + pick(STEMS, dice).toLowerCase() + pick(ENDS, dice);
  const long = dice() < 0.35 ? `${pick(BEFORE, dice)} ${name}` : name;
  return dice() < 0.1 ? `${long} am ${pick(STEMS, dice)}${pick(ENDS, dice)}` : long;
}

export interface Spot {
  readonly at: LonLat;
  readonly name: string;
}

/** Anywhere in a world's made-up cells, or in those whose middle is `isHere`. */
export function spots(
  size: Size,
  count: number,
  seed: number,
  isHere: (middle: LonLat) => boolean = () => true,
): Spot[] {
  if (!count) return [];
  const dice = diceOf(seed);
  const corners = madeCells(size)
    .map(cellSW)
    .filter(([lon, lat]) => isHere([lon + 0.05, lat + 0.05]))
    // Maps know half as much of the Pyrenees.
    .filter(([lon], i) => regionOfLon(lon) === 'alps' || i % 2 === 0);
  return Array.from({ length: count }, () => {
    const [west, south] = pick(corners, dice);
    const at = [west, south].map((edge) => Number((edge + dice() / 10).toFixed(4)));
    return { at: [at[0], at[1]], name: madeName(dice) };
  });
}

export type Move = (at: LonLat) => LonLat;

/** Takes along what belongs to the first point. */
export const moveBetween =
  ([lon0, lat0]: LonLat, [lon1, lat1]: LonLat): Move =>
  ([lon, lat]) => [lon + lon1 - lon0, lat + lat1 - lat0];
