// The outlines of ski areas on the ground: grey around the one under the pointer, which fades in and out, and
// yellow around the one whose panel is open.
import { afterQuiet } from '../../core/after-quiet.ts';
import { scheduleIdle } from '../../core/idle.ts';
import { Draped, type DrapedOptions } from '../../ground/draped/draped.ts';
import { createCutSchedule } from '../cut-schedule.ts';
import { LaidLines, type LaidLinesApi } from '../lines/laid-lines.ts';
import type { LineLayerApi } from '../lines/line-layer-api.ts';
import { densifyRing } from './area-points.ts';
import type { Ring, SkiArea } from './ski-area.ts';

const GREY: DrapedOptions = { color: 0xaab4c3, width: 1.7, outlinePad: 1.8, outlineAlpha: 0.38 };
const SEL: DrapedOptions = { color: 0xfde68a, width: 3.2, outlinePad: 2.2, outlineAlpha: 0.45 };

const FADE_MS = 180;
/** Without a frame for so long the view rests, and the lines are laid close on the ground. */
const REST_MS = 300;
/** After a pause between two frames the fade goes on from where it was. */
const LONGEST_STEP_MS = 100;

type OutlineApi = LaidLinesApi & Pick<LineLayerApi, 'scene'>;

/** Lines are known by their lists of points: an area has the same ones each time. */
const dense = new WeakMap<SkiArea, readonly Ring[]>();

function denseRings(area: SkiArea): readonly Ring[] {
  const rings = dense.get(area) ?? area.rings.map((ring) => densifyRing(ring));
  dense.set(area, rings);
  return rings;
}

class Outline {
  area: SkiArea | null = null;
  readonly line: Draped;
  readonly #laid: LaidLines;

  constructor(api: OutlineApi, look: DrapedOptions) {
    const fog = { ts: api.ts, near: 1, far: 1 };
    this.line = new Draped(api.scene, { ...look, partial: true, fog });
    this.#laid = new LaidLines(this.line, api, function* nothingHangsOnIt() {});
  }

  show(area: SkiArea | null): void {
    if (area === this.area) return;
    this.area = area;
    if (!area) this.#laid.clear();
    else {
      this.#laid.draw(function* choose() {
        return { polys: denseRings(area), drawn() {} };
      });
    }
  }

  redrape(): void {
    if (this.area) this.#laid.redrape();
  }

  cutOwed(): boolean {
    return this.area !== null && this.#laid.cutWanted;
  }

  cutSlice(budgetMs: number) {
    return this.#laid.cutSlice(budgetMs);
  }
}

export interface Outlines {
  /** Null for none, here and below. */
  hover(area: SkiArea | null): void;
  open(area: SkiArea | null): void;
  /**
   * Before each drawn frame; the size in CSS pixels. `alpha` is that of all outlines, and `canHover` false while
   * none is to be found.
   */
  frame(
    w: number,
    h: number,
    pixelRatio: number,
    exag: number,
    alpha: number,
    canHover: boolean,
  ): void;
  /** The ground has changed. */
  redrape(): void;
}

export function createOutlines(given: Omit<OutlineApi, 'cutNow'>): Outlines {
  const { clock, poke } = given;
  const api: OutlineApi = { ...given, cutNow: () => cuts.cutNow() };
  const grey = new Outline(api, GREY);
  const yellow = new Outline(api, SEL);
  const cuts = createCutSchedule([grey, yellow], { ...api, whenIdle: scheduleIdle });
  const cutAtRest = afterQuiet(clock, REST_MS, cuts.cutNow);
  let hovered: SkiArea | null = null;
  /** Of the grey outline, from 0 to 1. */
  let shown = 0;
  let steppedMs = 0;

  return {
    hover(area) {
      if (area === hovered) return;
      hovered = area;
      steppedMs = clock.ticksMs();
      poke();
    },

    open(area) {
      yellow.show(area);
      poke();
    },

    frame(w, h, pixelRatio, exag, alpha, canHover) {
      const wanted = canHover && alpha > 0 && hovered !== yellow.area ? hovered : null;
      if (wanted && wanted !== grey.area) {
        grey.show(wanted);
        shown = 0;
      }
      const nowMs = clock.ticksMs();
      const step = Math.min(LONGEST_STEP_MS, nowMs - steppedMs) / FADE_MS;
      steppedMs = nowMs;
      shown = Math.min(1, Math.max(0, shown + (wanted ? step : -step)));
      if (!shown && !wanted) grey.show(null);
      else if (shown !== (wanted ? 1 : 0)) poke();
      for (const outline of [grey, yellow]) {
        outline.line.frame(w, h, pixelRatio, exag);
        if (outline.cutOwed()) cutAtRest();
      }
      grey.line.setAlpha(shown * alpha);
      yellow.line.setAlpha(alpha);
    },

    redrape() {
      grey.redrape();
      yellow.redrape();
    },
  };
}
