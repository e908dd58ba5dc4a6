// A right press that stays in place opens the spot, once: browsers send their menu's event when the button
// goes down, when it comes up, or, for the keyboard's menu key and a long touch, alone. Pure but for the
// times it is given, in milliseconds; positions are CSS pixels.
type Point = Pick<MouseEvent, 'clientX' | 'clientY'>;
type Press = Point & Pick<PointerEvent, 'button' | 'ctrlKey'>;

/** One that moves farther turns the view. */
const STILL_PX = 8;
const MENU_AFTER_MS = 800;

/** With Ctrl, the left button is a right one. */
export const isRightPress = ({ button, ctrlKey }: Press): boolean =>
  button === 2 || (button === 0 && ctrlKey);

export function createRightPress() {
  const rightDrag = { x: 0, y: 0, moved: 0, down: false, btn: 2, openedAt: -1e9 };

  function move({ clientX, clientY }: Point): void {
    if (!rightDrag.down) return;
    const away = Math.hypot(clientX - rightDrag.x, clientY - rightDrag.y);
    rightDrag.moved = Math.max(rightDrag.moved, away);
  }

  return {
    down({ clientX: x, clientY: y, button: btn }: Press): void {
      Object.assign(rightDrag, { x, y, moved: 0, down: true, btn });
    },
    move,
    cancel(): void {
      rightDrag.down = false;
    },
    /** True when it opens the spot. */
    up(release: Press, now: number): boolean {
      if (!rightDrag.down || release.button !== rightDrag.btn) return false;
      move(release);
      rightDrag.down = false;
      if (rightDrag.moved > STILL_PX) return false;
      rightDrag.openedAt = now;
      return true;
    },
    /** The same for the browser's menu, which is never shown. */
    menu(now: number): boolean {
      if (rightDrag.down || now - rightDrag.openedAt < MENU_AFTER_MS) return false;
      const hasTurned = rightDrag.moved > STILL_PX;
      rightDrag.moved = 0;
      return !hasTurned;
    },
  };
}
