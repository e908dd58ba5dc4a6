// How the risk of a slope and of those above it is told, and the half of the day that it is for.
import type { Period } from '../bulletins/selected-state.ts';
import { t } from '../core/language/i18n.ts';
import { AVY_CLASSES } from '../shading/avy-classes.ts';

const WORDS = { morning: 'in the morning', afternoon: 'in the afternoon' } as const;

/** "in the afternoon". */
export const inHalf = (half: Period): string => t(WORDS[half]);

/** A slab can release on so steep a spot, whatever the ground around is like. */
export const SLAB_DEG = 30;
const ELEVATED = AVY_CLASSES.findIndex(({ key }) => key === 'elevated');

/** `risk` is the name of the class, and `spotDeg` the steepness that is told of the very spot. */
export const withSlab = (risk: string, cls: number, spotDeg: number): string =>
  cls < ELEVATED && Math.round(spotDeg) >= SLAB_DEG
    ? t('{risk}, but steep enough here for a slab', { risk })
    : risk;

/** In thirds, as the classes of the ground above are given. */
const ELEVATED_ABOVE = 0.6;
const HIGH_ABOVE = 0.99;

/** Whether there is something to tell of the slope above a point. */
export const isRiskyAbove = (risk: number): boolean => risk >= ELEVATED_ABOVE;

/** Of the slope above a point, so many metres away. */
export const aboveWords = (risk: number, metres: number): string =>
  t(risk >= HIGH_ABOVE ? 'high-risk slope {m} m above' : 'elevated-risk slope {m} m above', {
    m: 10 * Math.round(metres / 10),
  });
