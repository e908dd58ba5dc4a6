import { t } from '../core/language/i18n.ts';

/** Asks before something goes that is nowhere else. */
export const mayDelete = (name: string): boolean =>
  confirm(t('Delete "{name}" from this phone?', { name }));
