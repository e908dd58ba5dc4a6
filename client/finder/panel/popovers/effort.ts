// How long a tour takes, and what of it is a walk.
import { h } from '../../../core/dom.ts';
import { number, t } from '../../../core/language/i18n.ts';
import { DEF } from '../filter-state.ts';
import { hint, slider, toggle } from './fields.ts';
import type { Popover } from './popover.ts';

/**
 * Fills the popover with a slider for the hours of a tour and two switches that leave out long
 * flat approaches and bootpacks. All three write to the same filter state, each to its own field.
 * The slider settles when its own change is reported, the switches with every press.
 */
export const effort: Popover = {
  title: 'Effort',
  fields: ['effort', 'noFlat', 'noBoot'],
  mount(body, filters) {
    const { state, change, settle } = filters;
    const [min, max] = DEF.effort;
    const options = {
      min,
      max,
      step: 0.5,
      value: state.effort,
      label: t('Effort'),
      editable: true,
      format: (hours: number) => `${number(hours)} h`,
      ticks: [0, 3, 6, 9, 12],
      inputMode: 'decimal' as const,
    };
    const flat = toggle(
      t('No long flat approach'),
      t('over 3 km of road and flat'),
      state.noFlat,
      (noFlat) => {
        // A switch has no movement in between, so the change is stored and settled in one go.
        change({ noFlat });
        settle();
      },
    );
    const boot = toggle(
      t('No bootpack'),
      t('no stretch on foot with skis on the pack'),
      state.noBoot,
      (noBoot) => {
        change({ noBoot });
        settle();
      },
    );
    const about = t(
      'Hours at a mountaineer’s pace: climbing, the walk out, and the changes between skis and boots.',
    );
    body.append(
      slider(filters, options, (range) => ({ effort: range })),
      h('div', 'toggles', flat, boot),
      hint(about),
    );
    return undefined;
  },
};
