// The finder's window: its parts in their places, and what they show of the filters.
import './finder.css';
import { isToday, onDay } from '../../core/days/day-words.ts';
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { onceAFrame } from '../../core/once-a-frame.ts';
import type { Clock } from '../../core/runtime.ts';
import { miniRoseSvg } from '../controls/mini-rose.ts';
import { GROUPS } from '../core/groups.ts';
import { GRAPH_SORTS, type SortMode } from '../core/order.ts';
import { type TravelMode, travelTip } from '../list/travel.ts';
import { columnHeadHtml } from '../rows/columns.ts';
import { DIAL_IDS, DIALS, type DialId } from './dials.ts';
import { type FinderFilterState, RADII } from './filter-state.ts';
import { isOfMap, type Search } from './question.ts';
import { type ListStatus, omissions, placeAndDay } from './status-line.ts';

export interface WindowParts extends Pick<Clock, 'nextFrame'> {
  /**
   * Used directly as a click listener, so it is called with the event. The panel wraps its own
   * `close` in a function without parameters, else the event would arrive as a `CloseFinder`.
   */
  close(): void;
  phone(): boolean;
  /** The shown day, YYYY-MM-DD. */
  date(): string | null;
  openFilter(id: DialId | 'place', opener: HTMLElement): void;
  setScope(scope: 'near' | 'screen'): void;
  choose(changes: Partial<Pick<FinderFilterState, 'radius' | 'group'>>): void;
  sortBy(sort: string): void;
  travel(mode: TravelMode): void;
  type(text: string): void;
  resetFilters(): void;
  retry(): void;
}

const SCOPES = [
  ['near', 'Near me'],
  ['screen', 'On screen'],
  ['place', 'From a place'],
] as const;

const TRAVEL = [
  ['car', 'Drive times'],
  ['transit', 'Bus & train times'],
] as const;

/** Less of a list below its edge is not worth a shadow. */
const MORE_BELOW_PX = 6;

/**
 * Option values are strings in the DOM, so `take` gets a string even for numbers: 25 goes in and
 * '25' comes out, which is why the radius picker converts it back.
 */
function choice<Value extends string | number>(
  label: string,
  options: readonly (readonly [value: Value, name: string])[],
  take: (value: string) => void,
) {
  const select = h('select');
  select.ariaLabel = label;
  select.append(...options.map(([value, name]) => new Option(name, String(value))));
  // Fires when the reader chooses, not when a script sets `value`. `paint` can therefore set the
  // pickers without starting another search.
  select.addEventListener('change', () => take(select.value));
  return select;
}

/**
 * The order of the keys in `names` becomes the order of the options.
 */
const translated = <Value extends string>(names: Readonly<Record<Value, string>>) =>
  (Object.entries(names) as [Value, string][]).map(([value, name]) => [value, t(name)] as const);

interface PaintedWith {
  /** The shown day's tours were held against its avalanche danger. */
  readonly isChecked: boolean;
  readonly mode: string;
  readonly asking: string;
}

/**
 * Builds the elements once and returns them hidden and unattached; the caller appends `root` and
 * shows it. No filter is kept here: controls report to `parts`, and what they display follows with
 * the next `paint`, so each change of state needs one.
 */
export function createFinderWindow(parts: WindowParts) {
  const field = h('input');
  field.type = 'search';
  field.placeholder = t('Find ski tours: name, hut, peak, village…');
  field.ariaLabel = t('filter tours by name, hut, peak or village');
  field.autocomplete = 'off';
  field.autocapitalize = 'off';
  field.spellcheck = false;
  field.enterKeyHint = 'search';
  // Setting `field.value` by script fires no `input` event, so the panel can fill or empty the
  // field without setting off a search.
  field.addEventListener('input', () => parts.type(field.value));
  const cross = h('button', 'x', h('i', 'i i-close'));
  cross.ariaLabel = t('close the tour finder');
  cross.addEventListener('click', parts.close);

  // The tiles stay the same elements for the life of the window, and `paint` only fills in their
  // text. An open popover was handed its tile as opener, and focus may rest on it, so they should
  // not be rebuilt.
  const tiles = DIAL_IDS.map((id) => {
    const [caption, value] = [h('small'), h('b')];
    const sign = id === 'rose' ? h('span', 'sign') : null;
    const tile = h('button', 'dial', caption, h('span', 'v', sign, value));
    tile.ariaHasPopup = 'dialog';
    tile.ariaExpanded = 'false';
    tile.addEventListener('click', () => parts.openFilter(id, tile));
    return { id, tile, caption, value, sign };
  });
  const dials = h('div', 'dials', ...tiles.map(({ tile }) => tile));
  dials.role = 'group';
  dials.ariaLabel = t('filters');

  const scopes = SCOPES.map(([scope, name]) => {
    const made = h('button', '', t(name));
    if (scope === 'place') made.ariaHasPopup = 'dialog';
    // 'place' only opens the dialog. The scope changes once a place is picked, so the button is
    // not lit by the press alone.
    made.addEventListener('click', () => {
      if (scope === 'place') parts.openFilter(scope, made);
      else parts.setScope(scope);
    });
    return { scope, name, made };
  });
  const scopeSwitch = h('div', 'seg', ...scopes.map(({ made }) => made));
  scopeSwitch.role = 'group';

  const radii = RADII.map((km) => [km, t('within {r} km', { r: km })] as const);
  const radius = choice(t('distance from you'), radii, (km) =>
    parts.choose({ radius: Number(km) }),
  );
  const group = choice(t('group the tours by'), translated(GROUPS), (mode) =>
    parts.choose({ group: mode as FinderFilterState['group'] }),
  );
  // The two travel orders are offered only where `travelTip` has something to say for that mode.
  // The buttons below follow the same test, so both appear or are missing together.
  const isOffered = ([mode]: readonly [SortMode, string]) =>
    (mode !== 'car' && mode !== 'transit') || travelTip(mode) !== null;
  const sort = choice(t('order'), translated(GRAPH_SORTS).filter(isOffered), parts.sortBy);
  const labelled = (name: string, select: HTMLElement) =>
    h('label', 'picker', h('span', '', t(name)), select);

  const travels = TRAVEL.flatMap(([mode, name]) => {
    const tip = travelTip(mode);
    if (!tip) return [];
    const made = h('button', 'chip', t(name));
    made.title = tip;
    made.addEventListener('click', () => parts.travel(mode));
    return [{ mode, made }];
  });
  const bar = h(
    'div',
    'finder-bar',
    scopeSwitch,
    radius,
    labelled('Group', group),
    labelled('Sort', sort),
    h('span', 'travel', ...travels.map(({ made }) => made)),
  );

  const status = h('p', 'tally');
  status.role = 'status';
  // One element with two homes: `showStatus` moves it into the list on a phone, where it scrolls
  // away with the tours, and otherwise puts it above `unread`. The choice is made anew each time,
  // as the layout may have changed.
  const note = h('div', 'hint note');
  const list = h('div', 'list');
  // Makes a new link per call, because an element can stand in only one place and two are needed:
  // one for good in `unread`, and one for the notes whenever something is cut.
  const again = () => {
    const made = h('button', 'link', t('Try again'));
    made.addEventListener('click', () => {
      made.ariaBusy = 'true';
      parts.retry();
    });
    return made;
  };
  const readAnew = again();
  const unread = h('p', 'unread', t('The tours could not be read.'), readAnew);
  unread.hidden = true;
  const page = h('div', 'page finder-page');
  let heads = columnHeadHtml();
  /** The day that they speak of, and whether that is today. */
  let headsDay = '';
  const listColumn = h('section', 'list-column', status, note, unread, heads, list);
  const pageColumn = h('section', 'page-column', page);
  const frame = h(
    'div',
    'finder-window g-read',
    h('header', 'finder-head', h('div', 'field', h('i', 'i i-search'), field), cross),
    dials,
    bar,
    h('div', 'columns', listColumn, pageColumn),
  );
  const dim = h('div', 'finder-dim');
  dim.addEventListener('click', parts.close);
  const root = h('div', 'finder', dim, frame);
  root.id = 'tgFinder';
  root.role = 'dialog';
  root.ariaModal = 'true';
  root.ariaLabel = t('Find ski tours');
  root.hidden = true;

  const fade = onceAFrame(parts, () => {
    for (const [box, column] of [
      [list, listColumn],
      [page, pageColumn],
    ] as const) {
      // What is still hidden below. With 1000 px of content in a 600 px box scrolled to 396, 4 px
      // remain and the class is off; scrolled to 300, 100 px remain and it is on.
      const belowPx = box.scrollHeight - box.clientHeight - box.scrollTop;
      column.classList.toggle('goes-on', belowPx > MORE_BELOW_PX);
    }
  });
  // Scrolling is only one cause: the panel also calls `fade` after a render, a selection and a
  // resize, as these change the heights without a scroll event.
  for (const box of [list, page]) box.addEventListener('scroll', fade, { passive: true });

  return {
    root,
    frame,
    field,
    list,
    page,
    fade,
    placeButton: scopes[2].made,

    // `state` may be a copy whose scope differs from the reader's choice: the panel passes
    // 'screen' while 'near' is chosen but the position could not be had.
    paint(
      state: FinderFilterState,
      { place }: Search,
      { isChecked, mode, asking }: PaintedWith,
    ): void {
      const date = parts.date();
      // Holds both the date and whether it is today, because past midnight the same date needs
      // other words. Comparing the two as one text spares rebuilding the heads on each paint.
      const day = `${date} ${isToday(date)}`;
      if (day !== headsDay) {
        const headsOfDay = columnHeadHtml(date);
        heads.replaceWith(headsOfDay);
        heads = headsOfDay;
        headsDay = day;
      }
      for (const { id, tile, caption, value, sign } of tiles) {
        const { caption: name, value: words, isSet } = DIALS[id];
        caption.textContent = onDay(date, name);
        value.textContent = words(state, isChecked);
        tile.title = value.textContent;
        tile.classList.toggle('set', isSet(state));
        sign?.replaceChildren(miniRoseSvg(state.rose, { size: 20, marks: state.rose }));
      }
      for (const { scope, name, made } of scopes) {
        const isOn = scope === state.scope;
        made.classList.toggle('on', isOn);
        made.ariaPressed = String(isOn);
        // Bears the name of the picked place even while another scope is lit, and returns to its
        // label once the place is cleared.
        made.textContent = scope === 'place' && place ? place.name : t(name);
      }
      for (const { mode: each, made } of travels) {
        made.classList.toggle('on', each === mode);
        made.ariaPressed = String(each === mode);
        made.ariaBusy = String(each === asking);
      }
      // The distance counts around the reader and also around a place that `isOfMap` accepts. For
      // any other scope or place the picker is hidden, but it still gets its value below.
      const isAround = state.scope === 'place' && isOfMap(place);
      radius.hidden = state.scope !== 'near' && !isAround;
      radius.ariaLabel = t(isAround ? 'distance' : 'distance from you');
      radius.value = String(state.radius);
      group.value = state.group;
      sort.value = state.sort;
    },

    // Replaces only the tally. Notes and list stay as they were until `showStatus` and the list's
    // own render bring the answer.
    showLoading(): void {
      status.replaceChildren(h('i', 'spinner'), t('Loading the tour database…'));
    },

    /** `isUnread`: there is no list, since not a single table could be read. */
    showStatus(
      shown: ListStatus,
      isFiltered: boolean,
      isUnread: boolean,
      travelNote: string,
    ): void {
      listColumn.classList.toggle('is-unread', isUnread);
      unread.hidden = !isUnread;
      // This link outlives each attempt, so the busy mark set by its click has to be taken off
      // here. The one in the notes is made anew instead.
      readAnew.ariaBusy = 'false';
      const reset = h('button', 'link', t('Reset filters'));
      reset.addEventListener('click', parts.resetFilters);
      // Gives a bold number and its word as separate nodes, so 12 tours in 1 group read "12 tours
      // · 1 group", followed by place and day.
      const count = (n: number, word: string) => [h('b', '', number(n)), ` ${t(word)}`];
      status.replaceChildren(
        h(
          'span',
          '',
          ...count(shown.tours, shown.tours === 1 ? 'tour' : 'tours'),
          ' · ',
          ...count(shown.groups, shown.groups === 1 ? 'group' : 'groups'),
          ` · ${placeAndDay(shown)}`,
        ),
        ...(isFiltered ? [reset] : []),
      );
      const missing = omissions(shown);
      // Empty texts are dropped first, so that the count of `notes` can decide below whether the
      // box is shown.
      const notes = [missing, travelNote].filter(Boolean).map((each) => h('span', '', each));
      const isCut = shown.isCut || shown.isDayCut;
      // When nothing could be read, `unread` already carries a link to try again, so a second one
      // is left out here.
      note.replaceChildren(...notes, ...(isCut && !isUnread ? [again()] : []));
      note.hidden = !notes.length;
      // On a phone, notes that stay would leave the list no room.
      if (parts.phone()) list.prepend(note);
      else unread.before(note);
    },
  };
}
