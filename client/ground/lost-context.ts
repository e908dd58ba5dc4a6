// Keeps a renderer in order over a lost graphics context: the browser may take it away and give another one later.
import type { WebGLRenderer } from 'three';

/** Each stage has its own 16 samplers, of which the library counts one stage's. */
function countSamplers({ capabilities, getContext }: WebGLRenderer): void {
  const gl = getContext();
  capabilities.maxTextures = gl.getParameter(gl.MAX_COMBINED_TEXTURE_IMAGE_UNITS);
}

/**
 * What lay in the lost context is gone. The library would still delete it whenever its owner is disposed, which the next
 * context takes for an error; while there is none, nobody minds.
 */
function letGo(renderer: WebGLRenderer): void {
  const canvas = renderer.domElement;
  // It would not hear of the next context either.
  canvas.removeEventListener = () => {};
  renderer.dispose();
  Reflect.deleteProperty(canvas, 'removeEventListener');
}

export function outliveContexts(renderer: WebGLRenderer): void {
  const canvas = renderer.domElement;
  countSamplers(renderer);
  canvas.addEventListener('webglcontextlost', () => letGo(renderer));
  canvas.addEventListener('webglcontextrestored', () => countSamplers(renderer));
}
