// Keeps the software renderer out of what is looked at, where that is not the picture.

/**
 * Draws one vertex where a page asks for many. The page's side of a call stays the same, while the software
 * renderer would take seconds for a frame, in which timers run that a graphics card leaves no time for.
 */
export function drawLittle(): void {
  const gl = WebGL2RenderingContext.prototype;
  const { drawElements, drawArrays } = gl;
  gl.drawElements = function (mode, count, type, offset) {
    drawElements.call(this, mode, Math.min(count, 1), type, offset);
  };
  gl.drawArrays = function (mode, first, count) {
    drawArrays.call(this, mode, first, Math.min(count, 1));
  };
}

/** Halts what turns without end while one waits, and leaves out the frost behind panels: both take most of a frame. */
export function drawPlainPanels(): void {
  const plain = new CSSStyleSheet();
  plain.replaceSync('* { backdrop-filter: none !important }');
  document.adoptedStyleSheets = [plain];
  const halt = ({ target }: Event) => {
    for (const animation of (target as Element).getAnimations({ subtree: true })) {
      if (animation.effect?.getTiming().iterations === Infinity) animation.pause();
    }
  };
  addEventListener('animationstart', halt, true);
}
