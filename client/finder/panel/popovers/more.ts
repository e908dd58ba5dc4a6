// Filters that few need: the steepest slope, the tour's shape, lifts, what is written of it, how well it is known.
import { t } from '../../../core/language/i18n.ts';
import { SHAPES } from '../../core/filters.ts';
import type { ContentNeed } from '../../core/finder-filter.ts';
import type { FinderFilterState } from '../filter-state.ts';
import { type Choices, chips, steepest } from './fields.ts';
import type { Popover } from './popover.ts';

/**
 * These are values of a single field, so a pick replaces the last one. Those of CONTENT gather in
 * a list.
 */
const ACCESS: Choices<FinderFilterState['access']> = [
  ['', 'Either'],
  ['lift', 'Only from a lift'],
  ['nolift', 'Not from a lift'],
];
const CONTENT: Choices<ContentNeed> = [
  ['text', 'Has a description'],
  ['photos', 'Has photos'],
  ['reports', 'Has trip reports'],
  ['recent', 'Reported in the last 14 days'],
];
const KNOWN: Choices<FinderFilterState['classic']> = [
  ['', 'Any'],
  ['classic', 'Classic'],
  ['quiet', 'Quiet'],
];

/**
 * Returns a new list and leaves the given one alone, as the state is readonly here: 'photos' added
 * to ['text'] gives both, and a second press gives ['text'] again.
 */
const toggled = <Value>(list: readonly Value[], value: Value): Value[] =>
  list.includes(value) ? list.filter((each) => each !== value) : [...list, value];

export const more: Popover = {
  title: 'More',
  fields: ['smax', 'shape', 'access', 'content', 'classic'],
  mount(body, filters) {
    const { state } = filters;
    // A chip has no movement to wait for, so each press changes the filter and settles it at once.
    const take = (changes: Partial<FinderFilterState>) => {
      filters.change(changes);
      filters.settle();
    };
    // The callbacks read state when they are called, not at mounting, so each press toggles the
    // list as it then stands.
    body.append(
      steepest(filters),
      chips(
        t('Shape'),
        Object.entries(SHAPES) as unknown as Choices<keyof typeof SHAPES>,
        (shape) => state.shape.includes(shape),
        (shape) => take({ shape: toggled(state.shape, shape) }),
      ),
      chips(
        t('From a lift'),
        ACCESS,
        (access) => state.access === access,
        (access) => take({ access }),
      ),
      chips(
        t('Content'),
        CONTENT,
        (need) => state.content.includes(need),
        (need) => take({ content: toggled(state.content, need) }),
      ),
      chips(
        t('How well known'),
        KNOWN,
        (classic) => state.classic === classic,
        (classic) => take({ classic }),
      ),
    );
    return undefined;
  },
};
