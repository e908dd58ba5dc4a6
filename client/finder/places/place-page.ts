// Draws the page of a place or connection: what it is, a picture, and sections that fold.
import './place-page.css';
import { button, h, outsideLink } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { fmtH } from '../../core/language/measures.ts';
import { NETWORK_SOURCES } from '../../extras/graph/ribbon-words.ts';
import type { WikiInfo } from '../../places/card/wiki-text.ts';
import { photosHTML } from './page-photos.ts';
import {
  bestRecord,
  kindBeside,
  type PageDay,
  type PageRow,
  scoreOf,
  sectionRows,
} from './page-rows.ts';
import type { PageModel, RowSection, Section } from './place-model.ts';

/** Rows that a section shows at first. */
const FOLD = 3;

export interface PageParts {
  readonly day: PageDay;
  /** Without it, places have no picture from the encyclopedia. */
  readonly loadWiki?: (wd: string) => Promise<WikiInfo>;
  /**
   * Without it the page has no map button.
   */
  readonly showOnMap?: () => void;
  /** Of a hut: whether one can stay there. */
  readonly facts?: readonly Node[];
}

/** Destinations stand by the day's best tour to each. */
function inOrder(section: RowSection, day: PageDay): RowSection {
  // Other sections keep the model's order, whatever the day.
  if (section.key !== 'onward') return section;
  // Scores are worked out once per row, before sorting. The sort is stable, so destinations with
  // equal scores stay as the model ordered them: most tours first, then by name. The model's own
  // array is left untouched.
  const scored = section.rows.map((row) => ({ row, score: scoreOf(bestRecord(row.tours, day)) }));
  scored.sort((a, b) => b.score - a.score);
  return { ...section, rows: scored.map(({ row }) => row) };
}

function showAll(list: HTMLElement, hidden: readonly HTMLElement[]): HTMLButtonElement {
  // `hidden` also holds the hint lines above rows. With two hidden buttons and one line the label
  // counts 2, not 3.
  const rows = hidden.filter((each) => each.matches('button'));
  const button = h(
    'button',
    'btn quiet tg-all',
    `${t('Show all')} (${number(rows.length)} ${t('more')})`,
  );
  button.addEventListener('click', () => {
    for (const each of hidden) each.hidden = false;
    // `repaintPlacePage` looks for this mark to unfold the new list in the same way.
    list.dataset.all = 'yes';
    button.remove();
    // Removing the pressed button would lose the keyboard focus, so it goes to the first row that
    // has just appeared.
    rows[0]?.focus({ preventScroll: true });
  });
  return button;
}

function foldedRows(rows: readonly PageRow[]): HTMLElement {
  const list = h('div', 'tg-list');
  const hidden: HTMLElement[] = [];
  for (const [i, { row, area, point }] of rows.entries()) {
    if (area) list.append(h('h4', '', area));
    const line = point ? h('p', 'hint', point) : null;
    if (line) list.append(line);
    list.append(row);
    // `i` counts from 0, so rows 0 to 2 show and the fourth is the first to hide, together with
    // its hint line. Three rows or fewer get no button.
    if (i >= FOLD) hidden.push(...(line ? [line, row] : [row]));
  }
  for (const each of hidden) each.hidden = true;
  if (hidden.length) list.append(showAll(list, hidden));
  return list;
}

/**
 * Sections other than photos give exactly one element, which repainting relies on when it swaps
 * the old body for the new.
 */
function sectionBody(section: Section, model: PageModel, day: PageDay): HTMLElement[] {
  if (section.key === 'photos') return photosHTML(section, model);
  if (section.rows.length === 0) return [h('p', 'hint', t('None mapped yet.'))];
  return [foldedRows(sectionRows(inOrder(section, day), day))];
}

function sectionHTML(section: Section, model: PageModel, day: PageDay): HTMLDetailsElement {
  // The check below is against undefined, so that a count of 0 is still written in the heading.
  const count = section.key === 'photos' ? undefined : section.count;
  const block = h(
    'details',
    'tg-sec',
    h('summary', '', h('h3', '', t(section.title)), count === undefined ? '' : number(count)),
    ...sectionBody(section, model, day),
  );
  block.dataset.key = section.key;
  block.open = !section.collapsed;
  return block;
}

/** Holds its room until the answer comes. */
function pictureBox(wd: string, loadWiki: (wd: string) => Promise<WikiInfo>): HTMLElement {
  const box = h('figure', 'tg-wiki', h('div', 'wait'));
  // Runs after the box has been handed out, so the page needn't wait. A failed request, an answer
  // without a picture and an image that doesn't load all end alike: the box goes away.
  async function fill(): Promise<void> {
    const info = await loadWiki(wd).catch(() => null);
    if (!info || 'none' in info || !info.thumb) {
      box.remove();
      return;
    }
    const picture = h('img');
    picture.referrerPolicy = 'no-referrer-when-downgrade';
    picture.alt = info.title;
    picture.src = info.thumb;
    picture.addEventListener('error', () => box.remove());
    const credit = `${t('Picture: Wikipedia')} · ${info.title}`;
    const caption = h('figcaption', '', outsideLink(info.file || info.page, credit));
    box.replaceChildren(picture, caption);
  }
  void fill();
  return box;
}

export function renderPlacePage(root: HTMLElement, model: PageModel, parts: PageParts): void {
  const { name, ele, area, wd, sections } = model;
  // Unknown parts drop out together with their separator: a height of 0 gives false, and a place
  // without an area gives undefined.
  const about = [kindBeside(model), ele > 0 && fmtH(ele), area?.name].filter(Boolean).join(' · ');
  const head = h('div', 'tg-head', h('b', '', name), h('small', '', about));
  head.tabIndex = -1; // whoever comes by keyboard begins to read here
  // A hut's own card opens there, which has all of that.
  const mapWords = t(parts.facts ? 'Snow and weather there' : 'Show on the map');
  root.replaceChildren(
    head,
    ...(parts.facts ?? []),
    ...(parts.showOnMap ? [button(mapWords, 'btn tg-map', parts.showOnMap)] : []),
    ...(wd && parts.loadWiki ? [pictureBox(wd, parts.loadWiki)] : []),
    ...sections.map((section) => sectionHTML(section, model, parts.day)),
    h('p', 'hint tg-foot', t(NETWORK_SOURCES)),
  );
}

/** The same page for another day: what the reader has unfolded stays so. */
export function repaintPlacePage(root: HTMLElement, model: PageModel, day: PageDay): void {
  // Finds the drawn sections by key, so the `details` elements themselves stay and with them
  // whether they are open.
  const blocks = new Map(
    [...root.querySelectorAll<HTMLDetailsElement>('.tg-sec')].map((block) => [
      block.dataset.key,
      block,
    ]),
  );
  for (const section of model.sections) {
    const last = blocks.get(section.key);
    // Photos don't depend on the day, so they stay as they are.
    if (!last || section.key === 'photos') continue;
    const [rows] = sectionBody(section, model, day);
    // The click comes before the new list is in the page: it unfolds the rows and sets the mark
    // for the next repaint, but can't pull the focus there.
    if (last.querySelector('[data-all]')) rows.querySelector<HTMLElement>('.tg-all')?.click();
    // The body is the last child, behind the summary, so the heading and its count remain.
    last.lastElementChild?.replaceWith(rows);
  }
}
