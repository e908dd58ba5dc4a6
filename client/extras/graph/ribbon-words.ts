// What is said of a stretch of the ski tour network on the map. Pure.
import { t } from '../../core/language/i18n.ts';
import type { Teller } from '../cards/teller.ts';
import type { RibbonFeature } from './graph-files.ts';

/** It has a page of its own, and no card. */
export const RIBBON_WORDS: Pick<Teller<RibbonFeature>, 'words'> = {
  words: ({ obj, down }) => [
    t('Mapped route'),
    t('Objectives: {n}', { n: obj }),
    ...(down ? [t('Way down only')] : []),
  ],
};

export const NETWORK_SOURCES =
  'Sources: OpenStreetMap, swisstopo, Alpenverein, camptocamp.org, Petzl Foundation / Skitourenguru. Not a hazard rating.';
