// Labels as elements of the page. Each is made when its label first comes into view, and touched only when
// something about it changes.
import { h } from '../../core/dom.ts';
import type { Label } from './label.ts';

export interface LabelSheet {
  /** Lays out all labels without a size in one pass. */
  measure(labels: readonly Label[]): void;
  /** Puts a label's upper left corner there, in CSS pixels of the window, with the next `write`. */
  paint(label: Label, x: number, y: number, opacity: number, scale: number): void;
  /** With the next `write` too. */
  hide(label: Label): void;
  write(): void;
  remove(label: Label): void;
  setClasses(label: Label, isHovered: boolean): void;
  /** Length of the peaks' flagstalks, in CSS pixels. */
  setStalk(px: number): void;
}

const HOVERED = 'hv';

interface Change {
  readonly style: CSSStyleDeclaration;
  readonly property: 'display' | 'opacity' | 'transform';
  readonly value: string;
}

export function pageSheet(container: HTMLElement): LabelSheet {
  let stalk = '';
  const changes: Change[] = [];

  const change = ({ style }: HTMLElement, property: Change['property'], value: string) =>
    changes.push({ style, property, value });

  function make({ cls, html }: Label): HTMLElement {
    const node = h('div', cls);
    node.innerHTML = html;
    node.style.transformOrigin = '0 0';
    node.style.display = 'none';
    container.append(node);
    return node;
  }

  return {
    measure(labels) {
      const fresh = labels.filter(({ isMeasured }) => !isMeasured);
      // A layer that is itself not laid out gives no sizes.
      if (!fresh.length || !container.offsetWidth) return;
      const nodes = fresh.map((label) => {
        label.node ??= make(label);
        return label.node;
      });
      for (const { style } of nodes) {
        style.visibility = 'hidden';
        style.display = '';
      }
      fresh.forEach((label, i) => {
        label.w = nodes[i].offsetWidth;
        label.h = nodes[i].offsetHeight;
        label.isMeasured = true;
      });
      fresh.forEach(({ shown }, i) => {
        nodes[i].style.visibility = '';
        if (!shown) nodes[i].style.display = 'none';
      });
    },

    paint(label, x, y, opacity, scale) {
      const { node } = label;
      if (!node) return;
      const corner = `translate(${Math.round(x)}px, ${Math.round(y)}px)`;
      const transform = scale === 1 ? corner : `${corner} scale(${scale})`;
      if (transform !== label.tx) {
        label.tx = transform;
        change(node, 'transform', transform);
      }
      if (!label.shown) {
        label.shown = true;
        change(node, 'display', '');
      }
      // An opaque label leaves its opacity to the style sheet.
      const text = opacity < 0.995 ? opacity.toFixed(2) : '';
      if (text !== label.fq) {
        label.fq = text;
        change(node, 'opacity', text);
      }
    },

    hide(label) {
      if (!label.shown) return;
      label.shown = false;
      if (label.node) change(label.node, 'display', 'none');
    },

    write() {
      for (const { style, property, value } of changes) style[property] = value;
      changes.length = 0;
    },

    remove(label) {
      label.node?.remove();
      label.node = null;
      label.shown = false;
    },

    setClasses({ node, cls }, isHovered) {
      if (node) node.className = isHovered ? `${cls} ${HOVERED}` : cls;
    },

    setStalk(px) {
      const text = px.toFixed(1);
      if (text === stalk) return;
      stalk = text;
      container.style.setProperty('--stalk', text);
    },
  };
}
