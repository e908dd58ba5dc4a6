// Which line is lit: the one under the pointer, or else the one whose card is open.
import type { DrawnLine } from './lines/line-feature.ts';
import type { LineOverlay } from './lines/line-overlay.ts';

export interface LitLine {
  readonly layer: LineOverlay;
  readonly feat: Pick<DrawnLine, 'id'>;
}

export interface LineGlow {
  /** Null for none, here and below. */
  point(line: LitLine | null): void;
  choose(line: LitLine | null): void;
  /** The layers may draw other lines by now. */
  follow(): void;
}

/** By its id: the places of lines in their layer change whenever the map moves on. */
export const indexOf = ({ layer, feat }: LitLine): number =>
  layer.feats.findIndex(({ id }) => id === feat.id);

export function createLineGlow(): LineGlow {
  let pointed: LitLine | null = null;
  let chosen: LitLine | null = null;
  let lit: LitLine | null = null;
  /** What the layer drew when its line was lit. */
  let among: LineOverlay['feats'] | undefined;

  function paint(): void {
    const next = pointed ?? chosen;
    if (lit && lit.layer !== next?.layer) lit.layer.setHover(-1);
    lit = next;
    among = next?.layer.feats;
    next?.layer.setHover(indexOf(next));
  }

  return {
    point(line) {
      if (line?.feat === pointed?.feat) return;
      pointed = line;
      paint();
    },
    choose(line) {
      chosen = line;
      paint();
    },
    follow() {
      if (lit && lit.layer.feats !== among) paint();
    },
  };
}
