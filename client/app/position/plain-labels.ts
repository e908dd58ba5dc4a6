// A map whose only labels are those that must always be seen, such as the user's own dot.
import { Vector3 } from 'three';
import { h } from '../../core/dom.ts';
import { type LabelItem, type MakeLabels, noLabels } from '../../map/ports/labels.ts';

/** CSS pixels from a label's left end to its place. */
const MARK_PX = 7;

interface PlainLabel extends LabelItem {
  node: HTMLElement;
  shown: boolean;
  readonly lift: number;
}

export const plainLabels: MakeLabels = (container, camera, heightAt) => {
  const items: PlainLabel[] = [];
  const point = new Vector3();

  function place(item: PlainLabel, w: number, height: number, exag: number): void {
    const { x, z, node, force, lift } = item;
    const groundM = exag > 0 ? heightAt(x, z) : 0;
    point.set(x, groundM * exag + lift, z).project(camera);
    const isInView = Math.abs(point.x) < 1.02 && Math.abs(point.y) < 1.02 && point.z < 1;
    item.shown = force && isInView;
    node.hidden = !item.shown;
    if (!item.shown) return;
    const left = Math.round(((point.x + 1) / 2) * w - MARK_PX);
    const top = Math.round(((1 - point.y) / 2) * height - node.offsetHeight / 2);
    node.style.transform = `translate(${left}px, ${top}px)`;
  }

  const remove = (item: LabelItem) => {
    const index = items.indexOf(item as PlainLabel);
    if (index >= 0) items.splice(index, 1)[0]?.node.remove();
  };

  return {
    ...noLabels(heightAt),
    items,
    add(x, z, html, cls = 'lbl', _maxDist, lift = 40) {
      const node = h('div', cls);
      node.innerHTML = html;
      node.hidden = true;
      container.append(node);
      const item: PlainLabel = { x, z, node, shown: false, force: false, lift };
      items.push(item);
      return item;
    },
    remove,
    clear: () => [...items].forEach(remove),
    restyle(item, cls) {
      if (item.node) item.node.className = cls;
    },
    update(w, height, exag = 1) {
      for (const item of items) place(item, w, height, exag);
    },
  };
};
