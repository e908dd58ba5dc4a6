/*
 * Holds the legend texts and samples for pistes, tours and long traverses. The samples take their
 * colours and widths from the styles that the line layers draw with, so a change of style shows in
 * the legend too.
 */
import type { Note } from '../extra.ts';
import { ribbonStyle, SEASON_MAX } from '../graph/ribbon-style.ts';
import { NETWORK_SOURCES } from '../graph/ribbon-words.ts';
import { DIFFICULTY, LIFT_COLOR, TOUR_STYLE } from './line-style.ts';

/**
 * The lift sample brings a width of its own, since liftStyle gives 0 to a lift on a rope and the
 * sample would have no width.
 */
export const PISTES_NOTE: Note = {
  samples: [
    ['easy', DIFFICULTY.easy],
    ['medium', DIFFICULTY.intermediate],
    ['hard', DIFFICULTY.advanced],
    ['ski route / freeride', DIFFICULTY.skiroute],
    ['lift', { color: LIFT_COLOR, wmul: 0.5 }],
  ],
  short: 'With names and outlines.',
  more: [
    'Ski-area names, outlines, pistes and lifts together.',
    'From OpenSkiData and OpenStreetMap.',
  ],
};

/** Of the network of tours, at its brightest. */
const ribbon = (down: boolean) => ribbonStyle({ obj: 1, season: [SEASON_MAX], down }, 0);

/**
 * The last sample is the plain tour line, for routes that have no ribbon.
 */
export const TOURS_NOTE: Note = {
  samples: [
    ['Route', ribbon(false)],
    ['Way down only', ribbon(true)],
    ['not in the network yet', TOUR_STYLE],
  ],
  short: 'Wide where many tours meet, bright in season.',
  more: [
    'Mapped routes. Width: how many objectives use this stretch. Brightness: in season this month. This is not a count of people.',
    NETWORK_SOURCES,
  ],
};

export const TRAVERSES_NOTE: Note = {
  samples: [['route', TOUR_STYLE]],
  short: 'Ski tours of several days.',
  more: [
    'Multi-day ski traverses (Haute Routes, Transalps) from the same sources as Ski tours: every mapped route longer than 50 km. Not a hazard rating.',
  ],
};
