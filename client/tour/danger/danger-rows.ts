// The danger levels along a tour, each beside its colour and above what threatens there.
import './danger-rows.css';
import { DANGER_COLORS } from '../../bulletins/danger/danger-scale.ts';
import { capital, sentenceLang } from '../../bulletins/words/sentence-language.ts';
import { h } from '../../core/dom.ts';
import { labelled, language, t } from '../../core/language/i18n.ts';
import { dangerLines, type TourDanger } from './tour-danger.ts';

function threats(warnings: string, when = ''): HTMLElement {
  const words = h('span', '', when ? warnings : capital(warnings));
  words.lang = sentenceLang(language);
  return h('small', '', when, words);
}

/** What threatens in both halves of the day alike is told once. */
export function dangerRows(danger: TourDanger, isGroundUnread = false): HTMLElement[] {
  const lines = dangerLines(danger, isGroundUnread);
  const [{ warnings: all }] = lines;
  const isShared = lines.length > 1 && all && lines.every(({ warnings }) => warnings === all);
  const rows = lines.map(({ level, text, warnings }) => {
    const mark = h('i');
    mark.style.background = DANGER_COLORS[level] ?? '';
    const own = !isShared && warnings && threats(warnings);
    return h('p', 'danger-row', mark, h('span', '', text, own));
  });
  if (!isShared) return rows;
  const allDay = labelled(capital(t('all day')));
  return [...rows, h('p', 'danger-row', h('i'), threats(all, allDay))];
}
