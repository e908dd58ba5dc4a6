// How often people have recorded a way.
import { number, t } from '../../core/language/i18n.ts';

export const recordWords = (count: number): string =>
  count === 1 ? t('1 record') : t('{n} records', { n: number(count) });
