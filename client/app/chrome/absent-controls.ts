// Controls of subsystems that this build lacks are not shown.
import { NO_AVALANCHE_COVER } from '../../map/ports/avalanche.ts';
import { NO_OVERLAYS } from '../../map/ports/extras.ts';
import { NO_MEASURE_TOOL } from '../../map/ports/measure.ts';
import { NO_SEARCH } from '../../map/ports/place-navigation.ts';
import { NO_REPORTS } from '../../map/ports/reports.ts';
import { NO_TOUR_EDITOR } from '../../map/ports/tour-editor.ts';
import type { Neighbours } from '../neighbours.ts';

const STAND_INS = [
  ['avalanche', NO_AVALANCHE_COVER, '[data-terrain="avalanche"]'],
  ['search', NO_SEARCH, '#searchBtn'],
  [
    'mapOv',
    NO_OVERLAYS,
    '#goodiesBtn, .layer-category:has(#layerGoodies), .lp-sec:has(#lpGoodies)',
  ],
  ['measure', NO_MEASURE_TOOL, '#spotMeasure'],
  ['tourEd', NO_TOUR_EDITOR, '#mTour, #spotTour'],
  ['reportsCtl', NO_REPORTS, '#spotReport'],
] as const satisfies readonly (readonly [keyof Neighbours, object, string])[];

export function hideAbsentControls(neighbours: Neighbours): void {
  for (const [name, standIn, controls] of STAND_INS) {
    if (neighbours[name] !== standIn) continue;
    // This only hides, and only what is in the page at the time of the call.
    for (const control of document.querySelectorAll<HTMLElement>(controls)) control.hidden = true;
  }
}
