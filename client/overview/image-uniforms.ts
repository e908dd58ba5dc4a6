// The uniforms through which the ground wears a day's snow over a whole range.
import {
  makeUniforms,
  SHARED_UNIFORMS,
  type SharedUniforms,
} from '../ground/shader/terrain-uniforms.ts';

const NAMES = [
  'ovTex',
  'ovRect',
  'ovOn',
  'ovDmax',
  'ovTexB',
  'ovOnB',
  'ovDmaxB',
  'ovTexPA',
  'ovPrec',
] as const;

export type ImageUniforms = Pick<SharedUniforms, (typeof NAMES)[number]>;

/** The very objects that the page's range wears, or new ones for a range beside it. */
export function imageUniforms(shared: SharedUniforms, own: boolean): ImageUniforms {
  const fresh = own ? makeUniforms(SHARED_UNIFORMS) : shared;
  return Object.fromEntries(NAMES.map((name) => [name, fresh[name]])) as ImageUniforms;
}
