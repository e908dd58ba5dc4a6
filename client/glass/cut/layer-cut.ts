// Cuts the panels out of what lies between them and the map, which the map cannot blur: names, signs and
// borders, and a veil under the panels above it.
import type { Box } from '../box.ts';
import { areaOf, covers, type GlassPanel, type GlassVeil } from '../panels.ts';
import { cutPath, type GlassHole } from './cut-path.ts';
import { holeOf, outermost, regionIn, wholeWindow } from './holes.ts';
import { cutIsLoose, keepHoles } from './kept-holes.ts';

/** All that is drawn over the map. Cut as one, since each mask is as large as the window. */
const UNDER = '#overMap';
/** It comes and goes with the pointer, and pushes no name aside. */
const FLOATS = '#bubble';

const cutRule = (selector: string, path: string | null) =>
  path ? `${selector}{clip-path:path(evenodd,"${path}")}` : '';

export class LayerCut {
  readonly #style = document.createElement('style');
  /** Holes of the cut that stands, each with its panel. */
  #kept: readonly { readonly hole: GlassHole; readonly el: HTMLElement }[] = [];
  #size = '';
  #panels: readonly GlassPanel[] = [];
  /** It is larger than the panels, which have moved in it. */
  isLoose = false;

  constructor() {
    document.head.append(this.#style);
  }

  isOwn(node: Node): boolean {
    return node === this.#style;
  }

  /** Answers whether the layers are cut otherwise than before. */
  write(
    panels: readonly GlassPanel[],
    veils: readonly GlassVeil[],
    [width, height]: readonly [number, number],
    isMoving: boolean,
  ): boolean {
    const layer = wholeWindow(width, height);
    const size = `${width}x${height}`;
    const before = size === this.#size ? this.#kept.map(({ hole }) => hole) : [];
    this.#size = size;
    this.#panels = panels;

    const cut = outermost(panels);
    const exact = cut.map(holeOf);
    const mayKeep = (at: number) => isMoving || cut[at].el.matches(':active');
    const holes = keepHoles(before, exact, mayKeep);
    this.isLoose = cutIsLoose(holes, exact);
    this.#kept = cut.flatMap(({ el }, at) => {
      const hole = holes[at];
      return hole ? [{ hole, el }] : [];
    });

    const shaped = cut.filter(({ shape }) => shape);
    const whole = this.#kept.map(({ hole: { box, rad } }) => ({
      rect: box,
      clip: box,
      rad,
      shape: null,
    }));
    const path = (from: readonly Parameters<typeof regionIn>[1][]) =>
      cutPath(
        layer.limit,
        from.map((each) => regionIn(layer, each)).filter((region) => region !== null),
      );
    const text = [
      cutRule(UNDER, path([...whole, ...shaped])),
      ...veils.map(({ el, z }) =>
        cutRule(`#${el.id}`, path(outermost(panels.filter((panel) => panel.z > z)))),
      ),
    ].join('');
    if (text === this.#style.textContent) return false;
    this.#style.textContent = text;
    return true;
  }

  clear(): void {
    this.#style.textContent = '';
    this.#kept = [];
    this.#panels = [];
  }

  /** What names on the map keep clear of. */
  room(): readonly Box[] {
    const covering = this.#panels.filter((panel) => covers(panel) && !panel.el.matches(FLOATS));
    return [
      ...covering.flatMap(areaOf),
      ...this.#kept.filter(({ el }) => !el.matches(FLOATS)).map(({ hole }) => hole.box),
    ];
  }
}
