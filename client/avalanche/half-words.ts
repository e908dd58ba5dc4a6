// How a half of the day is named in the page's language.
import type { Period } from '../bulletins/selected-state.ts';
import { t } from '../core/language/i18n.ts';

const WORDS = { morning: 'in the morning', afternoon: 'in the afternoon' } as const;

/** "in the afternoon". */
export const inHalf = (half: Period): string => t(WORDS[half]);
