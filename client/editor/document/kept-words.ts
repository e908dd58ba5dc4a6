import { t } from '../../core/language/i18n.ts';

/** Where somebody finds the tour that has left the map. */
export const keptWords = (): string => t('Your tour is kept under “{open}”', { open: t('Open…') });
