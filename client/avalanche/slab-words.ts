// What a slope's risk leaves out: it looks at the ground around, and a slab can release on the steep spot itself.
import { t } from '../core/language/i18n.ts';
import { AVY_CLASSES } from '../shading/avy-classes.ts';

const STEEP_DEG = 30;
const ELEVATED = AVY_CLASSES.findIndex(({ key }) => key === 'elevated');

/** `risk` is the name of the class, and `spotDeg` the steepness that is told of the very spot. */
export const withSlab = (risk: string, cls: number, spotDeg: number): string =>
  cls < ELEVATED && Math.round(spotDeg) >= STEEP_DEG
    ? t('{risk}, but steep enough here for a slab', { risk })
    : risk;
