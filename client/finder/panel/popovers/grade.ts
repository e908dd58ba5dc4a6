// How difficult a tour is, and how steep.
import { t } from '../../../core/language/i18n.ts';
import { GRADES } from '../../core/texts.ts';
import { DEF } from '../filter-state.ts';
import { hint, slider, steepest } from './fields.ts';
import type { Popover } from './popover.ts';

export const grade: Popover = {
  title: 'Terrain',
  fields: ['grade', 'smax'],
  mount(body, filters) {
    // The ends of the scale are DEF.grade, with which questionOf compares the choice: both thumbs
    // at the ends ask nothing, and the upper thumb at its end sets no upper limit.
    const [min, max] = DEF.grade;
    const options = {
      // One grade alone is a fair question.
      min,
      max,
      step: 1,
      gap: 0,
      value: filters.state.grade,
      label: t('Terrain'),
      // A step that GRADES has no text for hands t an empty string, not undefined.
      format: (step: number) => t(GRADES[step] ?? ''),
      ticks: [1, 2, 3, 4],
    };
    const about = t(
      "Without the avalanche danger: the source's own label where it gives one, the steepest ground on the line where it does not (marked in the tour page).",
    );
    body.append(
      slider(filters, options, (range) => ({ grade: range })),
      hint(about),
      steepest(filters),
    );
    return undefined;
  },
};
