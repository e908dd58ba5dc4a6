// Tells a mouse that was moved onto something from one at rest, under which something has come to lie.

/** Asked when the mouse enters an element: the page may have moved, and nobody points at what is there now. */
export function watchMouse(): (entered: PointerEvent) => boolean {
  let last = { x: Number.NaN, y: Number.NaN };
  document.addEventListener(
    'pointermove',
    ({ clientX: x, clientY: y }) => {
      last = { x, y };
    },
    { capture: true, passive: true },
  );
  return ({ clientX, clientY }) => clientX === last.x && clientY === last.y;
}
