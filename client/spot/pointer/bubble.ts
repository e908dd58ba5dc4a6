// The bubble beside the pointer. It is written and measured only when it says something new, and moved
// without a layout.
import { h } from '../../core/dom.ts';

/** Where it lies: CSS pixels. Right below the pointer, or on its other side where that has no room. */
function bubblePlace(
  [x, y]: readonly [x: number, y: number],
  bubble: { readonly w: number; readonly h: number },
  window: { readonly w: number; readonly h: number },
): readonly [x: number, y: number] {
  const left = x + 16 + bubble.w > window.w - 8 ? x - bubble.w - 16 : x + 16;
  const top = y + 18 + bubble.h > window.h - 8 ? y - bubble.h - 14 : y + 18;
  return [Math.max(8, left), Math.max(8, top)];
}

/** Plain on one line, the wide form with lines, or the tour editor's. */
export type BubbleForm = '' | 'says' | 'te-info';

export function createBubble(bubble: HTMLElement) {
  let last = '';
  let size = { w: 0, h: 0 };
  let isMeasured = false;

  return {
    show(
      [x, y]: readonly [x: number, y: number],
      content: readonly (Node | string)[],
      form: BubbleForm = '',
    ): void {
      const box = h('div', '', ...content);
      const said = `${form}|${box.innerHTML}`;
      if (said !== last) {
        last = said;
        bubble.replaceChildren(...box.childNodes);
        bubble.classList.toggle('says', form === 'says');
        bubble.classList.toggle('te-info', form === 'te-info');
        isMeasured = false;
      }
      if (bubble.hidden) {
        bubble.hidden = false;
        isMeasured = false;
      }
      if (!isMeasured) {
        size = { w: bubble.offsetWidth, h: bubble.offsetHeight };
        isMeasured = true;
      }
      const [left, top] = bubblePlace([x, y], size, { w: innerWidth, h: innerHeight });
      bubble.style.transform = `translate(${left}px, ${top}px)`;
    },
    hide(): void {
      bubble.hidden = true;
    },
  };
}
