// What is said of roads, forest tracks and hiking paths. Pure.
import { t } from '../../core/language/i18n.ts';
import { fmtDist, fmtH } from '../../core/language/measures.ts';
import type { RoadFeature, RoadsLayer } from '../roads/roads-layer.ts';
import { osmCredit } from '../tour-sources.ts';
import type { Teller } from './teller.ts';

/**
 * One reason is enough for the hover: a general restriction outranks the ban on motor vehicles.
 * Empty where neither holds.
 */
function closure({ restricted, noMotor }: RoadFeature): string {
  if (restricted) return t('access restricted');
  return noMotor ? t('no motor vehicles') : '';
}

/**
 * Hover and card differ on closures. The hover names the stronger one, while the card shows a row
 * for the motor ban and a warning for the restriction, and so both where both hold.
 */
export function roadTeller(layer: Pick<RoadsLayer, 'labelOf' | 'styleOf'>): Teller<RoadFeature> {
  return {
    // A forest track is headed "Road" as well; the card of an unnamed one sets it apart in its
    // subtitle.
    heading: ({ info }) => t(info.group === 'path' ? 'Hiking path' : 'Road'),
    words: (way) => [way.name, layer.labelOf(way), closure(way)],
    view(way, facts) {
      const label = layer.labelOf(way);
      // Needed for ways without a name: their label has moved up to the title, and repeating it as
      // subtitle would say nothing new.
      const group = t(way.info.group === 'track' ? 'Track' : 'Road or path');
      return {
        title: way.name || label,
        subtitle: way.name ? label : group,
        style: layer.styleOf(way),
        numbers: [
          [t('highest point'), fmtH(facts.top)],
          [t('lowest point'), fmtH(facts.bottom)],
          [t('length'), fmtDist(facts.length)],
        ],
        rows: way.noMotor
          ? [[t('motor vehicles'), t('not allowed (or forestry / residents only)')]]
          : [],
        warning: way.restricted
          ? [
              [
                t('Access restricted.'),
                t(
                  'OpenStreetMap marks this way as private or closed to the public on foot. Respect signs on the ground.',
                ),
              ],
            ]
          : [],
        note: t(
          'Mapped by OpenStreetMap volunteers: a forest road may be closed, gated or unploughed in winter. Heights are read from the terrain model under the line.',
        ),
        credits: [osmCredit(way.id)],
      };
    },
  };
}
