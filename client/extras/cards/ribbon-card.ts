// What is said of a stretch of the ski tour network. Pure.
import { t } from '../../core/language/i18n.ts';
import type { RibbonFeature } from '../graph/graph-files.ts';
import type { TourRibbonLayer } from '../graph/ribbon-layer.ts';
import { heightNumbers, NO_RATING, OF_TOUR, ON_GROUND } from './line-card.ts';
import type { Teller } from './teller.ts';

/**
 * Hover and card both build on `what`. No name is read from a stretch, so the layer's label serves
 * as title.
 */
export function ribbonTeller(
  layer: Pick<TourRibbonLayer, 'labelOf' | 'styleOf'>,
): Teller<RibbonFeature> {
  // The note on the way down is added just where it applies: three objectives on such a stretch
  // give "Objectives: 3 · Way down only" as the subtitle.
  const what = ({ obj, down }: RibbonFeature) => [
    t('Objectives: {n}', { n: obj }),
    ...(down ? [t('Way down only')] : []),
  ];
  return {
    heading: () => t('Ski tour'),
    words: (ribbon) => [layer.labelOf(), ...what(ribbon)],
    view: (ribbon, reading) => ({
      title: layer.labelOf(),
      subtitle: what(ribbon).join(' · '),
      style: layer.styleOf(ribbon),
      numbers: heightNumbers(reading, OF_TOUR),
      rows: [],
      warning: [[t('Mapped routes, not a hazard rating.'), t(NO_RATING)]],
      note: t(ON_GROUND),
      credits: [{ text: t(NETWORK_SOURCES) }],
    }),
  };
}

/**
 * A message key. It may stand below its use because `view` reads it when called, after the module
 * has been evaluated.
 */
export const NETWORK_SOURCES =
  'Sources: OpenStreetMap, swisstopo, Alpenverein, camptocamp.org, Petzl Foundation / Skitourenguru. Not a hazard rating.';
