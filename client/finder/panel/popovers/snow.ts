// How much it has snowed where one skis, and how far one walks before there is snow.
import { t } from '../../../core/language/i18n.ts';
import { cm } from '../../../core/language/units.ts';
import { wayText } from '../../core/texts.ts';
import { asked, hint, slider } from './fields.ts';
import type { Popover } from './popover.ts';

const MOST_CM = 80;
/**
 * The upper end of the scale stands for any distance and is kept as null.
 */
const CARRY_ANY = 3000;
/** So much snow ends a carry in the day's ranking. */
const SKIABLE_CM = 15;

/**
 * Zero gets words of its own, since it means skiing from the car and not a limit to a walk.
 */
const carryWords = (carryM: number) =>
  carryM === 0 ? t('0 m (ski from car)') : `≤ ${wayText(carryM)}`;

export const snow: Popover = {
  title: 'Snow today',
  fields: ['newSnow', 'carryMax'],
  mount(body, filters) {
    const { state } = filters;
    // With a single thumb only the lower value is chosen; the upper one stays at MOST_CM and is
    // dropped. The thumb at 80 thus still asks for at least 80 cm.
    const fresh = slider(
      filters,
      {
        min: 0,
        max: MOST_CM,
        step: 5,
        single: true,
        value: [state.newSnow, MOST_CM],
        label: t('New snow on the descent'),
        ticks: [0, 10, 20, 40, 60, 80],
        format: (depthCm) => `≥ ${cm(depthCm)}`,
      },
      ([newSnow]) => ({ newSnow }),
    );
    // The mirror image: the lower value stays at 0 and the upper is the limit. 2900 is kept as it
    // is, while 3000 becomes null, which on opening puts the thumb back at the end.
    const carry = slider(
      filters,
      {
        min: 0,
        max: CARRY_ANY,
        step: 100,
        single: 'max',
        value: [0, state.carryMax ?? CARRY_ANY],
        label: t('Carrying skis from the car'),
        format: carryWords,
        ticks: [0, 500, 1000, 2000, 3000],
      },
      ([, carryM]) => ({ carryMax: carryM === CARRY_ANY ? null : carryM }),
    );
    body.append(
      asked(t('New snow on the descent: at least'), fresh),
      asked(t('Carrying skis from the car: at most'), carry),
      hint(
        t('Carry is the distance from the start before snow reaches {depth}.', {
          depth: cm(SKIABLE_CM),
        }),
      ),
    );
    return undefined;
  },
};
