// The danger levels along a tour, each beside its colour.
import './danger-rows.css';
import { DANGER_COLORS } from '../../bulletins/danger/danger-scale.ts';
import { sentenceLang } from '../../bulletins/words/sentence-language.ts';
import { h } from '../../core/dom.ts';
import { language } from '../../core/language/i18n.ts';
import { dangerLines, type TourDanger } from './tour-danger.ts';

export const dangerRows = (danger: TourDanger, isGroundUnread = false): HTMLElement[] =>
  dangerLines(danger, isGroundUnread).map(({ level, text, warnings }) => {
    const mark = h('i');
    mark.style.background = DANGER_COLORS[level] ?? '';
    const words = warnings && h('span', '', warnings);
    if (words) words.lang = sentenceLang(language);
    return h('p', 'danger-row', mark, h('span', '', text, words && ' · ', words));
  });
