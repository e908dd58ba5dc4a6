// The mountain ranges that the map names, each along its crest: points set by hand as [longitude, latitude]
// in reading order.
import type { Polyline } from '../labels/range-curve.ts';

/**
 * The name doubles as the key under which axisOf finds the line, so of two ranges sharing a name
 * both would be lettered along the later axis.
 */
export interface RangeCrest {
  readonly name: string;
  readonly axis: Polyline;
}

/**
 * Takes any number of points and checks none, yet addRanges unpacks the middle one, so a range
 * needs at least one.
 */
const crest = (name: string, ...axis: Polyline): RangeCrest => ({ name, axis });

/**
 * The point at index floor(length / 2) decides which region shows a range: of the four points of
 * Pirineos that is the third, at longitude 1.6.
 */
export const RANGES: readonly RangeCrest[] = [
  crest('Ötztaler Alpen', [10.62, 46.79], [10.84, 46.81], [11.06, 46.86]),
  crest('Stubaier Alpen', [11.04, 47.06], [11.21, 47.02], [11.39, 47.05]),
  crest('Zillertaler Alpen', [11.62, 47.01], [11.89, 47.02], [12.16, 47.08]),
  crest('Tuxer Alpen', [11.46, 47.17], [11.64, 47.19], [11.82, 47.23]),
  crest('Karwendel', [11.22, 47.42], [11.44, 47.41], [11.66, 47.45]),
  crest('Lechtaler Alpen', [10.14, 47.24], [10.4, 47.24], [10.66, 47.28]),
  crest('Silvretta', [9.94, 46.88], [10.1, 46.86], [10.26, 46.88]),
  crest('Hohe Tauern', [12.22, 47.1], [12.7, 47.11], [13.22, 47.07]),
  crest('Ortler-Alpen', [10.38, 46.47], [10.55, 46.49], [10.72, 46.55]),
  crest('Dolomiten', [11.62, 46.4], [11.9, 46.5], [12.22, 46.55]),
  crest('Bernina', [9.8, 46.36], [9.96, 46.39], [10.12, 46.42]),
  crest('Berner Alpen', [7.38, 46.4], [7.8, 46.5], [8.22, 46.58]),
  crest('Walliser Alpen', [7.15, 45.97], [7.6, 45.97], [8.06, 46.1]),
  crest('Pirineos', [-1.1, 42.86], [0.4, 42.71], [1.6, 42.55], [2.7, 42.45]),
];
