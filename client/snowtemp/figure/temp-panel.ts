// The snow's temperature at the shown hour, beside the picture of the sun whose column it belongs to.
import { clamp } from '../../core/clamp.ts';
import { svg } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { MODEL_BY_ID } from '../../weather/models.ts';
import type { PisteSample } from '../line/samples.ts';
import { deg0 } from './degrees.ts';
import { type FigureLayout, SIDE_R } from './layout.ts';
import { axisTicks, type LineBand, type TempAxis } from './temperatures.ts';

export const COLOUR = MODEL_BY_ID.ifs.color;
const [LEFT, RIGHT] = [4, 96];
const LABELS_HIGH = 14;

export interface TempPanel {
  readonly panel: SVGSVGElement;
  readonly labels: SVGSVGElement;
  /** Two lines in place of temperatures. */
  say(lines: readonly [string, string]): void;
  show(axis: TempAxis, band: LineBand): void;
  /** Marks a sample's temperature; null takes the mark away. */
  point(s: number | null): void;
}

/** Unbroken stretches of samples with a value. */
function runsOf(samples: readonly PisteSample[], values: readonly number[]): number[][] {
  // Holds indices, not values: 1, NaN, 2, 3 gives [0] and [2, 3], and a break before the last
  // sample splits that into [2] and [3].
  const runs: number[][] = [];
  let run: number[] = [];
  for (const [i, { breakBefore }] of samples.entries()) {
    const isKnown = Number.isFinite(values[i]);
    if (breakBefore || !isKnown) run = [];
    if (!isKnown) continue;
    // Listed with its first sample, so no run is empty; the same array then keeps growing inside
    // `runs`.
    if (!run.length) runs.push(run);
    run.push(i);
  }
  return runs;
}

export function createTempPanel(
  samples: readonly PisteSample[],
  { height, y }: FigureLayout,
): TempPanel {
  const panel = svg('svg', {
    viewBox: `0 0 ${SIDE_R} ${height}`,
    class: 'pt-tmp',
    role: 'img',
    'aria-label': t('snow-surface temperature down the run'),
  });
  const labels = svg('svg', {
    viewBox: `0 0 ${SIDE_R} ${LABELS_HIGH}`,
    class: 'pt-tax',
    'aria-hidden': 'true',
  });
  const dot = svg('circle', { r: 3.4, class: 'pt-dot' });
  // By sample, the median's place in the panel, or null without one. `show` fills it, `say`
  // empties it and `point` reads it, so `point` has to be called again after either.
  let places: (readonly [x: number, y: number] | null)[] = [];

  return {
    panel,
    labels,

    say(lines) {
      // Without places, the next `point` hides the dot.
      places = [];
      labels.replaceChildren();
      const texts = lines.map((line, i) =>
        svg('text', { x: SIDE_R / 2, y: height / 2 + 15 * i, 'text-anchor': 'middle' }, line),
      );
      panel.replaceChildren(...texts);
    },

    show(axis, { p10, p50, p90 }) {
      const { lo, hi } = axis;
      // Values beyond the axis stick to its edge. With an axis from −20 to 0, −10 lies at 4 + 92 /
      // 2 = 50.
      const x = (value: number) =>
        LEFT + ((RIGHT - LEFT) * (clamp(value, lo, hi) - lo)) / (hi - lo);
      const at = (values: readonly number[], i: number) =>
        `${x(values[i]!).toFixed(1)} ${y(samples[i]!.x).toFixed(1)}`;
      places = p50.map((value, i) =>
        Number.isFinite(value) ? [x(value), y(samples[i]!.x)] : null,
      );

      const ticks = axisTicks(axis);
      const lines = ticks.map(({ value }) =>
        svg('path', { d: `M${x(value)} 0V${height}`, class: 'pt-line' }),
      );
      // The melting point gets its own line only if the axis starts below zero and reaches it.
      if (lo < 0 && hi >= 0) {
        lines.push(svg('path', { d: `M${x(0)} 0V${height}`, class: 'pt-melting' }));
      }
      const runs = runsOf(samples, p50);
      // A band needs two samples and both limits at each of them. One missing limit drops the band
      // of that run, while its median is still drawn.
      const bands = runs
        .filter((run) => run.length > 1 && run.every((i) => Number.isFinite(p10[i]! + p90[i]!)))
        .map((run) => {
          // The outline goes down the line along p90 and back up along p10; without the reversal
          // its sides would cross.
          const warm = run.map((i) => at(p90, i));
          const cold = run.map((i) => at(p10, i)).reverse();
          return svg('path', {
            d: `M${[...warm, ...cold].join('L')}Z`,
            fill: COLOUR,
            'fill-opacity': 0.2,
          });
        });
      const middles = runs.map((run) => {
        const [first] = run;
        // A path with a single point draws no line, so a lone sample becomes a small circle.
        if (run.length === 1) {
          const [cx, cy] = places[first!]!;
          return svg('circle', { cx, cy, r: 2.4, fill: COLOUR });
        }
        return svg('path', { d: `M${run.map((i) => at(p50, i)).join('L')}`, class: 'pt-median' });
      });
      // The dot goes last to lie on top, and this also puts it back after `say` has removed it.
      panel.replaceChildren(...lines, ...bands, ...middles, dot);

      const texts = ticks
        .filter(({ isLabelled }) => isLabelled)
        .map(({ value }) => {
          // The labels at the two ends grow inwards, so they don't run over the panel's edge.
          const anchor = value === lo ? 'start' : value === hi ? 'end' : 'middle';
          return svg('text', { x: x(value), y: 11, 'text-anchor': anchor }, deg0(value));
        });
      labels.replaceChildren(...texts);
    },

    point(s) {
      // Null for no choice or no median, undefined after `say`: either way the dot is hidden and
      // keeps its old position.
      const place = s === null ? null : places[s];
      dot.toggleAttribute('hidden', !place);
      if (!place) return;
      dot.setAttribute('cx', String(place[0]));
      dot.setAttribute('cy', String(place[1]));
    },
  };
}
