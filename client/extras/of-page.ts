// Extras and names that the page draws itself.
import type { Extra } from './extra.ts';

/**
 * With satisfies the object is checked against Extra while drawn keeps its literal type. A string
 * there, unlike a loader, makes loadOwnSigns pass the row over.
 */
export const SUGGESTED_TOURS = {
  name: 'Suggested tours',
  group: 'Ski',
  drawn: 'page',
} satisfies Extra;

export const WINTER = {
  name: 'Winter imagery',
  group: 'Light and imagery',
  key: { digit: 7, what: 'winter orthophotos and the winter colours of the Topo map' },
  drawn: 'page',
} satisfies Extra;

export const SHADOWS = {
  name: 'Cast shadows',
  group: 'Light and imagery',
  drawn: 'page',
} satisfies Extra;

export const STATIONS = {
  name: 'Stations',
  group: 'Weather and names',
  drawn: 'page',
} satisfies Extra;

/**
 * The key has a name of its own here and in TOWNS, worded differently from the row's. The digits
 * in this file, 5, 6 and 7, are each taken once.
 */
export const PEAKS = {
  name: 'Peaks',
  hint: 'summits, passes and notches, valleys, glaciers, lakes',
  group: 'Weather and names',
  key: {
    digit: 5,
    what: 'summit, pass, valley, glacier and lake names',
    name: 'Peak labels',
  },
  drawn: 'page',
} satisfies Extra;

export const TOWNS = {
  name: 'Towns',
  hint: 'towns and villages',
  group: 'Weather and names',
  key: { digit: 6, what: 'town and village names', name: 'Town labels' },
  drawn: 'page',
} satisfies Extra;
