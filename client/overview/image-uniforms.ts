// The uniforms through which the ground wears a day's snow over a whole range.
import {
  makeUniforms,
  SHARED_UNIFORMS,
  type SharedUniforms,
} from '../ground/shader/terrain-uniforms.ts';
import type { ImageUniforms } from '../map/ports/overview.ts';

const NAMES: readonly (keyof ImageUniforms)[] = [
  'ovTex',
  'ovRect',
  'ovOn',
  'ovNone',
  'ovDmax',
  'ovTexB',
  'ovOnB',
  'ovDmaxB',
  'ovTexPA',
  'ovPrec',
];

/** The very objects that the page's range wears, or new ones for a range beside it. */
export function imageUniforms(shared: SharedUniforms, own: boolean): ImageUniforms {
  const fresh = own ? makeUniforms(SHARED_UNIFORMS) : shared;
  return Object.fromEntries(NAMES.map((name) => [name, fresh[name]])) as ImageUniforms;
}
