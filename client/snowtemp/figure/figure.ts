// Sun, weather and snow temperature of one line on one day: down runs the line, across the hours.
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { fmtDist } from '../../core/language/measures.ts';
import { clockText } from '../../weather/clock/clock-text.ts';
import { type CoveredDay, within } from '../../weather/clock/covered-days.ts';
import type { PisteTempResult } from '../compute/job.ts';
import type { PistePlan } from '../line/plan.ts';
import { SCENARIOS } from '../model/config.ts';
import type { SunOfDay } from '../sun/sun-grid.ts';
import { spansText, sunSpans } from '../sun/sun-words.ts';
import type { LineView } from '../view/line-view.ts';
import { deg1 } from './degrees.ts';
import { DAY_MIN, figureLayout } from './layout.ts';
import { sideProfile } from './side-profile.ts';
import type { SunCanvas } from './sun-canvas.ts';
import { createSunPicture } from './sun-picture.ts';
import { createTempPanel } from './temp-panel.ts';
import {
  compoundBand,
  type LineBand,
  type TempAxis,
  tempAxis,
  valueAtHour,
} from './temperatures.ts';
import { weatherBlocks, weatherRow } from './weather-row.ts';
import { keys } from './words.ts';

const DEG = 180 / Math.PI;
const STEP_MIN = 5;
const HOUR_MIN = 60;

/**
 * By scenario id; undefined until that case is computed. The figure takes its axis and its first
 * message from the case `weather`.
 */
export type CaseResults = Readonly<Record<string, PisteTempResult | undefined>>;

export interface FigureParts {
  readonly view: LineView;
  readonly plan: PistePlan;
  readonly sun: SunOfDay;
  readonly day: CoveredDay;
  /** Pixels of the block. */
  readonly width: number;
  results(): CaseResults;
  /** The sun's colours, and the clock's slider and its arrows: all outlive figures. */
  readonly canvas: SunCanvas;
  readonly track: HTMLElement;
  readonly head: HTMLElement;
  /**
   * The figure only reports the hour here; it shows the new one when `update` is called with it.
   */
  setMinutes(minutes: number): void;
  cursor(point: readonly [lon: number, lat: number] | null): void;
}

export interface Figure {
  readonly el: HTMLElement;
  /** Another hour, or another finished case. */
  update(minutes: number): void;
  choose(sample: number | null): void;
  readonly chosen: number | null;
}

const isMouse = ({ pointerType }: PointerEvent) => pointerType === 'mouse';

export function createFigure(parts: FigureParts): Figure {
  const { view, plan, sun, day, results } = parts;
  const { samples } = plan;
  const layout = figureLayout(parts.width, plan);
  const { answer } = view.weather;
  const hours = answer?.parsed.hours ?? 0;
  const picture = createSunPicture(parts.canvas.el, plan, layout);
  const temps = createTempPanel(samples, layout);
  const rule = h('div', 'pt-hl');
  const row = h('div', 'pt-row', picture.el, rule);
  row.prepend(sideProfile(plan, layout));
  row.append(temps.panel);
  row.style.height = `${layout.height}px`;
  const readout = h('p', 'pt-read');
  readout.setAttribute('aria-live', 'polite');
  const legend = h('div');

  const posOf = (minute: number) => view.posOf(day.date, minute);
  // One weather row stands for the whole line, taken from the cluster of its middle sample: index
  // 4 of 9.
  const blocks = answer
    ? weatherBlocks(answer.expected, samples[samples.length >> 1]!.cluster, posOf)
    : [];
  const el = h(
    'div',
    '',
    h(
      'div',
      'pt-fig',
      ...(blocks.length ? weatherRow(blocks, layout.width) : []),
      row,
      h('span'),
      parts.track,
      temps.labels,
      parts.head,
    ),
    readout,
    legend,
  );

  // Set once, from the first finished `weather` case, and then kept, so the temperature scale
  // stays the same while the hour changes.
  let axis: TempAxis | null = null;
  // Temperatures of the line at the shown hour, written by `update` and read by `read`; null while
  // there is nothing to show.
  let band: LineBand | null = null;
  let chosen: number | null = null;
  let minutes = 0;
  // No count of finished cases equals −1, so the first `update` writes the legend even when none
  // is finished.
  let toldCases = -1;

  // Collects the median of each sample in steps of 60 minutes over the covered day, so that one
  // axis suits all of its hours. Minutes without a position in the forecast are left out. Null
  // until the `weather` case is there.
  function dayAxis({ weather }: CaseResults): TempAxis | null {
    if (!weather) return null;
    const values: number[] = [];
    for (let minute = day.lo; minute <= day.hi; minute += HOUR_MIN) {
      const pos = posOf(minute);
      if (Number.isNaN(pos)) continue;
      for (const s of samples.keys()) values.push(valueAtHour(weather.p50, hours, s, pos));
    }
    return tempAxis(values);
  }

  // The order of the tests matters: a finished result means that only this hour lacks a value, an
  // answer without a result means that the model still runs, and only then does the loading state
  // decide.
  function missing({ weather }: CaseResults): readonly [string, string] {
    if (weather) return [t('No forecast'), t('at this hour')];
    if (view.weather.answer) return [t('Running the'), t('snow model…')];
    if (view.weather.state === 'idle' || view.weather.state === 'loading') {
      return [t('Waiting for'), t('the weather…')];
    }
    return [t('Needs the'), t('weather forecast')];
  }

  // Brings the rule, the dot, the cursor and the text in line with `chosen` and `band`. It runs
  // after a new choice, after each `update` and once the sun picture is painted.
  function read(): void {
    const sample = chosen === null ? null : samples[chosen]!;
    rule.hidden = !sample;
    temps.point(chosen);
    parts.cursor(sample && [sample.lon, sample.lat]);
    if (!sample || chosen === null) {
      readout.textContent = t(
        'Hover or tap the figure for a point; drag across the sun picture for the hour.',
      );
      return;
    }
    rule.style.top = `${layout.y(sample.x)}px`;
    const facts = [
      t('{distance} from the start', { distance: fmtDist(sample.s) }),
      `${number(Math.round(sample.ele))} m`,
      `${Math.round(DEG * sample.slope)}°`,
    ];
    readout.replaceChildren(facts.join(' · '));
    // The sun's spans are left out until the whole day is computed; the canvas then calls `read`
    // again, which adds them.
    if (sun.isWhole) {
      const light = spansText(sunSpans(sun.grid, chosen, chosen, 0));
      readout.append(' · ', h('b', '', light));
    }
    // Without a band, or without a median at this sample, the text ends before the temperature.
    const middle = band?.p50[chosen] ?? Number.NaN;
    if (!band || Number.isNaN(middle)) return;
    const [cold, warm] = [band.p10[chosen]!, band.p90[chosen]!];
    readout.append(` · ${t('at {time}', { time: clockText(minutes) })} `, h('b', '', deg1(middle)));
    // The sum is finite only if both limits are, so one test covers the two. Otherwise the median
    // stands without a range.
    if (Number.isFinite(cold + warm)) {
      readout.append(` (${t('likely {low} to {high}', { low: deg1(cold), high: deg1(warm) })})`);
    }
  }

  function choose(sample: number | null): void {
    // Pointer moves within one sample stop here, so the live text isn't rewritten and announced
    // again for each of them.
    if (sample === chosen) return;
    chosen = sample;
    read();
  }

  // Each row stands for a place down the line, and across for the hour.
  let isDragging = false;
  let isTouched = false;

  function sampleAt({ clientY }: PointerEvent): number {
    const box = row.getBoundingClientRect();
    // From screen pixels to layout pixels, which differ if the page is scaled: 50 down a row shown
    // 150 high is 100 in a layout of 300.
    const at = ((clientY - box.top) / box.height) * layout.height;
    const away = samples.map(({ x }) => Math.abs(layout.y(x) - at));
    // The nearest sample; of two equally near ones, the first.
    return away.indexOf(Math.min(...away));
  }

  function setHour({ clientX }: PointerEvent): void {
    const box = picture.el.getBoundingClientRect();
    // The day has 1440 / 5 = 288 steps: a pointer at half the width gives 144, which is minute
    // 720. A captured pointer may lie outside the picture, so the count can be below 0 or above
    // 288 before `within` gets it.
    const steps = Math.round(((clientX - box.left) / box.width) * (DAY_MIN / STEP_MIN));
    parts.setMinutes(within(STEP_MIN * steps, day));
  }

  row.addEventListener('pointerdown', (event) => {
    event.stopPropagation();
    // Stays true after the first touch or pen press, so later moves choose samples whatever the
    // pointer. Before that, only a mouse chooses by hovering.
    isTouched ||= !isMouse(event);
    choose(sampleAt(event));
    // A press on the side profile or the temperatures chooses a place but leaves the hour alone.
    if (!picture.el.contains(event.target as Node)) return;
    isDragging = true;
    // With the capture, moves keep arriving when the pointer slips off the picture; they bubble up
    // to the row, which listens for them.
    picture.el.setPointerCapture(event.pointerId);
    setHour(event);
  });
  row.addEventListener('pointermove', (event) => {
    if (isDragging) setHour(event);
    if (isDragging || isTouched || isMouse(event)) choose(sampleAt(event));
  });
  for (const type of ['pointerup', 'pointercancel'] as const) {
    row.addEventListener(type, (event) => {
      if (type === 'pointerup') event.stopPropagation();
      isDragging = false;
    });
  }
  // Only a mouse that leaves the whole figure clears the choice. A lifted finger also fires this
  // event, and its sample should stay readable.
  el.addEventListener('pointerleave', (event) => {
    if (isMouse(event) && !isDragging) choose(null);
  });

  // If the same picture already stands, `read` isn't called back from here, and the first text
  // comes from `update`.
  parts.canvas.paint(sun, plan, layout, read);
  return {
    el,
    choose,
    get chosen() {
      return chosen;
    },

    update(shown) {
      minutes = shown;
      picture.showHour(minutes);
      const cases = results();
      // Tried again at each update until the `weather` case is finished, then never recomputed.
      axis ??= dayAxis(cases);
      const pos = posOf(minutes);
      // An hour outside the forecast has no band even when the axis is known, and the panel then
      // shows words instead.
      band = axis && !Number.isNaN(pos) ? compoundBand(cases, samples.length, hours, pos) : null;
      if (axis && band) temps.show(axis, band);
      else temps.say(missing(cases));
      const done = SCENARIOS.filter(({ id }) => cases[id]).length;
      // Dragging through the hours leaves the count unchanged, so the legend is rebuilt only when
      // another case is finished.
      if (done !== toldCases) {
        toldCases = done;
        legend.replaceChildren(...keys(cases.weather?.n ?? 0, done === SCENARIOS.length));
      }
      // Comes last, as it needs the new `band` and the places that `show` or `say` has just set in
      // the panel.
      read();
    },
  };
}
