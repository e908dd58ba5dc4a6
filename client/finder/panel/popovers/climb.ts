// How far one climbs.
import { t } from '../../../core/language/i18n.ts';
import { DEF } from '../filter-state.ts';
import { hint, metres, slider } from './fields.ts';
import type { Popover } from './popover.ts';

/**
 * Fills the popover with a slider for the metres climbed, between the bounds of DEF.vert in steps
 * of 50; its pair goes into the state as `vert`.
 */
export const climb: Popover = {
  title: 'Vert',
  fields: ['vert'],
  mount(body, filters) {
    const [min, max] = DEF.vert;
    const options = {
      min,
      max,
      step: 50,
      value: filters.state.vert,
      label: t('Vert'),
      editable: true,
      format: metres,
      ticks: [0, 600, 1200, 1800, 2400],
    };
    body.append(
      slider(filters, options, (vert) => ({ vert })),
      hint(t('Metres climbed on the way up.')),
    );
    // Nothing here depends on the list.
    return undefined;
  },
};
