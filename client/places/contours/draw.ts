// Paints heights on the contour lines, with every frame of the map.
import { Vector3 } from 'three';
import type { Clock } from '../../core/runtime.ts';
import { FAR_MAP_D } from '../../geo/farmap.ts';
import type { ScreenBox } from '../../map/ports/glass.ts';
import type { TopoLabelsOptions } from '../../map/ports/name-layers.ts';
import { CONTOUR_LIFT_M, contourMpp } from '../../shading/contours.ts';
import { createScreenCanvas } from '../screen-canvas.ts';
import { type AnchorOptions, LABEL_SEP } from './anchors.ts';
import type { ContourAnchor, DrawnNumber, NumberState } from './number-state.ts';
import { placeNumbers } from './place-numbers.ts';
import { type Pose, type Stillness, stillness } from './pose.ts';

/** Height over distance of the camera from which lines can be read: 68 degrees from straight down. */
const TILT_COS = 0.38;
const FADE_S = 0.3;
/** After a pause a fade goes on from where it was. */
const LONGEST_STEP_S = 0.1;
/** Of the side of a cell on the screen. */
const SPACING = 0.75;
const TANGENT_PX = 20;
/** Metres by which the ground may have left an anchor's level, and by which sight looks over it. */
const OFF_LINE_M = 0.05;
const LIFT_M = 2;

/** `sx` and `sy` are its middle on the screen, `a` its opacity. */
type ShownNumber = Pick<DrawnNumber, 'v' | 'x' | 'z' | 'a' | 'won'> & Pick<Pose, 'sx' | 'sy'>;

export interface NumberPainter {
  draw(w: number, h: number, exag: number): void;
  /** The numbers of the last frame, for tests and the console. */
  readonly shown: readonly ShownNumber[];
}

export function createNumberPainter(
  options: TopoLabelsOptions &
    Pick<AnchorOptions, 'isPhone'> & { readonly clock: Pick<Clock, 'ticksMs'> },
  state: NumberState,
): NumberPainter {
  const { camera, labels, clock } = options;
  const canvas = createScreenCanvas(options.canvas, options.pixelRatio);
  const { pen } = canvas;
  const halfWidths = new Map<number, number>();
  const lastEye = new Vector3();
  const lastTarget = new Vector3();
  /** Window, ratio and exaggeration of the last frame; undefined while nothing shows. */
  let lastLook: string | undefined;
  let lastMs: number | undefined;
  let painted: readonly DrawnNumber[] = [];

  function isVisible(d: number): boolean {
    const isSteep = camera.position.y - options.getTarget().y >= TILT_COS * d;
    return options.isOn() && d < FAR_MAP_D && isSteep && state.store === options.getScene().ts;
  }

  function halfWidth(levelM: number): number {
    let half = halfWidths.get(levelM);
    if (half === undefined) {
      half = pen.measureText(String(levelM)).width / 2;
      halfWidths.set(levelM, half);
    }
    return half;
  }

  /** The ground may have moved since the places were chosen. */
  function isOnLine(anchor: ContourAnchor): boolean {
    const { merc, ts } = options.getScene();
    const revision = merc?.surfaceRevision ?? 0;
    if (anchor.testedRevision !== revision) {
      anchor.testedRevision = revision;
      const groundM = ts?.finestHeightAt(anchor.x, anchor.z) ?? Number.NaN;
      anchor.isOnLine = Math.abs(groundM - CONTOUR_LIFT_M - anchor.v) <= OFF_LINE_M;
    }
    return anchor.isOnLine;
  }

  /** Sight is the dear one of all tests, so an anchor keeps the answer until the camera has moved on. */
  function sightFor(d: number, exag: number): (anchor: ContourAnchor) => number {
    const stepM = Math.max(2, 0.003 * d);
    const places = camera.position.toArray().map((metres) => Math.round(metres / stepM));
    const key = [options.getScene().merc?.surfaceRevision, ...places, exag].join('/');
    return (anchor) => {
      if (anchor.sightKey !== key) {
        anchor.sightKey = key;
        anchor.sight = labels.sightTo(anchor.x, (anchor.v + LIFT_M) * exag, anchor.z, exag);
      }
      return anchor.sight;
    };
  }

  function stillnessOf(look: string, d: number): Stillness {
    const [eye, target] = [camera.position, options.getTarget()];
    const movedM = Math.hypot(eye.distanceTo(lastEye), target.distanceTo(lastTarget));
    const still = stillness(look === lastLook ? movedM : Infinity, d);
    lastEye.copy(eye);
    lastTarget.copy(target);
    lastLook = look;
    return still;
  }

  function fadeStep(): number {
    const now = clock.ticksMs();
    const sinceS = (now - (lastMs ?? now)) / 1000;
    lastMs = now;
    return Math.min(LONGEST_STEP_S, sinceS) / FADE_S;
  }

  function hide(): void {
    state.mem = [];
    lastLook = undefined;
    canvas.clear();
  }

  return {
    draw(w, h, exag) {
      painted = [];
      const d = camera.position.distanceTo(options.getTarget());
      if (!isVisible(d) || !state.anchors.length) {
        hide();
        return;
      }
      const ratio = canvas.open(w, h);
      setStyle(pen);
      const { numbers, isFading } = placeNumbers(
        state.anchors.filter(isOnLine),
        state.mem,
        state.cellM,
        {
          camera,
          w,
          h,
          ratio,
          exag,
          stepM: TANGENT_PX * contourMpp(d, h, camera.fov),
          fade: fadeStep(),
          still: stillnessOf([w, h, ratio, exag].join('/'), d),
          apartPx: SPACING * LABEL_SEP[options.isPhone() ? 0 : 1],
          insetTop: labels.insetTop,
          insetBottom: labels.insetBottom,
          taken: takenBoxes(labels),
          halfWidth,
          sightOf: sightFor(d, exag),
        },
      );
      state.mem = numbers;
      painted = numbers;
      for (const number of numbers) paint(pen, number);
      if (isFading) labels.poke?.();
    },

    get shown() {
      return painted.flatMap(({ v, x, z, a, won, pose }) =>
        pose ? { v, x, z, sx: pose.sx, sy: pose.sy, a, won } : [],
      );
    },
  };
}

function setStyle(pen: CanvasRenderingContext2D): void {
  pen.font = '500 11px system-ui, sans-serif';
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
  pen.fillStyle = '#292d2a';
  // Wide and strong enough to hide the line that runs under the first and last digit.
  pen.strokeStyle = 'rgba(248,246,234,.82)';
  pen.lineWidth = 2.2;
  pen.lineJoin = 'round';
  pen.miterLimit = 2;
}

function paint(pen: CanvasRenderingContext2D, { pose, a, v }: DrawnNumber): void {
  if (!pose) return;
  pen.save();
  pen.globalAlpha = a;
  pen.translate(pose.sx, pose.sy);
  pen.rotate(pose.angle);
  pen.strokeText(String(v), 0, 0);
  pen.fillText(String(v), 0, 0);
  pen.restore();
}

/** What controls and the frame's place names cover. */
function takenBoxes({
  avoid,
  placed,
}: Pick<TopoLabelsOptions['labels'], 'avoid' | 'placed'>): ScreenBox[] {
  const boxes = [...(avoid ?? [])];
  for (let i = 0; i + 3 < placed.length; i += 4) {
    boxes.push([placed[i], placed[i + 1], placed[i + 2], placed[i + 3]]);
  }
  return boxes;
}
