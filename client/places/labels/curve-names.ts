// Names along crests and valleys. Each letter is pinned to the ground once; a moving camera only changes
// where its pin is seen.

import { smoothstep } from '../../geo/smoothstep.ts';
import type { LabelEngine } from '../../map/ports/labels.ts';
import type { Label } from './label.ts';
import { type PlacingView, type Seen, screenX, screenY, see } from './label-view.ts';
import {
  layoutPinned,
  type PinnedLayout,
  type Point,
  pinFractions,
  pinOnPath,
} from './range-curve.ts';

/** Share of the axis that a name covers, in its middle. */
const PIN_SPAN = 0.8;
/** Room between letters when they are pinned, as a share of the font's size. */
const PIN_GAP = 0.16;
/** How many times its own width a name may be spread while it fades out. */
const CURVE_FADE = [6, 12] as const;

const NARROW_PX = 700;
const NARROW_SHARE = 0.86;

export interface CurveLayout extends PinnedLayout {
  readonly px: number;
  readonly alpha: number;
}

/** Null for a name that cannot be lettered in this view; `fovDeg` is the camera's, from top to bottom. */
export function curveFor(
  label: Label,
  view: PlacingView,
  fovDeg: number,
  measure: LabelEngine['measure'],
): CurveLayout | null {
  const { axis, axisLen = 0, axisY = 0, curvePx = 0 } = label;
  if (!axis || !measure) return null;
  const { w, h } = view;
  const px = curvePx * (w <= NARROW_PX ? NARROW_SHARE : 1);
  const adv = label.adv && label.advPx === px ? label.adv : pin(label, axis, px, measure);
  const options = { gap: 0.1 * px, maxTurn: 1.5, pad: 0.55 * px };
  const points = seenPins(label, axisY * view.exag, view, options.pad);
  const layout = points && layoutPinned(points, adv, options);
  if (!layout?.rects.some(([x0, y0, x1, y1]) => x1 > 0 && x0 < w && y1 > 0 && y0 < h)) return null;
  const metresHigh = 2 * Math.tan((fovDeg * Math.PI) / 360) * Math.max(view.viewD, 1);
  const spread = (PIN_SPAN * axisLen * h) / metresHigh / label.pinW;
  const alpha = (1 - smoothstep(spread, ...CURVE_FADE)) * smoothstep(layout.ratio, 1, 1.3);
  return { ...layout, px, alpha };
}

function pin(
  label: Label,
  axis: NonNullable<Label['axis']>,
  px: number,
  measure: NonNullable<LabelEngine['measure']>,
): ArrayLike<number> {
  const adv = measure(label.text ?? '', px);
  const { f, W } = pinFractions(adv, PIN_GAP * px);
  label.adv = adv;
  label.advPx = px;
  label.pins = pinOnPath(axis, f, PIN_SPAN);
  label.pinW = W;
  return adv;
}

const seen: Seen = { nx: 0, ny: 0, nz: 0 };

/** Null where a pin is out of sight, or the name lies wholly beside the window: most do in every view. */
function seenPins({ pins }: Label, y: number, view: PlacingView, pad: number): Point[] | null {
  const points: Point[] = [];
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (let i = 0; i < pins.length; i += 2) {
    if (!see(view, pins[i], y, pins[i + 1], seen) || seen.nz >= 1) return null;
    const sx = screenX(seen, view);
    const sy = screenY(seen, view);
    if (sx < left) left = sx;
    if (sx > right) right = sx;
    if (sy < top) top = sy;
    if (sy > bottom) bottom = sy;
    points.push([sx, sy]);
  }
  const isBeside = right < -pad || left > view.w + pad || bottom < -pad || top > view.h + pad;
  return isBeside ? null : points;
}
