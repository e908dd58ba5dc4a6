// One finger that moves a panel. Lengths are CSS pixels since the press, to the right and down.
export interface FingerDrag {
  /** Whether a press begins it. */
  begins(event: PointerEvent): boolean;
  moves(dx: number, dy: number): void;
  /** `isReleased` is false where the browser took the finger away. */
  ends(dx: number, dy: number, isReleased: boolean): void;
  /** Whether the page must not scroll along now. */
  holdsPage(): boolean;
}

export function followFinger(element: HTMLElement, drag: FingerDrag): void {
  let finger: { id: number; x: number; y: number; dx: number; dy: number } | undefined;

  /** Cancelled events tell no place, so the last one counts. */
  function follow({ clientX, clientY }: PointerEvent): void {
    if (!finger) return;
    finger.dx = clientX - finger.x;
    finger.dy = clientY - finger.y;
  }

  element.addEventListener('pointerdown', (event) => {
    if (finger || event.pointerType !== 'touch' || !drag.begins(event)) return;
    finger = { id: event.pointerId, x: event.clientX, y: event.clientY, dx: 0, dy: 0 };
    try {
      element.setPointerCapture(event.pointerId);
    } catch {
      // The finger has gone already; its end will come all the same.
    }
  });
  element.addEventListener('pointermove', (event) => {
    if (finger?.id !== event.pointerId) return;
    follow(event);
    drag.moves(finger.dx, finger.dy);
  });
  for (const type of ['pointerup', 'pointercancel'] as const) {
    element.addEventListener(type, (event) => {
      if (finger?.id !== event.pointerId) return;
      const isReleased = type === 'pointerup';
      if (isReleased) follow(event);
      const { dx, dy } = finger;
      finger = undefined;
      drag.ends(dx, dy, isReleased);
    });
  }
  element.addEventListener(
    'touchmove',
    (event) => {
      if (finger && event.cancelable && drag.holdsPage()) event.preventDefault();
    },
    { passive: false },
  );
}
