// The names' elements. Names are drawn on a canvas, and the page tells them to whoever has it read aloud or
// searches it: once the view rests, their elements stand unseen where the names are drawn. A label that is more
// than a name, as the reader's own place, is an element to be seen, and follows with every frame.
import { h } from '../../core/dom.ts';
import type { Clock } from '../../core/runtime.ts';
import type { Label } from './label.ts';
import { nameFace, nameSize } from './name-face.ts';

export interface LabelSheet {
  /** Finds out how large a label is, unless that is known. */
  measure(label: Label): void;
  /** After each update: these are drawn, and no others. */
  show(drawn: readonly Label[], isMoving: boolean): void;
  remove(label: Label): void;
}

/** A drag may pause for a moment. */
const REST_MS = 150;

export function pageSheet(container: HTMLElement, clock: Pick<Clock, 'after'>): LabelSheet {
  const ruler = new OffscreenCanvas(1, 1).getContext('2d');
  if (!ruler) throw new Error('The browser gave no canvas to draw on');
  /** All whose elements stand on the page. */
  const standing = new Set<Label>();
  let drawn: readonly Label[] = [];
  let cancelRest: (() => void) | undefined;

  function rest(): void {
    cancelRest = undefined;
    for (const label of drawn) write(label);
    for (const label of standing) if (!label.shown) remove(label);
  }

  function make(label: Label): HTMLElement {
    const node = h('div', label.cls);
    node.innerHTML = label.html;
    const height = node.querySelector(':scope > .e')?.textContent ?? '';
    const isName = !node.querySelector(':scope > :not(i, .e)');
    const text = node.textContent ?? '';
    if (isName) label.words = { name: text.slice(0, text.length - height.length), height };
    return node;
  }

  function stand(label: Label, node: HTMLElement): void {
    if (standing.has(label)) return;
    standing.add(label);
    container.append(node);
  }

  function write(label: Label): void {
    const { node, shown, bx0, by0, scl, alpha, words } = label;
    if (!node || !shown) return;
    stand(label, node);
    if (!words) node.style.opacity = String(alpha);
    const corner = `translate(${Math.round(bx0)}px, ${Math.round(by0)}px)`;
    const place = scl === 1 ? corner : `${corner} scale(${scl})`;
    if (place === label.tx) return;
    label.tx = place;
    node.style.transform = place;
  }

  function remove(label: Label): void {
    if (standing.delete(label)) label.node?.remove();
  }

  /** Answers whether it could: a layer that is itself not laid out gives no sizes. */
  function measureElement(label: Label, node: HTMLElement): boolean {
    stand(label, node);
    label.w = node.offsetWidth;
    label.h = node.offsetHeight;
    return label.w > 0;
  }

  return {
    measure(label) {
      if (label.isMeasured) return;
      label.node ??= make(label);
      const { node, cls, words } = label;
      if (node.className !== cls) node.className = cls;
      if (words) {
        [label.w, label.h] = nameSize(ruler, words, nameFace(cls));
        node.style.width = `${label.w}px`;
      }
      label.isMeasured = words !== null || measureElement(label, node);
    },

    show(shown, isMoving) {
      drawn = shown;
      for (const label of drawn) if (!label.words) write(label);
      for (const label of standing) if (!label.words && !label.shown) remove(label);
      if (!isMoving) cancelRest ??= clock.after(REST_MS, rest);
      else if (cancelRest) {
        cancelRest();
        cancelRest = undefined;
      }
    },

    remove,
  };
}
