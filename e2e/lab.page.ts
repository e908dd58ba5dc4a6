// What every page test leans on, asked of the real browser.
export function webgl() {
  const gl = document.createElement('canvas').getContext('webgl2');
  return { version: gl?.getParameter(gl.VERSION) as string | undefined };
}
