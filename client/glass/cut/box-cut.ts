// A panel that floats over another one, as the drawer over the bar, blurs only the map. What the lower one has
// to say would show through: it is cut away under it.
import { type Box, boxOf, hasArea, overlap } from '../box.ts';
import { areaOf, covers, type GlassPanel } from '../panels.ts';
import { cutPath } from './cut-path.ts';
import { outermost, regionIn } from './holes.ts';

/** No shadow reaches further out of its box. */
const PAD_PX = 96;

const isOn = (upper: GlassPanel, rect: Box) =>
  areaOf(upper).some((area) => hasArea(overlap(area, rect)));

export class BoxCut {
  /** The path that each box has been given. */
  readonly #cut = new Map<HTMLElement, string>();

  isCut(el: Element): boolean {
    return this.#cut.has(el as HTMLElement);
  }

  write(panels: readonly GlassPanel[], [width, height]: readonly [number, number]): void {
    const due = new Map<HTMLElement, { readonly uppers: Set<GlassPanel>; paints: Box }>();
    const covering = panels.filter(covers);
    for (const [at, { box, rect }] of covering.entries()) {
      if (!box) continue;
      const lost = covering
        .slice(at + 1)
        .filter((upper) => !box.contains(upper.el) && isOn(upper, rect));
      if (!lost.length || !this.#mayCut(box)) continue;
      const entry = due.get(box) ?? {
        uppers: new Set(),
        paints: boxOf(box.getBoundingClientRect()),
      };
      for (const upper of lost) entry.uppers.add(upper);
      due.set(box, entry);
    }
    // A box paints wherever its panels are.
    for (const { box, rect } of panels) {
      const entry = box && due.get(box);
      if (!entry) continue;
      const { paints } = entry;
      entry.paints = [
        Math.min(paints[0], rect[0]),
        Math.min(paints[1], rect[1]),
        Math.max(paints[2], rect[2]),
        Math.max(paints[3], rect[3]),
      ];
    }

    for (const box of this.#cut.keys()) if (!due.has(box)) this.#set(box, null);
    for (const [box, { uppers, paints }] of due) {
      const { left, top, width: shownPx } = box.getBoundingClientRect();
      const scale = (box.offsetWidth && shownPx / box.offsetWidth) || 1;
      const [x0, y0, x1, y1] = overlap(
        [paints[0] - PAD_PX, paints[1] - PAD_PX, paints[2] + PAD_PX, paints[3] + PAD_PX],
        [0, 0, width, height],
      );
      const limit: Box = [
        (x0 - left) / scale,
        (y0 - top) / scale,
        (x1 - left) / scale,
        (y1 - top) / scale,
      ];
      const layer = { limit, origin: [left, top], scale } as const;
      const holes = outermost([...uppers]).map((panel) => regionIn(layer, panel));
      const path = cutPath(
        limit,
        holes.filter((hole) => hole !== null),
      );
      this.#set(box, path);
    }
  }

  clear(): void {
    for (const box of this.#cut.keys()) this.#set(box, null);
  }

  /** One that has a clip path of its own would lose it. */
  #mayCut(box: HTMLElement): boolean {
    return this.#cut.has(box) || getComputedStyle(box).clipPath === 'none';
  }

  #set(box: HTMLElement, path: string | null): void {
    if (this.#cut.get(box) === (path ?? undefined)) return;
    if (path) this.#cut.set(box, path);
    else this.#cut.delete(box);
    box.style.clipPath = path ? `path(evenodd, "${path}")` : '';
  }
}
