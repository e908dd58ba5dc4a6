/*
 * Holds what is shown under the rows for roads and hiking paths while they are on. The line
 * samples take their look from `wayStyle`, as the map's own lines do, so a change of style there
 * reaches the legend too.
 */
import { PARK_FACE } from '../car-parks/car-parks.ts';
import type { Note } from '../extra.ts';
import { wayStyle } from './road-style.ts';

export const ROADS_NOTE: Note = {
  samples: [
    ['forest road', wayStyle('t1', false)],
    ['rough track', wayStyle('t4', false)],
    ['minor road', wayStyle('r0', false)],
    ['car park', PARK_FACE],
  ],
  short: 'A forest road may be closed or private.',
  more: ['From OpenStreetMap, shown when zoomed in.'],
};

export const PATHS_NOTE: Note = {
  samples: [['marked path', wayStyle('p1', false)]],
  short: 'Not every trail is mapped: check the route before you go.',
  more: ['Signed hiking paths (with a difficulty grade) from OpenStreetMap, shown when zoomed in.'],
};
