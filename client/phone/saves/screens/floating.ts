// The boxes of the offline screens that float over the map.
import { h } from '../../../core/dom.ts';

/** Floats over the map until it is removed. */
export function floating(id: string, ...children: readonly (Node | string)[]): HTMLElement {
  const box = h('div', 'off-float g-read', ...children);
  box.id = id;
  document.body.append(box);
  return box;
}

/** One floating box at a time, each in place of the one before. */
export function floatingPlace(id: string) {
  let box: HTMLElement | null = null;
  function close(): void {
    box?.remove();
    box = null;
  }
  return {
    get isOpen() {
      return box !== null;
    },
    close,
    show(...children: readonly (Node | string)[]): HTMLElement {
      close();
      box = floating(id, ...children);
      return box;
    },
    isShown: (shown: HTMLElement) => box === shown,
  };
}
