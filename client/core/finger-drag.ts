// One finger that moves a panel. Lengths are CSS pixels since the press, to the right and down.
export interface FingerDrag {
  /** Whether a press begins it. */
  begins(event: PointerEvent): boolean;
  moves(dx: number, dy: number): void;
  /**
   * Answers whether that did something. `isReleased` is false where the browser took the finger away.
   */
  ends(dx: number, dy: number, isReleased: boolean): boolean;
  /** Whether the page must not scroll along now. */
  holdsPage(): boolean;
}

/** A browser clicks on whatever has come to lie under the finger since. Other clicks follow a new press. */
function swallowClick(): void {
  const life = new AbortController();
  const { signal } = life;
  window.addEventListener(
    'click',
    (event) => {
      if (event.detail === 0) return; // a key
      event.preventDefault();
      event.stopImmediatePropagation();
      life.abort();
    },
    { capture: true, signal },
  );
  window.addEventListener('pointerdown', () => life.abort(), { capture: true, signal });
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
      if (drag.ends(dx, dy, isReleased) && isReleased) swallowClick();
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
