// Whether the graphics driver can draw the ground.
import type { WebGLRenderer } from 'three';
import { t } from '../core/language/i18n.ts';

/**
 * Both limits are inclusive: a driver that reports exactly these numbers passes.
 */
const LEAST_UNITS = 16;
const LEAST_TEXTURE_PX = 1024;
/** Every WebGL 2 driver has as many as the map needs. */
const HIDDEN =
  'The browser may hide them to resist fingerprinting: in Firefox, by the setting privacy.resistFingerprinting.';

/** What is missing, in words for the person; null when all is well. */
export function rendererSupportError(
  renderer: Pick<WebGLRenderer, 'getContext'> | null,
): string | null {
  // The checks run from the most basic to the most special and stop at the first failure, since
  // the later ones call methods on this context.
  const gl = renderer?.getContext();
  if (!gl) {
    return t(
      'This browser did not give the map a WebGL context. Try a current Chrome, Safari, Edge or Firefox.',
    );
  }
  // `texStorage2D` belongs to WebGL 2 contexts, so its absence tells a WebGL 1 context without
  // relying on the class name.
  if (!('texStorage2D' in gl)) {
    return t(
      'This browser does not expose WebGL 2, which the terrain needs (integer height textures and half-float snow fields). Try a current Chrome, Safari, Edge or Firefox.',
    );
  }
  const units = Number(gl.getParameter(gl.MAX_TEXTURE_IMAGE_UNITS));
  // Written as a negated `>=` so that NaN is refused too; a null answer has become 0 by `Number`
  // and fails as well.
  if (!(units >= LEAST_UNITS)) {
    const few = t(
      'This graphics driver gives {n} fragment texture units; the map needs at least {least} to shade the terrain.',
      { n: units, least: LEAST_UNITS },
    );
    return `${few} ${t(HIDDEN)}`;
  }
  const sizePx = Number(gl.getParameter(gl.MAX_TEXTURE_SIZE));
  if (!(sizePx >= LEAST_TEXTURE_PX)) {
    return t('This graphics driver caps textures at {n} px; the map needs at least {least}.', {
      n: sizePx,
      least: LEAST_TEXTURE_PX,
    });
  }
  for (const [stage, shader] of [
    ['fragment', gl.FRAGMENT_SHADER],
    ['vertex', gl.VERTEX_SHADER],
  ] as const) {
    const format = gl.getShaderPrecisionFormat(shader, gl.HIGH_FLOAT);
    // A format may be returned with a precision of 0, which means that the shader stage does not
    // support highp, so both cases are refused.
    if (!format || !(format.precision > 0)) {
      return t(
        'This graphics driver has no highp float precision in the {stage} shader, which the terrain needs.',
        { stage },
      );
    }
  }
  return null;
}
