// Holds the places of the strip and the charts while a forecast loads, so that nothing moves when it comes.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { DAYS, PAST_DAYS } from '../time-axis.ts';
import { chartBlock, dayBands } from './blocks.ts';
import { CH, type ChartId, columns } from './layout.ts';
import { stripRows } from './strip.ts';

/** Of the strip's rows: width, height and corner. */
const BLANKS = [
  ['56%', 10, 4],
  ['36%', 8, 4],
  ['26px', 26, 13],
  ['70%', 17, 9],
  ['64%', 17, 9],
  ['44%', 11, 4],
  ['40%', 10, 4],
  ['78%', 18, 9],
] as const;

export function blank(width: string, heightPx: number, cornerPx: number): HTMLElement {
  const element = h('i', 'wx-blank');
  Object.assign(element.style, { width, height: `${heightPx}px`, borderRadius: `${cornerPx}px` });
  return element;
}

/** `heads` are those of the charts to come, in their order. */
export function loadingBody(
  contentPx: number,
  heads: readonly (readonly [id: ChartId, head: HTMLElement])[],
): HTMLElement {
  const strip = h('div', 'wx-strip');
  strip.style.setProperty('--days', String(DAYS));
  stripRows().forEach((label, row) => {
    const name = h('span', 'wx-label', row === 0 ? h('i', 'spinner') : label);
    name.style.gridArea = `${row + 1} / 1`;
    strip.append(name);
    for (let day = 0; day < DAYS; day++) {
      const [width, heightPx, cornerPx] = BLANKS[row];
      const cell = blank(width, heightPx, cornerPx);
      cell.style.gridArea = `${row + 1} / ${day + 2}`;
      strip.append(cell);
    }
  });
  const plots = h('div', 'wx-plots', h('p', 'wx-wait', t('Loading weather…')));
  plots.append(
    ...heads.map(([id, head]) => chartBlock(id, head, blank('100%', CH[id], 8))),
    blank('100%', CH.ax, 6),
  );
  const { dw } = columns(contentPx, DAYS);
  return h('div', 'wx-body', dayBands(dw, DAYS, PAST_DAYS), strip, plots);
}
