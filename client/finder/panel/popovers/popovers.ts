// Each filter's popover, by its tile.
import type { DialId } from '../dials.ts';
import { aspects } from './aspects.ts';
import { avalanche } from './avalanche.ts';
import { climb } from './climb.ts';
import { effort } from './effort.ts';
import { fromPlace } from './from-place.ts';
import { grade } from './grade.ts';
import { heights } from './heights.ts';
import { more } from './more.ts';
import type { Popover } from './popover.ts';
import { snow } from './snow.ts';

/**
 * The choice of a place has a popover too, under an id added to those of the dials.
 */
export type PopoverId = DialId | 'place';

/**
 * The Record type demands a popover for each id. Keys are ids, not module names: vert opens climb.
 */
export const POPS: Readonly<Record<PopoverId, Popover>> = {
  vert: climb,
  band: heights,
  rose: aspects,
  grade,
  avy: avalanche,
  snow,
  effort,
  more,
  place: fromPlace,
};
