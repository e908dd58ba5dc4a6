// The sample's snow masts, all invented: where they stand, and how far the forecast is off there.
import type { Size } from '../made-up/size.ts';
import { spots } from '../made-up/spots.ts';

export interface Mast {
  readonly id: string;
  readonly name?: string;
  readonly network: string;
  readonly lon: number;
  readonly lat: number;
  /** The file does not tell its height. */
  readonly hasNoHeight?: true;
  /** Stands where only the coarse forecast reaches. */
  readonly isCoarse?: true;
  readonly conversion?: string;
  /** Centimetres that the cell around the mast is deeper than the mast itself; null for not known. */
  readonly conversionCm: number | null;
  /** The forecast's error there: its mean, and how far it swings from week to week. */
  readonly biasCm: number;
  readonly swingCm: number;
  /** Sends no readings, or is left out on one day in nine. */
  readonly isSilent?: true;
  readonly isForgetful?: true;
}

const NORTH = 'Schneenetz Nord';
const SOUTH = 'Rete Neve Sud';
const WEST = 'Xarxa Neu';

const LEARNED = 'booster, 9 winters';
const FIXED = 'constant, 3 winters';

const mast = (
  network: string,
  number: number | string,
  name: string | undefined,
  [lon, lat]: readonly [number, number],
  [biasCm, swingCm]: readonly [number, number],
  more: Partial<Mast> = {},
): Mast => ({
  id: `${network}:${number}`,
  ...(name && { name }),
  network,
  lon,
  lat,
  conversion: LEARNED,
  conversionCm: 0,
  biasCm,
  swingCm,
  ...more,
});

export const MASTS: readonly Mast[] = [
  mast(NORTH, 101, 'Gratkar', [11.108, 46.98], [9, 22], { conversionCm: 41 }),
  mast(NORTH, 102, 'Weißes Joch', [11.12, 46.964], [-14, 18], { conversionCm: -12 }),
  mast(NORTH, 103, 'Moosalm', [11.048, 46.968], [3, 12], { conversionCm: 8 }),
  mast(NORTH, 104, 'Jausenstation "Sonne & Schnee"', [11.06, 47.04], [-6, 12], {
    conversionCm: 17,
  }),
  mast(NORTH, 105, 'Hinteres Eis', [10.952, 46.948], [24, 16], { conversionCm: 26 }),
  mast(NORTH, 106, 'Rosskogel', [10.934, 46.988], [-27, 20], {
    conversionCm: 33,
    conversion: FIXED,
  }),
  mast(NORTH, 107, 'Innerdorf', [10.988, 46.912], [5, 9], { conversionCm: 4 }),
  mast(NORTH, 108, 'Ostgrube', [11.228, 46.992], [12, 14], {
    conversionCm: -20,
    isForgetful: true,
  }),
  mast(NORTH, 109, 'Westmulde', [10.88, 46.872], [18, 18], { isCoarse: true, conversionCm: 52 }),
  mast(SOUTH, '3f2a91c4-77de-4b0a-9a51-0c6e2d8b4f17', undefined, [11.168, 46.9], [-9, 16], {
    conversionCm: 22,
    conversion: 'nearest sister mast',
  }),
  mast(SOUTH, 12, 'Malga Alta', [11.126, 46.868], [16, 12], {
    conversion: 'no model: one other winter',
    conversionCm: null,
  }),
  mast(SOUTH, 14, 'Passo Ventoso', [11.144, 46.92], [0, 0], { conversionCm: 60, isSilent: true }),
  mast(SOUTH, 15, 'Fondovalle', [11.303, 46.914], [2, 5], { conversionCm: 3 }),
  mast(WEST, 1, 'Pla de les Neus', [0.67, 42.61], [-11, 17], { conversionCm: 30 }),
  mast(WEST, 2, 'Refugi Vell', [0.63, 42.68], [7, 11], { conversionCm: -6, hasNoHeight: true }),
];

export const madeMasts = (size: Size): Mast[] =>
  spots(size, size.stations, 5).map(({ at: [lon, lat], name }, i) => {
    const model = MASTS[i % MASTS.length];
    return { ...model, id: `${model.network}:${1000 + i}`, name, lon, lat };
  });
