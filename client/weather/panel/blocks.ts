// What stands around the charts: their heads, the bands of the days behind them, the days' names below, and
// the key of the models.
import { weekday } from '../../core/days/dates.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { ParsedEnsemble } from '../answers.ts';
import { MODELS, type ModelId } from '../models.ts';
import { type ChartId, type Layout, PAD_L } from './layout.ts';
import { columnName, fmtM } from './words.ts';
import { aheadCap } from './words-to-read.ts';

const NAMES: Record<ChartId, string> = {
  pr: 'New snow',
  t: 'Temperature',
  w: 'Wind',
  z: '0 °C line',
  h: 'Snow depth evolution',
};

export interface HeadFacts extends Pick<Layout, 'ele' | 'heights' | 'hasRanges'> {
  /** What our own depth is of. */
  readonly what: string;
}

/** What the lines of a chart are, where its name does not tell. */
function meaning(id: ChartId, { ele, heights, hasRanges }: HeadFacts): string {
  // Each text brings its own leading space or dot, so chartHead can set it right after the name;
  // the temperature chart needs none and gets an empty string.
  switch (id) {
    case 'pr':
      // Tested against undefined itself, because false means that the ensembles are settled
      // without a range and must not read as loading.
      if (hasRanges === undefined) return ` · ${t('likely range loading…')}`;
      return hasRanges ? ` · ${t('white line: likely range')}` : '';
    case 'w':
      return ` ${t('and gusts (dotted)')}`;
    case 'z': {
      const here = ` · ${t('dotted: here {z}', { z: fmtM(ele) })}`;
      // The shading is named under the same condition on which freezingChart draws it, so a change
      // to one needs the other.
      return heights.length ? `${here}, ${t('shaded: base to top')}` : here;
    }
    case 'h':
      return ` ${t('and raw model depth (dotted)')}`;
    default:
      return '';
  }
}

export function chartHead(id: ChartId, facts: HeadFacts): HTMLElement {
  const head = h('h4', '', t(NAMES[id]), h('span', '', meaning(id, facts)));
  if (id !== 'h') return head;
  const { what } = facts;
  // An empty text must be ruled out first, since its first character would be undefined and
  // toUpperCase would throw. "mid station" becomes "Mid station. ", while "this spot" adds
  // nothing.
  const first = what && what !== 'this spot' ? `${what[0].toUpperCase()}${what.slice(1)}. ` : '';
  const words = h('span', 'wx-note g-read', first + aheadCap());
  const note = h('span', 'wx-info', h('i', 'i i-info'), words);
  // A span takes no keyboard focus by itself; this puts the note in the tab order.
  note.tabIndex = 0;
  note.role = 'note';
  note.ariaLabel = aheadCap();
  head.append(note);
  return head;
}

export function chartBlock(id: ChartId, head: HTMLElement, content: Element): HTMLElement {
  const element = h('section', 'wx-chart', head, content);
  element.dataset.chart = id;
  return element;
}

/** One a day, behind strip and charts. */
export function dayBands(dw: number, days: number, today: number): HTMLElement {
  const box = h('div', 'wx-days');
  for (let day = 0; day < days; day++) {
    // The tests run in order of precedence, so a past or present day is never striped as odd. With
    // today at 2, columns 0 and 1 are past, 2 is today, 3 is odd and 4 is plain.
    const kind = day === today ? 'today' : day < today ? 'past' : day % 2 ? 'odd' : '';
    const band = h('i', kind);
    // One pixel is left free on either side. With columns of 50 pixels the first band runs from 51
    // to 99 and the next starts at 101.
    Object.assign(band.style, { left: `${PAD_L + day * dw + 1}px`, width: `${dw - 2}px` });
    box.append(band);
  }
  return box;
}

export function dayAxis({ days, today, dw }: Layout): HTMLElement {
  const axis = h('div', dw < 40 ? 'wx-axis tight' : 'wx-axis');
  axis.ariaLabel = t('days');
  for (const { iso, d } of days) {
    // Number drops the leading zero: a date that ends in "07" gives 7 after the first three
    // letters of the weekday.
    const name = `${weekday(iso).slice(0, 3)} ${Number(iso.slice(-2))}`;
    const cls = d === today ? 'wx-today' : d < today ? 'past' : '';
    const cell = h('span', cls, columnName(iso, d === today, name));
    Object.assign(cell.style, { left: `${PAD_L + d * dw}px`, width: `${dw}px` });
    axis.append(cell);
  }
  return axis;
}

/** Of the models that answered; of all while nobody knows. */
export function modelKey(
  off: ReadonlySet<ModelId>,
  answered?: { readonly [id in ModelId]?: unknown },
  ens?: ParsedEnsemble | null,
): HTMLElement {
  const group = h('div', 'wx-key');
  group.role = 'group';
  group.ariaLabel = t('weather models (tap to hide)');
  for (const model of MODELS) {
    const { id, short, label, who, color } = model;
    // Without an answer every model gets a button; with one, a model that is missing from it gets
    // none.
    if (answered && !answered[id]) continue;
    const dot = h('i', 'wx-dot');
    dot.style.background = color;
    const isOn = !off.has(id);
    const button = h('button', isOn ? '' : 'off', dot, short);
    button.dataset.model = id;
    // Pressed means shown. The set is read once, while the key is built, so a later change of
    // choice needs a new key or an update of the button.
    button.ariaPressed = String(isOn);
    // The count in the answer goes before the planned one. For a model without an ensemble both
    // are undefined, and the text chosen below has no place for them.
    const runs = ens?.models[id]?.n ?? model.ens?.members;
    button.title = t(
      model.ens
        ? '{model}, {who} (ensemble: {ensemble}, {n} runs). Tap to hide or show.'
        : '{model}, {who}. Tap to hide or show.',
      { model: label, who: t(who), ensemble: model.ens?.label, n: runs },
    );
    group.append(button);
  }
  group.append(h('span', 'wx-rain', h('i'), t('also rain')));
  return group;
}
