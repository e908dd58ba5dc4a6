// Between which heights the skiing should lie.
import { h } from '../../../core/dom.ts';
import { t } from '../../../core/language/i18n.ts';
import { cm } from '../../../core/language/units.ts';
import { createBand } from '../../controls/band.ts';
import { binElevations } from '../../controls/band-rules.ts';
import { movePair, typedValue } from '../../controls/range-rules.ts';
import type { FinderTour } from '../../core/finder-tour.ts';
import type { Pair } from '../filter-state.ts';
import { asked, hint, metres, shareSlider } from './fields.ts';
import type { Popover } from './popover.ts';

const ROUND_M = 250;
const TICK_M = 500;
/**
 * Typed heights are read with this step too, so both ways of choosing agree.
 */
const STEP_M = 50;
const BINS = 20;
/** Where no table knows its tours' heights. */
const USUAL = { min: 1000, max: 3500 };

export interface Axis {
  readonly min: number;
  readonly max: number;
}

/** As high and low as any tour's skiing. */
export function axisOf(tours: readonly Pick<FinderTour, 'fun_lo' | 'fun_hi'>[]): Axis {
  // Starts inside out: the first finite height replaces each end, and without any the test below
  // fails.
  let [low, high] = [Infinity, -Infinity];
  for (const { fun_lo, fun_hi } of tours) {
    if (Number.isFinite(fun_lo)) low = Math.min(low, fun_lo as number);
    if (Number.isFinite(fun_hi)) high = Math.max(high, fun_hi as number);
  }
  // Equal ends fall back as well, since an axis without width has nothing to choose from.
  if (!(low < high)) return USUAL;
  // Rounds outwards, so that no tour lies beyond the axis: 1130 to 2870 becomes 1000 to 3000.
  // Nothing goes below sea level.
  return {
    min: Math.max(0, ROUND_M * Math.floor(low / ROUND_M)),
    max: ROUND_M * Math.ceil(high / ROUND_M),
  };
}

/**
 * Starts at the first multiple of TICK_M on the axis and leaves out its upper end: 1250 to 3250
 * gives 1500, 2000, 2500 and 3000.
 */
export function ticksOn({ min, max }: Axis): number[] {
  const first = TICK_M * Math.ceil(min / TICK_M);
  return Array.from(
    { length: Math.max(0, Math.ceil((max - first) / TICK_M)) },
    (_, i) => first + i * TICK_M,
  );
}

export const heights: Popover = {
  title: 'Where the skiing is',
  fields: ['band', 'bandMin'],
  mount(body, context) {
    const { state, change, settle, found, tours, regionalSnow, isOpen } = context;
    // Fixed for as long as the popover is mounted; only the histogram follows the list later.
    const axis = axisOf(tours() ?? []);
    const whole: Pair = [axis.min, axis.max];
    const scale = { ...axis, step: STEP_M };
    // Counts the tours found at the moment of the call. One without both heights is left out, one
    // without fun_m weighs 1.
    const histogram = () =>
      binElevations(
        found().scoped.flatMap(({ fun_lo, fun_hi, fun_m }) =>
          fun_lo == null || fun_hi == null ? [] : [[fun_lo, fun_hi, fun_m ?? 1] as const],
        ),
        axis,
        BINS,
      );
    // A band over the whole axis is kept as null, which asks nothing, so tours of unknown height
    // are not tested against it.
    const take = ([lo, hi]: Pair) =>
      change({ band: lo <= axis.min && hi >= axis.max ? null : [lo, hi] });

    const readout = h('div', 'readout');
    const host = h('div');
    const band = createBand(host, {
      ...axis,
      step: STEP_M,
      value: state.band ?? whole,
      label: t('Skiing'),
      format: metres,
      hist: histogram(),
      histLabel: t('Metres of skiing in the tours listed'),
      ticks: ticksOn(axis),
      onInput(pair) {
        // Must come before paint, which reads state.band to choose between the two heights and
        // "Any height".
        take(pair);
        paint();
      },
      onChange: settle,
    });

    let isTyping = false;
    function paint(): void {
      // Painting now would replace the field in which the reader is typing.
      if (isTyping) return;
      const pair = band.get();
      const buttons = (state.band ? ([0, 1] as const) : ([0] as const)).map((end) => {
        const button = h('button', '', state.band ? metres(pair[end]) : t('Any height'));
        button.addEventListener('click', () => type(end));
        return button;
      });
      readout.replaceChildren(...buttons.flatMap((button, i) => (i ? ['–', button] : [button])));
    }

    // Swaps the button of one end for a text field and shows the other end as plain text until
    // finish puts the buttons back.
    function type(end: 0 | 1): void {
      const pair = band.get();
      const field = h('input');
      field.inputMode = 'numeric';
      field.value = String(pair[end]);
      field.ariaLabel = `${t('Skiing at')} ${t(end ? 'maximum' : 'minimum')}`;
      const other = h('span', '', metres(pair[end ? 0 : 1]));
      readout.replaceChildren(...(end ? [other, '–', field] : [field, '–', other]));
      isTyping = true;
      field.focus();
      field.select();
      const finish = (isTaken: boolean, isByKey: boolean) => {
        // Enter and Escape end in paint, which removes the focused field; should that fire blur,
        // the second call stops here.
        if (!isTyping) return;
        isTyping = false;
        // Escape gives null, which leaves the band as it was.
        const typed = isTaken ? typedValue(field.value, STEP_M) : null;
        if (typed !== null) {
          band.set(movePair(pair, end, typed, scale), true);
          take(band.get());
          settle();
        }
        paint();
        // Paint has made new buttons, so keyboard users get their place back. After a blur the
        // focus stays where the reader has put it. Without a band there is only button 0.
        if (isByKey) readout.querySelectorAll('button')[state.band ? end : 0]?.focus();
      };
      field.addEventListener('blur', () => finish(true, false));
      field.addEventListener('keydown', (event) => {
        if (event.key !== 'Enter' && event.key !== 'Escape') return;
        event.preventDefault();
        // Keeps the key that ends the typing from listeners further out.
        event.stopPropagation();
        finish(event.key === 'Enter', true);
      });
    }

    paint();
    body.append(
      readout,
      host,
      asked(
        t('Skiing inside the band: at least'),
        shareSlider(context, t('Share inside the band'), state.bandMin, (bandMin) => ({ bandMin })),
      ),
    );
    // The snow may arrive after the popover has closed, hence the test of isOpen before anything
    // is drawn.
    void regionalSnow.byHeight(axis).then((snow) => {
      if (!snow || !isOpen()) return;
      const { region, curve, maxDepth } = snow;
      band.setCurve(curve, t('regional snow depth (max {depth})', { depth: cm(maxDepth) }));
      body.append(hint(t('Snow depth by height in {region} (regional average).', { region })));
    });
    return { refreshed: () => band.setHist(histogram()) };
  },
};
