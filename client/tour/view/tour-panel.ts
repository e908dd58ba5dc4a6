// All that is told about a tour on show: its name and numbers first, then the rest. What to do with it stays at the
// panel's foot.

import { joined } from '../../core/joined.ts';
import { reasonText } from '../name/difficulty.ts';
import { recordWords } from '../pages/record-words.ts';
import '../measure/measure-panel.css';
import './tour-panel.css';
import { h } from '../../core/dom.ts';
import { labelled, language, locale, t } from '../../core/language/i18n.ts';
import { isGroundKnown } from '../../route/stats/tour-time.ts';
import type { WayDown } from '../pages/ways-down.ts';
import { photoRow } from '../photos/photo-row.ts';
import { gapsNote, groundNote, HAZARDS_UNREAD } from './ground-note.ts';
import { keyNumbers } from './key-numbers.ts';
import type { TourActs, TourHazard, TourViewRecord } from './tour-record.ts';
import { tourRows } from './tour-rows.ts';

/**
 * `waysOf` looks the words up here and shows the key itself where it has none.
 */
const EVIDENCE: Readonly<Record<string, string>> = {
  recorded: 'recorded track',
  conventional: 'one-way route line',
  retrace: 'there and back',
  described: 'described in the text',
  assumed: 'assumed',
};
const ORIGIN: Readonly<Record<WayDown['origin'], string>> = {
  own: 'recorded on this tour',
  objective: 'another descent recorded from this objective',
};

/** Never the bare day, which would pass for the one that the tour is planned for. */
function dateText({ published, created }: TourViewRecord): string {
  // With neither day the empty string makes an invalid date, whose time is NaN, and the line is
  // left out. An unreadable day ends the same way.
  const at = new Date(published ?? created ?? '');
  if (Number.isNaN(at.getTime())) return '';
  const date = at.toLocaleDateString(locale, { day: 'numeric', month: 'short', year: 'numeric' });
  return published ? t('published on {date}', { date }) : t('created on {date}', { date });
}

/** Whose tour it is, and what sort of one. */
function aboutOf(view: TourViewRecord): HTMLElement {
  const { author, source, waiting, unread, groundShare = 1 } = view;
  // A name made from the shape of the route holds for the whole of it, so it is withheld where too
  // little ground is known. No share given counts as all of it.
  const generated = isGroundKnown(groundShare) ? view.generated : null;
  const level = generated?.level ?? null;
  if (!source) {
    const about = joined(
      author && t('by {name}', { name: author }),
      dateText(view),
      level && t(level.word) + reasonText(level),
    );
    // While the tour is being read, its state stands in for author and dates: the reason why it
    // could not be read if there is one, else "reading …".
    const made = waiting ? (unread ?? t('reading …')) : about;
    return h('div', 'tv-about', made && h('small', '', made));
  }
  const kind = t(source.traverse ? 'Ski traverse' : 'Mapped ski tour route');
  const terrain = source.difficulty && labelled(t('Terrain'), source.difficulty);
  const own =
    generated && h('small', 'tv-gen', labelled('Velmora', generated.title + reasonText(level)));
  if (own) own.title = generated.tip;
  return h(
    'div',
    'tv-about',
    h('small', '', joined(kind, terrain)),
    own,
    waiting && h('small', 'tv-gen', unread ?? t('reading the terrain along the route …')),
    source.credit && creditOf(source.credit),
  );
}

/** One line, however many told of the tour; their links are there once it is unfolded. */
function creditOf(credit: Node): HTMLElement {
  // The folded line takes only the text. The full credit is cloned because a node can have but one
  // parent: `build` runs for each render, even one that is then thrown away, and would pull the
  // original out of the panel on show.
  const names = h('span', '', credit.textContent);
  return h('details', 'tv-src', h('summary', '', t('Sources'), names), credit.cloneNode(true));
}

/** Numbers, risks and buttons. */
const WAITING = [1, 3, 1, 2];
/**
 * Four blocks with 1, 3, 1 and 2 bars.
 */
const placeholder = () =>
  h(
    'div',
    'tv-wait',
    ...WAITING.map((n) => h('div', '', ...Array.from({ length: n }, () => h('span', 'wait')))),
  );

function button(cls: string, run: () => void, ...content: (string | Node | false)[]) {
  const el = h('button', cls, ...content);
  el.addEventListener('click', (event) => {
    // Keeps the click from listeners on the elements around the button.
    event.stopPropagation();
    run();
  });
  return el;
}

/** Under a heading that counts them; nothing for none. */
function listOf<Item>(
  cls: string,
  heading: string,
  items: readonly Item[] | null | undefined,
  make: (item: Item) => Node,
): HTMLElement | null {
  if (!items?.length) return null;
  const head = h('h3', 'tv-h', t(heading), h('small', '', ` ${items.length}`));
  return h('section', cls, head, ...items.map(make));
}

function hazard({ kind, label, quote, credit }: TourHazard): HTMLElement {
  // An empty label falls back to the kind, as a missing one does; an empty quote or credit adds no
  // element.
  return h(
    'div',
    'tv-hz',
    h('b', '', label || kind),
    quote && h('q', '', quote),
    credit && h('small', '', credit),
  );
}

function partsOf({ parts }: TourViewRecord): HTMLElement | null {
  if (!parts?.length) return null;
  const list = h(
    'div',
    'tv-parts',
    ...parts.map(({ label, color }) => {
      const swatch = h('i', 'tv-swatch');
      swatch.style.background = color;
      return h('span', '', swatch, t(label));
    }),
  );
  list.role = 'group';
  list.ariaLabel = t('the parts of this tour');
  return list;
}

/** Empty for a code that names no language. */
function languageWords(code: string): string {
  // `of` throws on a code that is not well formed, and with the fallback "none" gives undefined
  // for one it has no name for. Both end as the empty string.
  try {
    const name = new Intl.DisplayNames(locale, { type: 'language', fallback: 'none' }).of(code);
    return name ? ` (${t('in {language}', { language: name })})` : '';
  } catch {
    return '';
  }
}

function summaryOf({ summary }: TourViewRecord): HTMLElement | null {
  if (!summary?.text) return null;
  const { text, lang, credit } = summary;
  // Runs of line breaks become one, so "a\r\n\r\nb" is told as "a\nb" without a blank line.
  const words = h('p', '', text.replace(/[\r\n]+/g, '\n'));
  words.lang = lang;
  return h(
    'details',
    'tv-text',
    h(
      'summary',
      '',
      t('description'),
      lang && lang !== language && h('small', '', languageWords(lang)),
    ),
    words,
    credit && h('small', 'tv-src', credit),
  );
}

/** What reads the same as the focused control did. */
function twinOf(focused: Element | null, from: Element, to: Element): HTMLElement | undefined {
  // Undefined where the focus lies outside the old panel, so that it is not taken from elsewhere
  // on the page. Of several with the same words the first is chosen.
  if (!focused || !from.contains(focused)) return undefined;
  return [...to.querySelectorAll<HTMLElement>('button, a, summary')].find(
    ({ textContent }) => textContent === focused.textContent,
  );
}

export interface TourPanel {
  renderTour(view: TourViewRecord): void;
}

export function createTourPanel(body: HTMLElement, head: HTMLElement, acts: TourActs): TourPanel {
  const actionsOf = ({ source }: TourViewRecord) => {
    const gpx = button('btn', () => acts.download('gpx'), 'GPX');
    gpx.title = t('Download the route as GPX');
    return h(
      'div',
      'tv-acts mp-acts actions',
      button('btn main', acts.edit, t(source ? 'Edit a copy' : 'Edit this tour')),
      h(
        'div',
        'actions',
        button('btn', () => acts.download('tour'), t('Download .tour')),
        gpx,
      ),
    );
  };
  /** The numbers are those of the one that is pressed. */
  const variantsOf = ({ variants = [] }: TourViewRecord) =>
    variants.length > 1 &&
    listOf('tv-vars', 'variants', variants, ({ id, letter, text, condition, on }) => {
      const name = h('b', '', `${letter} · ${text}`);
      const variant = button(
        'tv-way',
        () => acts.variant(id),
        name,
        !!condition && h('small', '', condition),
      );
      variant.ariaPressed = String(on);
      return variant;
    });
  // Pressing one only hands its key to `acts.way`; which one is marked as pressed follows from
  // `selected` in the next record.
  const waysOf = ({ ways }: TourViewRecord) =>
    listOf('tv-ways', 'ways down', ways?.list, ({ key, name, origin, evidence, records }) => {
      const about = joined(
        t(ORIGIN[origin]),
        evidence && t(EVIDENCE[evidence] ?? evidence),
        records > 0 && recordWords(records),
      );
      const way = button('tv-way', () => acts.way(key), h('b', '', name), h('small', '', about));
      way.ariaPressed = String(key === ways?.selected);
      return way;
    });
  const notesOf = ({ notes, selected }: TourViewRecord) =>
    listOf('tv-notes', 'notes', notes, ({ id, text }) => {
      // A note without text still gets a button that can be seen and pressed.
      const note = button('tv-note', () => acts.note(id), text || '…');
      note.ariaPressed = String(id === selected);
      return note;
    });

  // Makes the whole panel anew, detached from the page, and changes nothing on show. Numbers,
  // lists and buttons wait until the tour is read; the warnings in `unsearched` and the notes are
  // told even before.
  function build(view: TourViewRecord): HTMLElement {
    const { empty, waiting, unread, groundShare = 1, unsearched = [] } = view;
    const rows = tourRows(view);
    const whole = waiting
      ? []
      : [
          partsOf(view),
          variantsOf(view),
          waysOf(view),
          summaryOf(view),
          view.photos && photoRow(view.photos),
          listOf('tv-haz', 'hazards on this tour', view.hazards, hazard),
          view.areHazardsUnread && h('p', 'tl-note', t(HAZARDS_UNREAD)),
        ];
    const told = h(
      'div',
      'mp tv-told scrolls',
      view.title && h('b', 'tv-title', view.title),
      !waiting && !empty && keyNumbers(view),
      !waiting && !empty && groundNote(groundShare),
      !waiting && gapsNote(view.hasGaps),
      waiting && !unread && placeholder(),
      aboutOf(view),
      rows.length > 0 && h('div', 'mp-rows', ...rows),
      ...unsearched.map((text) => h('p', 'warnbox', text)),
      ...whole,
      notesOf(view),
    );
    return h('div', 'tv mp-panel', told, !waiting && actionsOf(view));
  }

  // The panel that was put in last, and its markup as `build` made it. Both change together, and
  // only when something is really replaced.
  let shown: HTMLElement | null = null;
  let written = '';
  return {
    /** New numbers come often: what reads the same stays, so that no button goes from under the pointer. */
    renderTour(view) {
      const next = build(view);
      // Has to be taken before the loop below opens any `details`: the `open` attribute would
      // enter the markup, and an unfolded section would then make every render look new.
      const text = next.outerHTML;
      // Equal markup is not enough: if the body has been filled with something else since, the
      // panel must go in again.
      if (text === written && shown?.parentElement === body) return;
      written = text;
      for (const details of next.querySelectorAll('details')) {
        // Old and new are matched by class, so each `details` needs a class of its own, and just
        // one: a space in it would make another selector. On the first render there is no old
        // panel and all stay folded.
        details.open = shown?.querySelector(`.${details.className}[open]`) != null;
      }
      // Focus and scroll position must be read while the old panel is still in the page; once it
      // is taken out, both are lost.
      const twin = shown && twinOf(document.activeElement, shown, next);
      const readPx = shown?.firstElementChild?.scrollTop;
      shown = next;
      head.textContent = t('Tour');
      body.replaceChildren(next);
      // Only after the new panel is in the page, as a detached element cannot scroll. The focus
      // comes last and must not scroll, or it would undo the position just restored.
      if (readPx) next.firstElementChild?.scrollTo(0, readPx);
      twin?.focus({ preventScroll: true });
    },
  };
}
