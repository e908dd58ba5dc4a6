// Draws the depths of a snow report along one axis, from bare ground to four metres.
import { svg } from '../../core/dom.ts';
import { DEEPEST_CM, type Mark, type SnowMarks } from './snow-marks.ts';

export const MARK_COLOURS: Readonly<Record<Mark, string>> = {
  you: '#f472b6',
  lo: '#60a5fa',
  hi: '#60a5fa',
  pow: '#22d3ee',
};

/** Units of the drawing: one is a centimetre of snow along the axis. */
const LEFT = 20;
/**
 * Comes to 440, and the view box adds 20 more on the right, which leaves room for the wider "400
 * cm" label.
 */
const WIDTH = DEEPEST_CM + 2 * LEFT;
const AXIS_Y = 66;
/**
 * Ends at 62, just above the axis at 66. The pow bar, from 44 to 52, lies midway within it.
 */
const BAND = { y: 34, height: 28 };

const at = (cm: number) => LEFT + cm;

/**
 * Builds a new drawing from the marks at each call and keeps nothing between calls. Later shapes
 * cover earlier ones, so the pow bar lies over the pale range and the uprights stand on top of
 * both.
 */
export function boxSVG({ you, lo, hi, pow }: SnowMarks): SVGSVGElement {
  // Shifted left by half its width, so that its middle marks the depth.
  const upright = (cm: number) =>
    svg('rect', { x: at(cm) - 2, ...BAND, width: 4, rx: 2, fill: MARK_COLOURS.lo });
  const ticks = [0, 100, 200, 300, 400].flatMap((cm) => [
    svg('line', { x1: at(cm), x2: at(cm), y1: AXIS_Y, y2: AXIS_Y + 5, stroke: 'currentColor' }),
    svg(
      'text',
      { x: at(cm), y: AXIS_Y + 20, 'text-anchor': 'middle' },
      cm === DEEPEST_CM ? `${cm} cm` : String(cm),
    ),
  ]);
  const middle = { x: WIDTH / 2, y: 24, 'text-anchor': 'middle' };
  // The range needs both ends, while each upright needs only its own. Widths are at least 2, so a
  // range of 120 to 120 or a pow of 0 still shows. The pointer's tip touches the top of the band
  // at 34. The prompt takes the pointer's place only when both here and pow are blank.
  return svg(
    'svg',
    {
      viewBox: `0 0 ${WIDTH + LEFT} ${AXIS_Y + 26}`,
      class: 'rp-plot',
      role: 'img',
      'aria-label': 'Depth where you stand and across the square',
    },
    svg('line', { x1: at(0), x2: at(DEEPEST_CM), y1: AXIS_Y, y2: AXIS_Y, stroke: 'currentColor' }),
    ...ticks,
    lo !== null && hi !== null
      ? svg('rect', {
          x: at(lo),
          ...BAND,
          width: Math.max(2, hi - lo),
          fill: MARK_COLOURS.lo,
          opacity: 0.35,
        })
      : null,
    pow === null
      ? null
      : svg('rect', {
          x: at(0),
          y: 44,
          width: Math.max(2, pow),
          height: 8,
          fill: MARK_COLOURS.pow,
        }),
    lo === null ? null : upright(lo),
    hi === null ? null : upright(hi),
    ...(you === null
      ? []
      : [
          svg('path', { d: `M${at(you)} 34l-8 -12h16z`, fill: MARK_COLOURS.you }),
          svg('text', { x: at(you), y: 16, 'text-anchor': 'middle' }, 'here'),
        ]),
    you === null && pow === null ? svg('text', middle, 'Move the slider to where you stand') : null,
  );
}
