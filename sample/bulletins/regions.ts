// The warning regions, with ids of their own, so that nobody takes them for official ones. Their borders
// follow crests and valleys, and neighbours share their points.
import type { RegionOutlines } from '../../client/bulletins/danger/region-index.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { type Size, USUAL_SIZE } from '../made-up/size.ts';
import { roughen } from './borders.ts';
import { farFeatures } from './far-regions.ts';

/** The crest between north and south, from the west to the Brenner and on. */
const MAIN_CREST_WEST: readonly LonLat[] = [
  [10.4, 46.78],
  [10.8, 46.76],
  [10.93, 46.77],
  [10.959, 46.803],
  [11.02, 46.79],
  [11.081, 46.826],
  [11.085, 46.865],
  [11.097, 46.905],
  [11.105, 46.937],
];
/**
 * Starts at the very point where the western crest and SOUTHWARD end, and passes through FREIGER,
 * where the border of the two valleys south of it branches off. Both points must keep exactly
 * these numbers in each line that holds them.
 */
const MAIN_CREST_EAST: readonly LonLat[] = [
  [11.105, 46.937],
  [11.154, 46.966],
  [11.193, 46.971],
  [11.243, 46.972],
  [11.3, 46.975],
  [11.34, 46.984],
  [11.395, 46.992],
  [11.455, 46.985],
  [11.505, 47.003],
  [11.6, 46.99],
  [11.9, 46.98],
];

/** Between the main ridge's northern side and what lies before it; they meet over the Stubai glacier. */
const FORE_WEST: readonly LonLat[] = [
  [10.4, 46.97],
  [10.8, 46.98],
  [10.9, 46.95],
  [11.006, 46.965],
  [11.1, 47.012],
];
/**
 * Its first point is also the end of FORE_WEST and the start of NORTHWARD and SOUTHWARD: four
 * regions meet there.
 */
const FORE_EAST: readonly LonLat[] = [
  [11.1, 47.012],
  [11.209, 47.043],
  [11.36, 47.045],
  [11.483, 47.04],
  [11.9, 47.05],
];

/** From there to the north, and to the main crest. */
const NORTHWARD: readonly LonLat[] = [
  [11.1, 47.012],
  [11.099, 47.044],
  [11.09, 47.09],
  [11.05, 47.13],
  [11.05, 47.5],
];
/**
 * The border between AT-S3 and AT-S4. The first walks it southward, the second back.
 */
const SOUTHWARD: readonly LonLat[] = [
  [11.1, 47.012],
  [11.118, 46.983],
  [11.11, 46.957],
  [11.105, 46.937],
];

/** From the Wilder Freiger over the Jaufen to the south. */
const JAUFEN: readonly LonLat[] = [
  [11.193, 46.971],
  [11.18, 46.928],
  [11.235, 46.895],
  [11.28, 46.86],
  [11.32, 46.839],
  [11.42, 46.8],
  [11.45, 46.5],
];

/** A second piece of the western main ridge, in the midst of the region before it. */
const HIGH_GEIGE: readonly LonLat[] = [
  [10.86, 47.02],
  [10.94, 47.02],
  [10.93, 47.085],
  [10.87, 47.075],
];
/**
 * Used twice: as the hole in IT-S2 and as the whole outline of IT-S3, so the two fit without a
 * gap.
 */
const STERZING: readonly LonLat[] = [
  [11.38, 46.86],
  [11.49, 46.87],
  [11.47, 46.94],
  [11.385, 46.93],
];
/**
 * The border of FR-S1 and ES-S1, which close it with corners to the north and to the south.
 */
const ANETO_CREST: readonly LonLat[] = [
  [0.2, 42.72],
  [0.628, 42.703],
  [0.642, 42.7],
  [0.75, 42.69],
  [1.1, 42.7],
];

/**
 * The copy matters: reverse works in place and would turn a line that other regions share.
 */
const back = (line: readonly LonLat[]) => [...line].reverse();
/**
 * Includes the first point, which must be on the line: with no match the index is -1, and
 * slice(-1) gives the last point alone.
 */
const from = (line: readonly LonLat[], first: LonLat) => line.slice(line.findIndex(isAt(first)));
/**
 * Includes the last point: FREIGER is third on the eastern crest, so three points come back. With
 * no match the result is empty.
 */
const upTo = (line: readonly LonLat[], last: LonLat) =>
  line.slice(0, line.findIndex(isAt(last)) + 1);
/**
 * Compares exactly, without tolerance, so joints must be written with the same digits in each
 * line.
 */
const isAt =
  ([lon, lat]: LonLat) =>
  (point: LonLat) =>
    point[0] === lon && point[1] === lat;

/** Joins lines that end where the next begins. */
function ring(...lines: readonly (readonly LonLat[])[]): number[][] {
  // Where two lines meet, the shared point comes twice in a row and the second is dropped. AT-S3
  // joins 5, 4 and 9 points with two joints, which leaves 16.
  const points = lines.flat().filter((point, i, all) => i === 0 || !isAt(point)(all[i - 1]));
  // If the last line leads back to the start, one of the two equal ends goes, so roughen gets each
  // ring unclosed. AT-S4 has 20 points, loses one at a joint and one here, and hands over 18. At
  // least one point is required.
  return roughen(isAt(points[0])(points[points.length - 1]) ? points.slice(1) : points);
}

/**
 * Must equal a point of MAIN_CREST_EAST and the first of JAUFEN, or the crest would be split in
 * the wrong place and the joints would not close.
 */
const FREIGER: LonLat = [11.193, 46.971];

/**
 * Neighbours are built from the same line constants, one of them often backwards, so moving a
 * point in a constant moves the border for both sides. A corner written inline belongs to its own
 * ring only and has to be changed in each region that uses it.
 */
export const regionsOf = (size: Size): RegionOutlines => ({
  valid_on: '2026-10-01',
  attribution: 'Made-up regions of the sample world',
  licence: 'CC0',
  features: [
    {
      id: 'AT-S1',
      properties: { n: { de: 'Pitztal und vorderes Ötztal', en: 'Pitztal and outer Ötztal' } },
      geometry: {
        type: 'Polygon',
        coordinates: [ring(FORE_WEST, NORTHWARD, [[10.4, 47.5]]), ring(HIGH_GEIGE)],
      },
    },
    {
      id: 'AT-S2',
      properties: { n: { de: 'Nördliche Stubaier Alpen', en: 'Northern Stubai Alps' } },
      geometry: {
        type: 'Polygon',
        coordinates: [ring(FORE_EAST, [[11.9, 47.5]], back(NORTHWARD))],
      },
    },
    {
      id: 'AT-S3',
      properties: {
        n: {
          de: 'Alpenhauptkamm West',
          en: 'Main ridge west',
          fr: 'Crête principale ouest',
          it: 'Cresta principale ovest',
          es: 'Cresta principal oeste',
        },
      },
      geometry: {
        type: 'MultiPolygon',
        coordinates: [[ring(FORE_WEST, SOUTHWARD, back(MAIN_CREST_WEST))], [ring(HIGH_GEIGE)]],
      },
    },
    {
      id: 'AT-S4',
      properties: { n: { de: 'Alpenhauptkamm Ost', en: 'Main ridge east' }, tl: 2050 },
      geometry: {
        type: 'Polygon',
        coordinates: [ring(FORE_EAST, back(MAIN_CREST_EAST), back(SOUTHWARD))],
      },
    },
    {
      id: 'IT-S1',
      properties: { n: { de: 'Passeier', it: 'Val Passiria', en: 'Passeier Valley' } },
      geometry: {
        type: 'Polygon',
        coordinates: [
          ring(MAIN_CREST_WEST, upTo(MAIN_CREST_EAST, FREIGER), JAUFEN, [[10.4, 46.5]]),
        ],
      },
    },
    {
      id: 'IT-S2',
      properties: { n: { de: 'Ridnaun und Pflersch', it: 'Ridanna e Fleres', en: 'Ridnaun' } },
      geometry: {
        type: 'Polygon',
        coordinates: [
          ring(from(MAIN_CREST_EAST, FREIGER), [[11.9, 46.5]], back(JAUFEN)),
          ring(STERZING),
        ],
      },
    },
    {
      id: 'IT-S3',
      properties: { n: { de: 'Sterzing', it: 'Vipiteno', en: 'Sterzing' } },
      geometry: { type: 'Polygon', coordinates: [ring(STERZING)] },
    },
    {
      id: 'FR-S1',
      properties: { n: { fr: 'Luchonnais', en: 'Luchonnais' } },
      geometry: {
        type: 'Polygon',
        coordinates: [
          ring(ANETO_CREST, [
            [1.1, 43],
            [0.2, 43],
          ]),
        ],
      },
    },
    {
      id: 'ES-S1',
      properties: { n: { es: 'Aneto', en: 'Aneto' } },
      geometry: {
        type: 'Polygon',
        coordinates: [
          ring(ANETO_CREST, [
            [1.1, 42.4],
            [0.2, 42.4],
          ]),
        ],
      },
    },
    ...farFeatures(size),
  ],
});

/**
 * Built once on loading. It has to stay below the lines and helpers, since constants cannot be
 * read before they are set.
 */
export const REGIONS = regionsOf(USUAL_SIZE);
