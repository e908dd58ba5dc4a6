// How a layer covers ground of which it knows nothing: bare, that would pass for safe.
import { glslRgb } from './colour.ts';

export const NOT_KNOWN = '#12141c';
/** The shape of the ground shows through. */
export const NOT_KNOWN_ALPHA = 0.6;

export const NOT_KNOWN_GLSL = `const vec3 NOT_KNOWN = vec3(${glslRgb(NOT_KNOWN)});
const float NOT_KNOWN_A = ${NOT_KNOWN_ALPHA};`;
