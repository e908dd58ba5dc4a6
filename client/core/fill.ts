// Changes what stands in an element to something else, and leaves alone what is the same in both.
import { h } from './dom.ts';

/** Puts only anew what differs: a button that is being pressed, or has the focus, stays. */
export function fill(host: Element, ...children: readonly (Node | string)[]): void {
  const wanted = [...h('div', '', ...children).childNodes];
  wanted.forEach((node, at) => {
    const old = host.childNodes[at];
    if (old instanceof HTMLDetailsElement && node instanceof HTMLDetailsElement) {
      node.open = old.open;
    }
    if (!old) host.append(node);
    else if (old.isEqualNode(node)) return;
    else if (old instanceof Element && old.cloneNode().isEqualNode(node.cloneNode())) {
      fill(old, ...node.childNodes);
    } else old.replaceWith(node);
  });
  while (host.childNodes.length > wanted.length) host.lastChild?.remove();
}
