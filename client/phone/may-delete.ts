import { t } from '../core/language/i18n.ts';

/** Asks before something goes: without a signal, nothing brings it back. */
export const mayDelete = (name: string): boolean =>
  confirm(t('Delete "{name}" from this phone?', { name }));
