// The head of a phone's sheet: all that is told of a tour while the map has the window.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { climbAndDescent } from './key-numbers.ts';
import type { TourViewRecord } from './tour-record.ts';

export function tourRow({ title, empty, waiting, unread, sum, timeText }: TourViewRecord): Node[] {
  const climb = sum && !empty && climbAndDescent(sum)[0];
  const time = Number.isFinite(sum?.seconds) && `≈ ${timeText}`;
  const numbers = [climb, time].filter(Boolean).join(' · ');
  return [h('b', '', title), h('small', '', waiting ? (unread ?? t('reading …')) : numbers)];
}
