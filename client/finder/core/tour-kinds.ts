// What kind of tour one is, whichever table it comes from. Pure.
import type { FinderTour } from './finder-tour.ts';

/** Bits of the `flags` of older tables. */
export const FLAG = { traverse: 1, lift: 2, text: 4, photos: 8 } as const;

type Flags = Pick<FinderTour, 'flags'>;

const hasBit = ({ flags }: Flags, bit: number) => typeof flags === 'number' && (flags & bit) > 0;
const hasWord = ({ flags }: Flags, word: string) => Array.isArray(flags) && flags.includes(word);

export const isLiftTour = (tour: FinderTour): boolean =>
  hasBit(tour, FLAG.lift) ||
  hasWord(tour, 'lift') ||
  tour.start_kind === 'lift_top' ||
  tour.start_kind === 'lift_bottom';

/** Takes several days, or leads from hut to hut: listed on demand only. */
export const isHiddenTraverse = (tour: FinderTour): boolean =>
  hasBit(tour, FLAG.traverse) || tour.shape === 'multi_day' || hasWord(tour, 'multi_day');

export const hasTourText = (tour: FinderTour): boolean =>
  (tour.ntext ?? 0) > 0 || hasBit(tour, FLAG.text);

export const hasTourPhotos = (tour: FinderTour): boolean =>
  (tour.nphoto ?? 0) > 0 || hasBit(tour, FLAG.photos);

/** Whether its grade comes from the ground, not from a source. */
export const isTerrainGrade = ({ dsrc, s }: FinderTour): boolean =>
  dsrc === 'terrain' || dsrc === true || (dsrc === 1 && s !== 1);
