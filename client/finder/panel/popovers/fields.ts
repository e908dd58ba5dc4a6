// Pieces that several popovers share: a slider under its question, a row of choices, a switch.
import { h } from '../../../core/dom.ts';
import { number, t } from '../../../core/language/i18n.ts';
import { createRange, type RangeOpts } from '../../controls/range.ts';
import type { FinderFilterState, Pair } from '../filter-state.ts';
import type { Filters } from './popover.ts';

/**
 * Builds the controls that popovers put into their bodies. A slider passes each input to `change`
 * as a part of the filter state and settles once the control reports its change, while chips and
 * switches leave both to the callbacks they are given. The two ready-made sliders at the end
 * translate between the value in the state and the one on the scale.
 */
export const hint = (text: string): HTMLElement => h('p', 'hint', text);

export const metres = (value: number): string => `${number(value)} m`;

/**
 * The two callbacks are left out because `slider` sets them itself.
 */
type SliderOptions = Omit<RangeOpts, 'onInput' | 'onChange'>;

/** `take` tells what a moved slider chooses. */
export function slider(
  { change, settle }: Filters,
  options: SliderOptions,
  take: (pair: Pair) => Partial<FinderFilterState>,
): HTMLElement {
  const host = h('div', 'slider');
  createRange(host, {
    ...options,
    onInput: (pair) => change(take(pair)),
    onChange: settle,
  });
  return host;
}

/** With its question above it. */
export const asked = (question: string, control: HTMLElement): HTMLElement =>
  h('div', 'asked', h('h4', '', question), control);

/** Values with their English names. */
export type Choices<Value extends string> = readonly (readonly [value: Value, name: string])[];

/**
 * Chips keep no state of their own: a click calls `choose` and then paints all of them by `isOn`.
 * So `choose` must have changed what `isOn` reads before it returns, and one press may switch
 * other chips off.
 */
export function chips<Value extends string>(
  title: string,
  choices: Choices<Value>,
  isOn: (value: Value) => boolean,
  choose: (value: Value) => void,
): HTMLElement {
  const buttons = choices.map(([value, name]) => {
    const button = h('button', 'chip', t(name));
    button.addEventListener('click', () => {
      choose(value);
      paint();
    });
    return { value, button };
  });
  const paint = () => {
    for (const { value, button } of buttons) {
      button.classList.toggle('on', isOn(value));
      button.ariaPressed = String(isOn(value));
    }
  };
  paint();
  const row = h('div', 'chips', ...buttons.map(({ button }) => button));
  row.role = 'group';
  row.ariaLabel = title;
  return asked(title, row);
}

export function toggle(
  name: string,
  about: string,
  isOn: boolean,
  change: (isOn: boolean) => void,
): HTMLElement {
  const box = h('input', 'switch');
  box.type = 'checkbox';
  box.role = 'switch';
  box.checked = isOn;
  // The box keeps its own state from here on; `isOn` is only where it starts.
  box.addEventListener('change', () => change(box.checked));
  return h('label', 'lrow toggle', h('span', '', name, h('small', '', about)), box);
}

const STEEPEST: Pair = [25, 60];

/** The same wherever it stands: the far end asks for nothing. */
export function steepest(filters: Filters): HTMLElement {
  const [min, max] = STEEPEST;
  // No limit is stored as 0 and shown at the far end: 0 stands at 60, and moving to 60 stores 0
  // again, while 45 stays 45 both ways.
  const control = slider(
    filters,
    {
      min,
      max,
      step: 1,
      single: 'max',
      value: [min, filters.state.smax || max],
      label: t('Steepest ground'),
      editable: true,
      ticks: [30, 35, 40, 45, 50],
      format: (deg) => `${deg}°`,
    },
    ([, deg]) => ({ smax: deg === max ? 0 : deg }),
  );
  return asked(t('Steepest ground: nothing over'), control);
}

/** At least so many hundredths, in tenths of the whole. */
export const shareSlider = (
  filters: Filters,
  label: string,
  share: number,
  take: (share: number) => Partial<FinderFilterState>,
): HTMLElement =>
  slider(
    filters,
    {
      min: 10,
      max: 100,
      step: 10,
      single: true,
      value: [Math.round(share * 100), 100],
      label,
      anyText: '10 %',
      // The scale has whole percents and the state a fraction: 0.7 stands at 70 and goes back as
      // 70 / 100.
      format: (percent) => `${percent} %`,
    },
    ([percent]) => take(percent / 100),
  );
