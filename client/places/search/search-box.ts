// The search: a field over a list of places and tours, driven by keys and pointer. Its owner brings the
// rows and opens what was picked.

import { t } from '../../core/language/i18n.ts';
import type { PanelFocus } from '../../core/panel-focus.ts';
import { normalizeSearchText } from '../../core/search-text.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import type { PlaceSearch } from '../../map/ports/place-navigation.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { rankBlocks, toursByPlace } from './blocks.ts';
import { type LongRows, longRows } from './long-rows.ts';
import { townsOfNamesakes } from './namesakes.ts';
import { NO_TYPOS, rankScored } from './rank.ts';
import { finderEntry, group, message, paintDays, resultRow } from './result-list.ts';
import { rowKey } from './result-words.ts';
import { textsOf } from './row-texts.ts';
import { createSearchRows, type SearchRows } from './rows.ts';
import { rowsByName } from './rows-by-name.ts';
import { MATCH } from './text-score.ts';
import { isTour, type SearchResult, type SearchTourRow } from './tour-rows.ts';

const SHORTEST = 2;
/** Of the reader's own tours, and of those that people have shared. */
const PEOPLES_MAX = 12;
/** Each is made once for each list of rows. */
const READY: readonly ((rows: SearchRows) => unknown)[] = [
  ({ filed }) => rowsByName(filed),
  ({ items }) => textsOf(items),
  ({ items }) => textsOf(items).candidates,
  ({ items }) => textsOf(items).withSmall,
  ({ tours }) => textsOf(tours).withSmall,
  ({ tours }) => toursByPlace(tours),
];
/** No name is longer; a whole pasted page would hold up the keys. */
const LONGEST = 120;

export interface SearchElements {
  readonly root: HTMLElement;
  readonly input: HTMLInputElement;
  readonly list: HTMLElement;
  readonly closeBtn: HTMLElement;
  /** Without it the list has an entry for the tour finder. */
  readonly tourBtn?: HTMLElement | null;
}

export interface SearchHooks {
  readonly panelFocus: PanelFocus;
  onPick(row: SearchResult): void;
  onOpen(): void;
  onClose(how: { readonly fromHistory: boolean }): void;
  /** Reads the places that are missing; asked at each opening. */
  onNeedAll(): unknown;
  /** All places could be read, so that a text without a match has none. */
  isComplete(): boolean;
  /** Tells why some could not. */
  missingWords(): string;
  /** Names of the ranges, as the reader knows them. */
  readonly regionNames: Readonly<Partial<Record<RegionId, string>>>;
  /** `place`: the tours around it are asked for, and no text. */
  onTourFinder?(text: string, place?: Pick<PlaceRow, 'name' | 'lon' | 'lat'>): void;
  /** Reads the tours that are missing; asked at each opening. */
  onNeedTours?(): unknown;
  /** Some of the map's tours could not be read. */
  areToursMissing?(): boolean;
  /** The tour that the reader is planning. */
  ownTours?(): readonly Omit<SearchTourRow, 'kind'>[];
  /** A tour's day in one line, empty until it is known. */
  tourPreview?(row: SearchTourRow): string;
  /** The days of a tour of the graph. */
  tourSlots?(row: SearchTourRow): Node;
}

export interface SearchBox
  extends Omit<PlaceSearch, 'items'>,
    Pick<SearchRows, 'filed' | 'items' | 'setTourIndex' | 'setGraph'> {
  setPublishedTours(rows: readonly Omit<SearchTourRow, 'kind'>[] | null): void;
  /** Asks for the places and tours that it lacks. */
  readMissing(): void;
  /** The days of the tours on the screen, as the hooks tell them by now. */
  paintTourPreviews(): void;
}

/** By the reader's name and the English one. */
const rangeRows = (names: SearchHooks['regionNames']): PlaceRow[] =>
  Object.values(REGIONS).flatMap(({ id, name: english, home: { lon, lat } }) => {
    const name = names[id];
    return name ? [{ name, kind: 'range', terms: `${name}|${english}`, lon, lat }] : [];
  });

/** Of places that tours are called after; a range has too many. */
const NAMES_OF_TOURS: ReadonlySet<string> = new Set(['peak', 'pass', 'hut', 'range']);

let boxes = 0;

/** The hooks for tours may be put into `hooks` at any time. */
export function createSearchBox(elements: SearchElements, hooks: SearchHooks): SearchBox {
  const { root, input, list, closeBtn, tourBtn } = elements;
  const uid = ++boxes;
  const rows = createSearchRows(rangeRows(hooks.regionNames));
  let published: readonly SearchTourRow[] = [];
  /** What is on the screen, and which of it Enter opens. */
  let results: readonly SearchResult[] = [];
  let active = -1;
  /** The rows of the list under the empty field. */
  let long: LongRows | null = null;
  let shownQuery = '';
  let isOpen = false;
  /** Under way: what they bring may bear the very name that was typed. */
  const reads = new Set<() => unknown>();
  /** Enter came before what it is to open. */
  let isPickDue = false;

  const rowId = (index: number) => `sr${uid}-o${index}`;
  const regionLabel = (id?: RegionId | null) => (id && hooks.regionNames[id]) || '';

  async function need(read: () => unknown): Promise<void> {
    if (reads.has(read)) return;
    reads.add(read);
    try {
      await read();
    } catch (error) {
      console.warn('the search goes on with what it has', error);
    }
    await prepare();
    reads.delete(read);
    refresh();
  }

  function readMissing(): void {
    void need(hooks.onNeedAll);
    if (hooks.onNeedTours) void need(hooks.onNeedTours);
  }

  /** What the first key that is pressed would wait for, made ahead of it: in steps, between which the page hears keys. */
  async function prepare(): Promise<void> {
    if (!isOpen) return;
    for (const step of READY) {
      await yieldTick();
      step(rows);
    }
  }

  const rowsCame = () => void prepare().then(refresh);

  function open(): void {
    if (isOpen) {
      input.focus();
      return;
    }
    isOpen = true;
    root.hidden = false;
    input.ariaExpanded = 'true';
    hooks.onOpen();
    hooks.panelFocus.enter(root);
    input.focus();
    input.select();
    readMissing();
    render();
    void prepare();
  }

  function close({ fromHistory = false } = {}): void {
    if (!isOpen) return;
    isOpen = false;
    isPickDue = false;
    root.hidden = true;
    input.blur();
    input.ariaExpanded = 'false';
    hooks.onClose({ fromHistory });
    hooks.panelFocus.leave(root);
  }

  /** The last row's name, which stays in the field. */
  let picked = '';

  function pick(index: number): void {
    const row = results[index];
    if (!row) return;
    picked = row.name;
    input.value = picked;
    close();
    hooks.onPick(row);
  }

  function openFinder(): void {
    // What was looked up before would leave out all other tours, and what nothing matches would leave out all.
    const isLost = !results.length && !reads.size && hooks.isComplete();
    const text = isLost || input.value === picked ? '' : input.value.trim();
    // Tours bear no town's name: those around it are meant.
    const [best] = text && !results.some(isTour) ? results : [];
    const place = best && !NAMES_OF_TOURS.has(best.kind) ? best : undefined;
    input.value = '';
    close();
    hooks.onTourFinder?.(place ? '' : text, place);
  }

  function paintActive(scroll = false): void {
    const last = list.querySelector('.sr.on');
    last?.classList.remove('on');
    if (last) last.ariaSelected = 'false';
    if (active < 0) {
      input.removeAttribute('aria-activedescendant');
      return;
    }
    if (results === published) long?.make(active);
    const row = list.querySelector(`#${rowId(active)}`);
    row?.classList.add('on');
    if (row) row.ariaSelected = 'true';
    if (scroll) row?.scrollIntoView({ block: 'nearest' });
    input.setAttribute('aria-activedescendant', rowId(active));
  }

  function show(found: readonly SearchResult[], first: number, ...nodes: readonly Node[]): void {
    results = found;
    active = first;
    list.role = found.length ? 'listbox' : 'status';
    list.replaceChildren(...nodes);
    paintActive();
  }

  function dayOf(row: SearchTourRow): Node | string | null {
    if (row.via && hooks.tourSlots) return hooks.tourSlots(row);
    return row.own || row.published || !hooks.tourPreview ? null : hooks.tourPreview(row);
  }

  /** `town` tells the row from another of its name. */
  function rowElement(row: SearchResult, index: number, query: string, town = ''): HTMLElement {
    const near = town && t('near {place}', { place: town });
    const range = row.region === rows.region ? '' : regionLabel(row.region);
    return resultRow(row, {
      id: rowId(index),
      index,
      query,
      where: [near, range].filter(Boolean).join(' · '),
      day: isTour(row) ? dayOf(row) : null,
    });
  }

  function renderEmpty(): void {
    if (published.length && results === published) return; // much comes in while the field is empty
    const what = t('Peaks, ski areas, ski tours, huts, towns, glaciers, valleys, passes and lakes');
    const nodes: Node[] = [message(t('{what} in the Alps and the Pyrenees', { what }))];
    if (!tourBtn && hooks.onTourFinder) nodes.push(finderEntry());
    long = longRows(published.length, (index) =>
      resultRow(published[index]!, { id: rowId(index), index, query: '', where: '', day: null }),
    );
    if (published.length) nodes.push(group(t('Published tours'), long.slices));
    show(published, published.length ? 0 : -1, ...nodes);
  }

  function ownTours(): SearchTourRow[] {
    const region = rows.region ?? undefined;
    const own = hooks.ownTours?.() ?? [];
    return own.map((row) => ({ region, ...row, kind: 'tour', own: true }));
  }

  function withoutAnswer(): string {
    if (reads.size > 0) return t('Loading places…');
    if (!hooks.isComplete()) return hooks.missingWords();
    return t(
      hooks.areToursMissing?.() ? 'The tours could not be read.' : 'No place or tour matches that',
    );
  }

  /** `keep` is the row that stays marked, if it is still there. */
  function renderBlocks(query: string, keep: string | null): void {
    const peoples = [ownTours(), published].flatMap((tours) =>
      rankScored(tours, query, PEOPLES_MAX),
    );
    // What resembles the text may be another place than the one that is still to come.
    const found = rankBlocks(rows.items, rows.tours, query, {
      slack: reads.has(hooks.onNeedAll) ? NO_TYPOS : 0,
      isAnswered: peoples.length > 0,
    });
    const isWhole = reads.size === 0 && hooks.isComplete();
    const isGuess = (found.places[0]?.s ?? 0) >= MATCH.typos && !isWhole;
    const places = found.places.map(({ item }) => item);
    const tours = [...new Set([...peoples, ...found.tours].map(({ item }) => item))];
    const all = [...places, ...tours];
    if (all.length === 0) {
      show([], -1, message(withoutAnswer()));
      return;
    }
    const towns = townsOfNamesakes(places, rows.filed);
    const nodes: Node[] = all.map((row, index) => rowElement(row, index, query, towns.get(row)));
    if (tours.length) {
      nodes.push(group(t('Tours from and to these places'), nodes.splice(places.length)));
    }
    if (isGuess) nodes.unshift(message(withoutAnswer()));
    const kept = keep === null ? -1 : all.findIndex((row) => rowKey(row) === keep);
    // Enter opens a guess only when the reader has marked it.
    show(all, isGuess ? kept : Math.max(0, kept), ...nodes);
  }

  function render(): void {
    const query = normalizeSearchText(input.value);
    const marked = results[active];
    const isAsked = query !== shownQuery;
    const keep = !isAsked && marked ? rowKey(marked) : null;
    shownQuery = query;
    const hasQuery = query.length >= SHORTEST;
    root.classList.toggle('has-query', hasQuery);
    if (rows.filed.length === 0) show([], -1, message(t('Loading places…')));
    else if (hasQuery) renderBlocks(input.value, keep);
    else renderEmpty();
    // The last list may have been scrolled. A group that is higher than the window would stay so.
    if (isAsked) list.querySelector('.sr-msg, .sr-div, .sr')?.scrollIntoView({ block: 'nearest' });
  }

  function refresh(): void {
    if (!isOpen) return;
    render();
    if (isPickDue && active >= 0) pick(active);
    else isPickDue &&= reads.size > 0;
  }

  function key(event: KeyboardEvent): void {
    if (event.isComposing) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (event.key === 'Enter' && results.length === 0)
      isPickDue = reads.size > 0 && shownQuery.length >= SHORTEST;
    if (results.length === 0 || (!step && event.key !== 'Enter')) return;
    event.preventDefault();
    if (step) {
      active = (Math.max(active, step < 0 ? 0 : -1) + step + results.length) % results.length;
      paintActive(true);
    } else pick(active);
  }

  input.maxLength = LONGEST;
  input.addEventListener('input', () => {
    isPickDue = false;
    render();
  });
  input.addEventListener('keydown', key);
  root.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.isComposing) return;
    event.preventDefault();
    close();
  });
  closeBtn.addEventListener('click', () => close());
  tourBtn?.addEventListener('click', openFinder);
  list.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('button');
    if (button?.matches('.sr-adv')) openFinder();
    else if (button) pick(Number(button.dataset.i));
  });

  return {
    get filed() {
      return rows.filed;
    },
    get items() {
      return rows.items;
    },
    get isOpen() {
      return isOpen;
    },
    open,
    close,
    setRegion(id) {
      if (rows.setRegion(id)) rowsCame();
    },
    setRegionIndex(id: RegionId, places: readonly PlaceRow[]) {
      rows.setRegionIndex(id, places);
      rowsCame();
    },
    setTourIndex(id, tours) {
      rows.setTourIndex(id, tours);
      rowsCame();
    },
    setGraph(id, graph) {
      rows.setGraph(id, graph);
      rowsCame();
    },
    setPublishedTours(tours) {
      published = (tours ?? []).map((row) => ({ ...row, kind: 'tour', published: true }));
      refresh();
    },
    readMissing,
    paintTourPreviews: () => paintDays(list, results, dayOf),
  };
}
