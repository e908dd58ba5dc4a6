// What is said of a stretch that asks for extra caution, while a tour that crosses it is open. Pure.
import { t } from '../../core/language/i18n.ts';
import type { HazardOutline } from '../graph/hazard-files.ts';
import type { HazardLayer } from '../graph/hazard-layer.ts';
import type { Teller } from './teller.ts';

export function hazardTeller(
  layer: Pick<HazardLayer, 'labelOf' | 'styleOf'>,
): Teller<HazardOutline> {
  return {
    heading: () => t('hazards on this tour'),
    words: ({ name }) => [name, layer.labelOf()],
    view: ({ name, quote, credit }) => ({
      title: name || layer.labelOf(),
      subtitle: name ? layer.labelOf() : '',
      style: layer.styleOf(),
      numbers: [],
      rows: [],
      warning: [],
      note: quote,
      credits: credit ? [{ text: credit }] : [],
    }),
  };
}
