// Where the names of range groups and valleys are lettered: points set by hand along crests and valley
// floors, as [longitude, latitude] in reading order. Names match letter for letter.
import type { Polyline } from './range-curve.ts';

/**
 * Longitude comes first, so west of Greenwich it is negative, as in the Pyrenees. Every axis here
 * runs from west to east. `catmullRom` goes through each point, so with three points the middle
 * one sets the bend of the whole name. 'Pirineos Occidentales' ends on the very point where
 * 'Pirineos Centrales' begins, [-0.2, 42.82]: move both together, or the two lines no longer meet.
 */
export const OV_AXES: Readonly<Record<string, Polyline>> = {
  'Mont-Blanc': [
    [6.78, 45.8],
    [6.9, 45.88],
    [7.06, 45.96],
  ],
  'Glarner Alpen': [
    [8.82, 46.78],
    [9, 46.9],
    [9.22, 46.96],
  ],
  'Lepontische Alpen': [
    [8.3, 46.38],
    [8.72, 46.43],
    [9.2, 46.36],
  ],
  Rätikon: [
    [9.6, 47.07],
    [9.8, 47.05],
    [10.02, 47.03],
  ],
  'Niedere Tauern': [
    [13.7, 47.28],
    [14.2, 47.33],
    [14.75, 47.42],
  ],
  Adamello: [
    [10.4, 46.05],
    [10.5, 46.15],
    [10.62, 46.23],
  ],
  'Berchtesgadener Alpen': [
    [12.76, 47.6],
    [12.95, 47.56],
    [13.12, 47.48],
  ],
  'Julische Alpen': [
    [13.45, 46.43],
    [13.76, 46.4],
    [14.06, 46.37],
  ],
  'Karnische Alpen': [
    [12.5, 46.65],
    [13, 46.61],
    [13.5, 46.57],
  ],
  'Bergamasker Alpen': [
    [9.4, 46.02],
    [9.76, 46],
    [10.1, 46.08],
  ],
  'Grajische Alpen': [
    [7.02, 45.32],
    [7.3, 45.5],
    [7.46, 45.64],
  ],
  'Cottische Alpen': [
    [6.92, 44.46],
    [7, 44.7],
    [7.12, 44.96],
  ],
  Dauphiné: [
    [6.18, 44.8],
    [6.3, 44.95],
    [6.46, 45.07],
  ],
  Seealpen: [
    [6.84, 44.14],
    [7.1, 44.2],
    [7.36, 44.2],
  ],
  Jura: [
    [5.7, 46.3],
    [6, 46.7],
    [6.52, 47.02],
  ],
  'Allgäuer Alpen': [
    [10.14, 47.35],
    [10.3, 47.4],
    [10.5, 47.38],
  ],
  'Pirineos Occidentales': [
    [-1.62, 43],
    [-0.76, 42.93],
    [-0.2, 42.82],
  ],
  'Pirineos Centrales': [
    [-0.2, 42.82],
    [0.4, 42.71],
    [1, 42.65],
  ],
  'Pirineos Orientales': [
    [1.7, 42.55],
    [2.3, 42.47],
    [2.9, 42.45],
  ],
};

/**
 * Stubaital alone runs from east to west, from 11.38 to 11.22. `layoutPinned` turns the points
 * round on the screen where letters would stand on their heads, so an axis may follow its valley
 * either way. Inntal has six points because a smoothed line through three would cut its bends.
 */
export const VALLEY_AXES: Readonly<Record<string, Polyline>> = {
  Inntal: [
    [10.57, 47.14],
    [10.74, 47.24],
    [11.07, 47.31],
    [11.4, 47.26],
    [11.71, 47.35],
    [12.17, 47.58],
  ],
  Ötztal: [
    [10.89, 47.22],
    [10.93, 47.1],
    [11, 46.97],
  ],
  Stubaital: [
    [11.38, 47.2],
    [11.32, 47.1],
    [11.22, 47.03],
  ],
  Wipptal: [
    [11.42, 47.17],
    [11.46, 47.1],
    [11.51, 47],
  ],
  Zillertal: [
    [11.83, 47.38],
    [11.86, 47.27],
    [11.9, 47.14],
  ],
};
