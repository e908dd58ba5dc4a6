// The line that a range's or valley's name is lettered along.
import type { Frame } from '../../geo/frame.ts';
import type { LabelItem } from '../../map/ports/labels.ts';
import { OV_AXES, VALLEY_AXES } from '../labels/range-axes.ts';
import {
  catmullRom,
  type Point,
  type Polyline,
  polylineLength,
  spacedCaps,
} from '../labels/range-curve.ts';
import { RANGES } from './range-crests.ts';

/** Of two lines under one name the later counts. */
const AXES = new Map<string, Polyline>([
  ...Object.entries(VALLEY_AXES),
  ...Object.entries(OV_AXES),
  ...RANGES.map(({ name, axis }) => [name, axis] as const),
]);
const POINTS_A_SEGMENT = 10;
/** Metres above the sea at which names float: over crests, and over a valley's floor. */
const CREST_M = 2500;
const FLOOR_M = 1000;

export const axisOf = (name: string): Polyline | undefined => AXES.get(name);

/** Where a name along this line counts as standing. */
export const middleOf = (axis: Polyline): Point => axis[Math.floor(axis.length / 2)];

/** `px` is the font's size. A name without a line of its own stays straight. */
export function setAxis(label: LabelItem, name: string, px: number, frame: Frame): void {
  const points = axisOf(name);
  if (!points) return;
  const axis = catmullRom(points, POINTS_A_SEGMENT).map((point) => frame.toWorld(...point));
  Object.assign(label, {
    axis,
    axisLen: polylineLength(axis),
    axisY: label.kind === 'valley' ? FLOOR_M : CREST_M,
    adv: null,
    text: spacedCaps(name),
    curvePx: px,
  } satisfies Partial<LabelItem>);
}
