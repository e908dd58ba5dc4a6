// Keeps the software renderer out of a page until its picture counts.

export interface DrawnOnDemand {
  isLookedAt: boolean;
}

/**
 * Until then, it draws one vertex where the page asks for many: frames that take seconds would pile up before the
 * renderer, and all that loads would wait behind them. What the page draws for its own later use is drawn in full.
 */
export function drawOnDemand(): void {
  const gl = WebGL2RenderingContext.prototype;
  const { drawElements, drawArrays, bindFramebuffer } = gl;
  const onScreen = new WeakMap<WebGL2RenderingContext, boolean>();
  const look = Object.assign(window, { isLookedAt: false } satisfies DrawnOnDemand);
  const drawn = (context: WebGL2RenderingContext, count: number) =>
    look.isLookedAt || onScreen.get(context) === false ? count : Math.min(count, 1);
  gl.bindFramebuffer = function (target, buffer) {
    onScreen.set(this, buffer === null);
    bindFramebuffer.call(this, target, buffer);
  };
  gl.drawElements = function (mode, count, type, offset) {
    drawElements.call(this, mode, drawn(this, count), type, offset);
  };
  gl.drawArrays = function (mode, first, count) {
    drawArrays.call(this, mode, first, drawn(this, count));
  };
}
