// Why the phone did not take a file, for its owner. What the phone itself says is English, and technical.
import { t } from '../core/language/i18n.ts';

export const refusalWords = (error: unknown): string =>
  t(/space|quota|ENOSPC/i.test(String(error)) ? 'the phone is full' : 'the phone refused it');
