// How a slope's risk is told, and the half of the day that it is for.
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
