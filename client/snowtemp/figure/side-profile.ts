// The line's height as a narrow profile, coloured by steepness, with its distances.
import { svg } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { steepColor } from '../../route/profile/colours.ts';
import type { PistePlan } from '../line/plan.ts';
import { distanceTicks } from './distances.ts';
import { type FigureLayout, SIDE_L } from './layout.ts';

const DEG = 180 / Math.PI;
const WIDEST = 27;
/** Metres; the last point of a track may lie a hair before its length. */
const SLACK = 1e-6;

export function sideProfile(
  { samples, track }: PistePlan,
  { height, y }: FigureLayout,
): SVGSVGElement {
  const heights = samples.map(({ ele }) => ele);
  const low = Math.min(...heights);
  // At least one metre above the lowest, so that a level line doesn't divide by zero in `px`.
  const high = Math.max(...heights, low + 1);
  // From 2 to 29 pixels: between 2000 and 2400 m, a height of 2200 m gives 2 + 27 / 2 = 15.5.
  const px = (ele: number) => (2 + (WIDEST * (ele - low)) / (high - low)).toFixed(1);
  const stretches = samples.flatMap((here, i) => {
    const before = samples[i - 1];
    // The first sample has nothing before it, and a break must stay open instead of being bridged.
    if (!before || here.breakBefore) return [];
    const [top, bottom] = [y(before.x).toFixed(1), y(here.x).toFixed(1)];
    // A filled shape from the left edge to the two heights, in the colour of the steeper of its
    // ends.
    return svg('path', {
      d: `M0 ${top}L${px(before.ele)} ${top}L${px(here.ele)} ${bottom}L0 ${bottom}Z`,
      fill: steepColor(DEG * Math.max(before.slope, here.slope)),
    });
  });
  const marks = distanceTicks(track.total, height).flatMap(({ m, label }) => {
    // Marks count distance `s`, but `y` takes the axis's `x`, so the first track point at or past
    // the mark translates; failing that, the axis's end.
    const at = y(track.pts.find(({ s }) => s >= m - SLACK)?.x ?? track.xTotal);
    const text = { x: SIDE_L - 1, y: at - 2, class: 'halo', 'text-anchor': 'end' };
    return [svg('path', { d: `M0 ${at}H${SIDE_L}`, class: 'pt-mark' }), svg('text', text, label)];
  });
  return svg(
    'svg',
    {
      viewBox: `0 0 ${SIDE_L} ${height}`,
      role: 'img',
      'aria-label': t('steepness down the run'),
    },
    ...stretches,
    ...marks,
  );
}
